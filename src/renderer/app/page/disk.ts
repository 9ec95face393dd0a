import { storedValue } from "./database.ts";

/** More than the messages that wait for a link usually take. */
const trial = " ".repeat(65_536);

const shelf = storedValue("halvex-trial", "trial", "trial");

/**
 * Whether the disk has room for what the page stores. On a full one local storage takes it all the same, and forgets it
 * with the last window; only the database tells.
 */
export async function diskHasRoom(): Promise<boolean> {
  if (!globalThis.indexedDB) return true;
  return shelf
    .change(() => trial)
    .then(
      () => true,
      () => false,
    );
}
