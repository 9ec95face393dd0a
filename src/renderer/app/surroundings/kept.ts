import { type Clock, wait } from "../../../shared/clock.ts";
import { record } from "../../../shared/read.ts";
import { browserTable, type Table } from "./database.ts";
import { keysOf, memoryStorage, type PageStorage, readJson, thisPage } from "./surroundings.ts";

/**
 * Where the person's words and marks are kept. It reads like local storage, which the browser writes once a minute and
 * loses on a full disk, but what stands here is safe from a crash, a power failure and a full disk.
 */
export interface Kept extends PageStorage {
  /** What earlier pages kept is there. */
  ready: Promise<unknown>;
  /** Whether all that was stored until now is safe. */
  saved(): Promise<boolean>;
  /** Hears which key another window has changed. */
  onChange(listener: (key: string) => void): void;
}

const firstRetry = 2000;
const lastRetry = 30_000;
/** So long a database may take to answer. */
const patience = 5000;

/** `earlier` is the local storage in which former versions kept all this. */
export function createKept(table: Table<string>, clock: Clock, earlier: PageStorage): Kept {
  const values = memoryStorage();
  const listeners: ((key: string) => void)[] = [];
  /** Key to the number of its last change by this page. */
  const changes = new Map<string, number>();
  let count = 0;
  const unsaved = new Set<string>();
  let writing: Promise<unknown> = Promise.resolve();
  let rests = firstRetry;

  let soon = false;

  function write(): void {
    soon = false;
    if (unsaved.size === 0) return;
    const news = new Map([...unsaved].map((key) => [key, values.getItem(key) ?? undefined]));
    unsaved.clear();
    const late = wait(clock, patience).then(() => Promise.reject(new Error("no answer")));
    const written = Promise.race([table.write(news), late]).then(
      () => {
        rests = firstRetry;
      },
      () => {
        for (const key of news.keys()) unsaved.add(key);
        clock.after(rests, write);
        rests = Math.min(2 * rests, lastRetry);
      },
    );
    writing = Promise.all([writing, written]);
  }

  function change(key: string, value?: string): void {
    if ((values.getItem(key) ?? undefined) === value) return;
    set(key, value);
    changes.set(key, ++count);
    unsaved.add(key);
    // What changes in one go is written in one step.
    if (soon) return;
    soon = true;
    queueMicrotask(write);
  }

  const set = (key: string, value?: string) =>
    value === undefined ? values.removeItem(key) : values.setItem(key, value);

  /** Takes over what was read, but for what this page has changed meanwhile. */
  async function adopt(reading: Promise<ReadonlyMap<string, string | undefined>>): Promise<void> {
    const before = count;
    for (const [key, value] of await reading) {
      const newer = (changes.get(key) ?? 0) > before;
      if (newer || (values.getItem(key) ?? undefined) === value) continue;
      set(key, value);
      for (const listener of listeners) listener(key);
    }
  }

  async function load(): Promise<void> {
    await adopt(table.all()).catch(() => {});
    if (values.getItem(takenOver) !== null) return;
    const old = entriesOf(earlier);
    const taken = await table.writeOnce([takenOver, "1"], old).catch(() => undefined);
    // A full disk may have room at the next start.
    if (taken === undefined) await adopt(Promise.resolve(old));
    if (taken) for (const key of keysOf(earlier)) if (!mayBeLost(key)) earlier.removeItem(key);
    await adopt(table.all());
  }

  table.onChange((keys) => {
    adopt(table.read(keys)).catch(() => {});
  });

  return {
    get length() {
      return values.length;
    },
    key: values.key,
    getItem: values.getItem,
    setItem: change,
    removeItem: (key) => change(key),
    ready: Promise.race([load().catch(() => {}), wait(clock, patience)]),
    async saved() {
      write();
      await writing;
      return unsaved.size === 0;
    },
    onChange: (listener) => listeners.push(listener),
  };
}

/** Marks that the table holds what was in local storage. */
const takenOver = "halvex.taken-over";

/** Only a cache, or nothing of ours: it stays in local storage. */
const mayBeLost = (key: string): boolean =>
  /^(?!halvex\.)|^halvex\.(?:snapshot$|thumbs$|cache\.|reactions$|reactions\.native$)/.test(key);

/** Once these held all chats together. */
const byChat = new Map([
  ["halvex.drafts", "halvex.draft."],
  ["halvex.seen", "halvex.seen."],
]);

function entriesOf(storage: PageStorage): Map<string, string> {
  const keys = keysOf(storage).filter((key) => !mayBeLost(key));
  return new Map(
    keys.flatMap((key): [string, string][] => {
      const prefix = byChat.get(key);
      if (prefix === undefined) return [[key, storage.getItem(key) ?? ""]];
      return Object.entries(record(readJson(storage, key))).map(([chat, value]) => [
        prefix + chat,
        JSON.stringify(value),
      ]);
    }),
  );
}

const inMemory = (): Kept =>
  Object.assign(memoryStorage(), {
    ready: Promise.resolve(),
    saved: async () => true,
    onChange() {},
  });

export const kept: Kept = globalThis.indexedDB
  ? createKept(browserTable("kept"), thisPage.clock, thisPage.storage)
  : inMemory();
