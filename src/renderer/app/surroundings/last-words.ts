import { list, number, record } from "../../../shared/read.ts";
import { keysOf, type PageStorage, readJson, write } from "./surroundings.ts";

// Local storage outlives its page at once, however that ends; the browser's database drops what it has not begun.

/** What a page had changed last, of which the table may have nothing yet. */
export interface LastWords {
  /** When the last of these changes was made. */
  at: number;
  entries: ReadonlyMap<string, string | undefined>;
}

/** Under it each page has a key of its own. In the table the same key says up to when it has that page's changes. */
const prefix = "halvex.unsaved.";
export const lastWordsKey = (page: string): string => prefix + page;
export const isLastWords = (key: string): boolean => key.startsWith(prefix);

/** The storage may be full; then the table alone has to do. */
export function keepLastWords(local: PageStorage, key: string, { at, entries }: LastWords): void {
  if (entries.size > 0) write(local, key, JSON.stringify({ at, entries: [...entries] }));
  else local.removeItem(key);
}

export function lastWordsIn(local: PageStorage, key: string): LastWords | undefined {
  const { at, entries } = record(readJson(local, key));
  const time = number(at);
  if (time === undefined) return undefined;
  const read = list(entries).map((entry): [string, string | undefined] => {
    const [name, value] = list(entry);
    return [String(name), typeof value === "string" ? value : undefined];
  });
  return { at: time, entries: new Map(read) };
}

export const allLastWords = (local: PageStorage): string[] => keysOf(local).filter(isLastWords);
