import { number, record, string } from "../../../shared/read.ts";
import { entriesUnder, readJson, removeUnder, type Surroundings, write } from "./surroundings.ts";

const prefix = "halvex.words.";
/** The disk gets what is typed a few times a second, not at each key. */
const keptAfter = 300;
/** So many places wait for the rest of their words; the oldest go first. */
const most = 300;

/** What was begun in the field of a thread. */
export const begunIn = (storage: Surroundings["storage"], thread: string): string =>
  string(record(readJson(storage, `${prefix}${thread} answer`)).words);

/**
 * What the person types all over a page, by place: whose it is, a space, and its own name. What belongs to a message or a
 * thread waits for the gateway that has it, whatever else is left; a place that is nobody's goes with the gateway.
 */
export function createTyped({ storage, clock }: Surroundings) {
  /** What stands in this page; the disk may have more. */
  const typed = new Map<string, unknown>();
  /** The places whose latest words the disk is about to get. */
  const unkept = new Set<string>();
  const shown = new Map<string, Set<() => void>>();

  const tell = (place: string): void => {
    for (const show of [...(shown.get(place) ?? [])]) show();
  };

  const store = (place: string, words: unknown) =>
    write(storage, prefix + place, JSON.stringify({ at: clock.now(), words }));

  function keep(): void {
    const fresh = [...unkept].filter((place) => storage.getItem(prefix + place) === null);
    if (fresh.length > 0) {
      const ages = entriesUnder(storage, prefix).map(([place, raw]) => ({
        place,
        at: number(record(raw).at) ?? 0,
      }));
      const old = ages.sort((one, other) => other.at - one.at).slice(Math.max(0, most - fresh.length));
      for (const { place } of old) storage.removeItem(prefix + place);
    }
    for (const place of unkept) store(place, typed.get(place));
    unkept.clear();
  }

  const table = {
    keep,

    /** Nothing where nothing was typed. Without `read` the place is only in this page. */
    at<T>(place: string, read?: (raw: unknown) => T): T | undefined {
      if (read && !typed.has(place)) {
        const { words } = record(readJson(storage, prefix + place));
        if (words !== undefined) typed.set(place, read(words));
      }
      return typed.get(place) as T | undefined;
    },

    put(place: string, words: unknown, lasting: boolean): void {
      typed.set(place, words);
      if (lasting) {
        if (unkept.size === 0) clock.after(keptAfter, keep);
        unkept.add(place);
      }
      tell(place);
    },

    /** What was sent must not be there again, whatever ends the page now. */
    forget(place: string): void {
      typed.delete(place);
      unkept.delete(place);
      storage.removeItem(prefix + place);
      tell(place);
    },

    /** Whoever writes on while their words are on their way to a new place means that one. */
    goOnAt(to: string, from: string, sent: string): void {
      const now = string(table.at(from, string));
      table.forget(from);
      const since = now.startsWith(sent) ? now.slice(sent.length) : now;
      if (since) table.put(to, string(table.at(to, string)) + since, true);
    },

    /** Hears each time that other words stand at the place. */
    hear(place: string, show: () => void): () => void {
      const all = shown.get(place) ?? new Set();
      shown.set(place, all.add(show));
      return () => {
        all.delete(show);
        if (all.size === 0) shown.delete(place);
      };
    },

    /** Another window has changed what the key holds. */
    adopt(key: string): void {
      const place = key.slice(prefix.length);
      if (!key.startsWith(prefix) || unkept.has(place)) return;
      typed.delete(place);
      tell(place);
    },

    /** The gateway is left. */
    leave(): void {
      keep();
      removeUnder(storage, `${prefix} `);
      typed.clear();
      for (const place of shown.keys()) tell(place);
    },
  };
  return table;
}
