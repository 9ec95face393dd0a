import type { Clock } from "../../../shared/clock.ts";

export type KeyStorage = Pick<Storage, "getItem" | "setItem" | "removeItem">;
export type PageStorage = KeyStorage & Pick<Storage, "key" | "length">;

/** What the small stores of a page take from it. */
export interface Surroundings {
  storage: PageStorage;
  clock: Clock;
}

/** Lives as long as the page. */
export function memoryStorage(): PageStorage {
  const values = new Map<string, string>();
  let keys: string[] | undefined;
  return {
    get length() {
      return values.size;
    },
    key(index) {
      keys ??= [...values.keys()];
      return keys[index] ?? null;
    },
    getItem: (key) => values.get(key) ?? null,
    setItem(key, value) {
      if (!values.has(key)) keys = undefined;
      values.set(key, value);
    },
    removeItem(key) {
      if (values.delete(key)) keys = undefined;
    },
  };
}

/** Some browsers refuse even to name a storage that the person has blocked. */
function localStorageIn(page: typeof globalThis): PageStorage | undefined {
  try {
    return page.localStorage;
  } catch {
    return undefined;
  }
}

export const thisPage: Surroundings = {
  storage: localStorageIn(globalThis) ?? memoryStorage(),
  clock: {
    now: Date.now,
    after(ms, run) {
      const timer = setTimeout(run, ms);
      return () => clearTimeout(timer);
    },
  },
};

export const keysOf = (storage: PageStorage): string[] =>
  Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");

/** What a key holds; a missing or damaged value counts as absent. */
export function readJson(storage: Pick<Storage, "getItem">, key: string): unknown {
  try {
    return JSON.parse(storage.getItem(key) ?? "null") ?? undefined;
  } catch {
    return undefined;
  }
}

/** What the keys that begin so hold, by the rest of the key. */
export const entriesUnder = (storage: PageStorage, prefix: string): [string, unknown][] =>
  keysOf(storage)
    .filter((key) => key.startsWith(prefix))
    .map((key) => [key.slice(prefix.length), readJson(storage, key)]);

export function removeUnder(storage: PageStorage, prefix: string): void {
  for (const key of keysOf(storage)) if (key.startsWith(prefix)) storage.removeItem(key);
}

/** False when the storage is full; the key then keeps what it held. */
export function write(storage: Pick<Storage, "setItem">, key: string, text: string): boolean {
  try {
    storage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export interface Signal {
  tell(): void;
  /** Answers the function that ends the subscription. */
  subscribe(listener: () => void): () => void;
}

export function createSignal(): Signal {
  const listeners = new Set<() => void>();
  return {
    tell() {
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
