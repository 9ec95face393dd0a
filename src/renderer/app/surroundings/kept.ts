import { type Clock, wait } from "../../../shared/clock.ts";
import { record } from "../../../shared/read.ts";
import { browserTable, type Table } from "./database.ts";
import {
  allLastWords,
  isLastWords,
  keepLastWords,
  type LastWords,
  lastWordsIn,
  lastWordsKey,
} from "./last-words.ts";
import { holdFor, type Locks, pageLocks } from "./locks.ts";
import { singleFlight } from "./single-flight.ts";
import { keysOf, memoryStorage, type PageStorage, readJson, thisPage } from "./surroundings.ts";

/**
 * Where the person's words and marks are kept. It reads like local storage, which the browser writes once a minute and
 * loses on a full disk, but what stands here is safe from a crash, a power failure and a full disk.
 */
interface Kept extends PageStorage {
  /** What earlier pages kept is there. */
  ready: Promise<unknown>;
  /** Whether all that was stored until now is safe. */
  saved(): Promise<boolean>;
  /** Reads what the other windows had saved of this key until now: word of it may come much later. */
  catchUp(key: string): Promise<unknown>;
  /** Hears which key another window has changed. */
  onChange(listener: (key: string) => void): void;
}

const firstRetry = 2000;
const lastRetry = 30_000;
/** So long a database may take to answer. */
const patience = 5000;
/** By then the browser has for good deleted what was taken away from local storage. */
const longGone = 86_400_000;

interface Around {
  table: Table<string>;
  clock: Clock;
  /** The browser's local storage, in which former versions kept all this. */
  local: PageStorage;
  /** Hears which key of it another page has changed. */
  onLocal(listener: (key: string) => void): void;
  locks: Locks;
  /** Tells this page from all others. */
  page: string;
}

/**
 * A change is safe at once from the end of its page, and a few milliseconds later, when the table has it, from the end
 * of everything: only what was written just before a power failure can be gone.
 */
export function createKept({ table, clock, local, onLocal, locks, page }: Around): Kept {
  const values = memoryStorage();
  const listeners: ((key: string) => void)[] = [];
  const own = lastWordsKey(page);
  /** Key to the time of its last change by this page. No two changes have the same. */
  const changes = new Map<string, number>();
  let latest = 0;
  /** The table has the changes up to then, or gets them before it is read again. */
  let handedOver = 0;
  /** The keys whose last change the table may not have yet. */
  const unsaved = new Set<string>();
  /** What pages that have ended had not saved. It goes before this page's own changes, which are later. */
  const left = new Map<string, LastWords>();
  /** Whether the pages with such last words have ended. */
  const others = new Map<string, boolean>();
  let rests = firstRetry;
  let cancelRetry = () => {};
  let soon = false;
  holdFor(locks, own);

  const set = (key: string, value?: string) =>
    value === undefined ? values.removeItem(key) : values.setItem(key, value);
  const changedAt = (key: string) => changes.get(key) ?? 0;
  const news = () => new Map([...unsaved].map((key) => [key, values.getItem(key) ?? undefined]));

  /** One step at a time: what changes meanwhile is written together. True once all that was there is safe. */
  const save = singleFlight(async () => {
    cancelRetry();
    const until = latest;
    const before = handedOver;
    const late = wait(clock, patience).then(() => Promise.reject(new Error("no answer")));
    try {
      await Promise.race([saveAll(news(), until), late]);
    } catch {
      handedOver = before;
      cancelRetry = clock.after(rests, save);
      rests = Math.min(2 * rests, lastRetry);
      return false;
    }
    rests = firstRetry;
    for (const key of unsaved) if (changedAt(key) <= until) unsaved.delete(key);
    keepLastWords(local, own, { at: latest, entries: news() });
    return true;
  });

  async function saveAll(changed: Map<string, string | undefined>, until: number): Promise<void> {
    for (const [key, { at, entries }] of left) {
      await table.writeOnce([key, String(at)], entries);
      left.delete(key);
      // It may have had later ones already.
      await adopt(table.read([key, ...entries.keys()]));
    }
    if (changed.size === 0) return;
    handedOver = until;
    await table.write(changed.set(own, String(until)));
  }

  function change(key: string, value?: string): void {
    if ((values.getItem(key) ?? undefined) === value) return;
    set(key, value);
    latest = Math.max(latest + 1, clock.now());
    changes.set(key, latest);
    unsaved.add(key);
    // What changes in one go is written in one step.
    if (soon) return;
    soon = true;
    queueMicrotask(() => {
      soon = false;
      keepLastWords(local, own, { at: latest, entries: news() });
      save();
    });
  }

  function show(entries: Iterable<readonly [string, string | undefined]>, since: number): void {
    for (const [key, value] of entries) {
      if (changedAt(key) > since || (values.getItem(key) ?? undefined) === value) continue;
      set(key, value);
      for (const listener of listeners) listener(key);
    }
  }

  /** Takes over what was read, but for what is newer here than in the table. */
  async function adopt(reading: Promise<ReadonlyMap<string, string | undefined>>): Promise<void> {
    const since = handedOver;
    const read = [...(await reading)];
    const newer = [...left.values()];
    show(
      read.filter(([key]) => !newer.some(({ entries }) => entries.has(key))),
      since,
    );
  }

  /** Shows what another page has not saved; once that has ended, nobody else does. */
  function takeOver(key: string): void {
    const words = lastWordsIn(local, key);
    const ended = others.get(key);
    if (!words) return;
    if (words.at <= Number(values.getItem(key))) {
      if (ended) local.removeItem(key);
      return;
    }
    show(words.entries, words.at);
    if (!ended) return;
    const entries = [...words.entries].filter(([name]) => changedAt(name) <= words.at);
    left.set(key, { at: words.at, entries: new Map(entries) });
    save();
  }

  function hearOf(key: string): void {
    if (!isLastWords(key) || key === own) return;
    if (others.get(key)) takeOver(key);
    if (others.has(key)) return;
    others.set(key, false);
    locks.request(key, async () => {
      others.set(key, true);
      takeOver(key);
    });
  }

  async function load(): Promise<void> {
    await adopt(table.all()).catch(() => {});
    for (const key of allLastWords(local)) {
      takeOver(key);
      hearOf(key);
    }
    for (const key of keysOf(values).filter(isLastWords)) {
      const old = clock.now() - Number(values.getItem(key)) > longGone;
      if (old && local.getItem(key) === null) change(key);
    }
    if (values.getItem(takenOver) !== null) return;
    const old = entriesOf(local);
    const taken = await table.writeOnce([takenOver, "1"], old).catch(() => undefined);
    // A full disk may have room at the next start.
    if (taken === undefined) await adopt(Promise.resolve(old));
    if (taken) for (const key of keysOf(local)) if (!staysThere(key)) local.removeItem(key);
    await adopt(table.all());
  }

  table.onChange((keys) => {
    adopt(table.read(keys)).catch(() => {});
  });
  onLocal(hearOf);

  return {
    get length() {
      return values.length;
    },
    key: values.key,
    getItem: values.getItem,
    setItem: change,
    removeItem: (key) => change(key),
    ready: Promise.race([load().catch(() => {}), wait(clock, patience)]),
    saved: () => save(),
    catchUp: (key) => adopt(table.read([key])).catch(() => {}),
    onChange: (listener) => listeners.push(listener),
  };
}

/** Marks that the table holds what was in local storage. */
const takenOver = "halvex.taken-over";

/** Caches, the last words of pages, a phone's keys, which it moves itself, and what isn't ours stay in local storage. */
const staysThere = (key: string): boolean =>
  isLastWords(key) ||
  /^(?!halvex\.)|^halvex\.(?:snapshot$|thumbs$|web$|cache\.|reactions$|reactions\.native$)/.test(key);

/** Once these held all chats together. */
const byChat = new Map([
  ["halvex.drafts", "halvex.draft."],
  ["halvex.seen", "halvex.seen."],
]);

function entriesOf(storage: PageStorage): Map<string, string> {
  const keys = keysOf(storage).filter((key) => !staysThere(key));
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
    async catchUp() {},
    onChange() {},
  });

export const kept: Kept = globalThis.indexedDB
  ? createKept({
      table: browserTable("kept"),
      clock: thisPage.clock,
      local: thisPage.storage,
      onLocal: (listener) => addEventListener("storage", ({ key }) => key && listener(key)),
      locks: pageLocks,
      page: crypto.randomUUID(),
    })
  : inMemory();
