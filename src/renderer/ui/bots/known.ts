import { cached } from "../../app/surroundings/remote.ts";

/** What the store knows; until it has asked, what it knew when the page was last open. */
export const known = <T>(now: T | undefined, key: string): T | undefined =>
  now === undefined ? cached<T>(key) : now;
