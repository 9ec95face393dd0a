import { wait } from "../../../shared/clock.ts";
import { worded } from "../../../shared/read.ts";
import { latestSessions } from "../chats/sessions.ts";
import { lastWords } from "../surroundings/locks.ts";
import { keysOf } from "../surroundings/surroundings.ts";
import type { Threads } from "./concerns.ts";
import type { Core } from "./core.ts";
import { linkBack } from "./link-ready.ts";
import { loadUnsent, unsentThread } from "./saved.ts";
import { goesOut, openingOf, unsentLine } from "./thread-lines.ts";

/** Of so many sessions, those that changed last, a thread is one that has just begun. */
const latest = 200;

/** Held by the window that sends a thread's message. */
export const unsentLock = (id: string): string => `halvex.unsent.${id}`;

/** Takes over what other windows have not sent in threads. */
export function inheritThreads(store: Core & Threads): void {
  const { clock, locks, storage, view, work } = store;
  const known = new Set<string>();

  async function takeOver(key: string, id: string): Promise<void> {
    await wait(clock, lastWords);
    const run = await work.run;
    const raw = loadUnsent(storage, key).find((one) => one.id === id);
    if (!raw) return;
    const opens = openingOf(key) === id;
    // What the last run of the application left may have arrived after all.
    if (opens || raw.instead !== undefined || !goesOut(raw, run)) await linkBack(store);
    if (opens && !(await latestSessions(store, latest))?.some((session) => session.key === key)) return;
    if (goesOut(raw, run)) {
      if (raw.instead !== undefined) await store.loadThread(key);
      await store.resendInThread(key, unsentLine(raw, clock.now()));
    } else {
      await store.loadThread(key);
      store.soonThreads();
    }
  }

  function look(): void {
    for (const stored of keysOf(storage)) {
      const key = unsentThread(stored);
      if (key === undefined) continue;
      for (const id of loadUnsent(storage, key).map((raw) => worded(raw.id))) {
        if (known.has(id) || store.snapshot().threadLines[key]?.some((line) => line.id === id)) continue;
        known.add(id);
        locks
          .request(unsentLock(id), async () => {})
          .then(() => takeOver(key, id))
          .catch(() => {});
      }
    }
  }
  view.onStored((key) => unsentThread(key) !== undefined && look());
  look();
}
