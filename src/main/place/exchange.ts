import { existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";

/** What a refresh puts in place of the old; the stamp comes last and says that all of it is there. */
const parts = ["run.sh", "node", "app", "bundle.stamp"];

const clear = (path: string) => rmSync(path, { recursive: true, force: true });

/** Moves a folder out of the way in one step before its files go one by one. */
function discard(path: string): void {
  if (!existsSync(path)) return;
  clear(`${path}.gone`);
  renameSync(path, `${path}.gone`);
  clear(`${path}.gone`);
}

/**
 * Exchanges the program in a folder. The new one is made whole beside the old, the old one is kept until the new
 * one has proved itself, and a process that dies at any step leaves something that `settle` can complete.
 */
export function exchange(folder: string) {
  const making = join(folder, "making");
  const next = join(folder, "next");
  const before = join(folder, "before");
  const is = (place: string, part: string) => existsSync(join(place, part));
  const move = (part: string, from: string, to: string) => {
    discard(join(to, part));
    renameSync(join(from, part), join(to, part));
  };
  let committed = false;

  function commit(): void {
    mkdirSync(before, { recursive: true });
    for (const part of parts) {
      if (!is(next, part)) continue;
      if (is(folder, part)) move(part, folder, before);
      move(part, next, folder);
    }
    clear(next);
    committed = true;
  }

  return {
    /** An empty folder for the parts of the new program. */
    begin(): string {
      clear(making);
      mkdirSync(making, { mode: 0o700 });
      return making;
    },
    /** Puts the new parts in place. */
    commit(): void {
      clear(next);
      renameSync(making, next);
      commit();
    },
    /** Completes what a process left half done that died. */
    settle(): void {
      if (existsSync(next)) commit();
      for (const part of parts) if (!is(folder, part) && is(before, part)) move(part, before, folder);
      for (const part of [...parts, "before"]) clear(join(folder, `${part}.gone`));
      committed = false;
    },
    /** Puts the old parts back; false when there are none, or nothing new took their place. */
    revert(): boolean {
      clear(making);
      if (!committed || !is(before, "run.sh")) return false;
      clear(join(folder, "bundle.stamp"));
      for (const part of parts) if (is(before, part)) move(part, before, folder);
      return true;
    },
    /** The new program has proved itself. */
    accept: () => discard(before),
  };
}
