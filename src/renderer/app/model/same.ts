import type { ChatLine } from "./lines.ts";

/**
 * The next lines of a chat; those that say what they said before keep their identity, and so does the whole list
 * when nothing changed.
 */
export function keepUnchanged(before: ChatLine[], next: ChatLine[]): ChatLine[] {
  const known = new Map(before.map((line) => [line.id, line]));
  return sameList(
    before,
    next.map((line) => {
      const old = known.get(line.id);
      return old && equal(old, line) ? old : line;
    }),
  );
}

/** The list before when the next one holds the very same entries. */
export const sameList = <T>(before: T[], next: T[]): T[] =>
  before.length === next.length && next.every((entry, index) => entry === before[index]) ? before : next;

/** Whether two values of plain data say the same. */
export function equal(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const names = Object.keys(a);
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && equal(a[name as never], b[name as never]))
  );
}
