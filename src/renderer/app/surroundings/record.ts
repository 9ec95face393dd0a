import { useRef, useSyncExternalStore } from "react";

/** The one record that a page's screens read; it is never changed, only replaced. */
export interface PageRecord<S> {
  snapshot(): S;
  /** `words` are told to nobody but those who draw them: they come many times a second. */
  patch(change: Partial<S> | ((state: S) => Partial<S>), words?: boolean): void;
  /** Answers the function that ends the subscription. Whoever draws a reply under way asks for its `words`, too. */
  subscribe(listener: () => void, words?: boolean): () => void;
}

/** `tables` are the members that hold entries by id. */
export function createRecord<S extends object>(first: S, tables: readonly (keyof S)[]): PageRecord<S> {
  const isTable = new Set<unknown>(tables);
  /** A Bot may be called "constructor": of the tables only their own entries count. */
  const ownAlone = <T extends Partial<S>>(change: T): T => {
    for (const [name, value] of Object.entries(change))
      if (isTable.has(name)) Object.setPrototypeOf(value, null);
    return change;
  };
  let state = ownAlone({ ...first });
  const listeners = new Map<() => void, boolean>();
  return {
    snapshot: () => state,
    patch(change, words = false) {
      const next = typeof change === "function" ? change(state) : change;
      const names = Object.keys(next) as (keyof S)[];
      if (names.every((name) => Object.is(next[name], state[name]))) return;
      state = { ...state, ...ownAlone(next) };
      for (const [listener, hears] of [...listeners]) if (hears || !words) listener();
    },
    subscribe(listener, words = false) {
      listeners.set(listener, words);
      return () => listeners.delete(listener);
    },
  };
}

/**
 * What `take` answers, each time the subscription tells. Draws again only when that changes; a record or list that
 * is made anew each time counts as the same while its members are.
 */
export function useTaken<T>(subscribe: (listener: () => void) => () => void, take: () => T): T {
  const last = useRef<T>(undefined);
  return useSyncExternalStore(subscribe, () => {
    const next = take();
    if (!sameMembers(last.current, next)) last.current = next;
    return last.current as T;
  });
}

function sameMembers(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isPlain(one) || !isPlain(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name) && Object.is(one[name as never], other[name as never]))
  );
}

function isPlain(value: unknown): value is object {
  if (typeof value !== "object" || value === null) return false;
  const from = Object.getPrototypeOf(value);
  return Array.isArray(value) || from === Object.prototype || from === null;
}
