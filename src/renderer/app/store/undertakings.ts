import { wait } from "../../../shared/clock.ts";
import { number, type Raw, record, worded } from "../../../shared/read.ts";
import { linkBack } from "../chats/link-back.ts";
import { ofGateway } from "../surroundings/gateway.ts";
import { lastWords } from "../surroundings/locks.ts";
import { keysOf, readJson, removeUnder, write } from "../surroundings/surroundings.ts";
import type { Core } from "./core.ts";

// Work of several steps at the gateway comes to its end also where its window doesn't: the next main window goes on with
// it. So each step looks whether it was done, and what was noted is all that it knows.

const prefix = "halvex.undertaking.";
/** What was broken off goes on within this time; later nobody expects it any more, and it may have been done anew. */
const freshFor = 600_000;

/** Tells what the next window has to know to go on from here. */
export type Note = (more: Raw) => void;

/** Goes on with such work; `late`: only so far that nothing is left half done without a word. */
export type GoOn = (about: Raw, note: Note, late: boolean) => Promise<unknown>;

function notes({ clock, storage }: Core, key: string, kind: string, about: Raw): Note {
  let all = about;
  return (more) => {
    all = { ...all, ...more };
    write(storage, key, JSON.stringify({ kind, about: all, at: clock.now() }));
  };
}

/** Does such work, of which the next window knows as long as it is not over. */
export function undertake<T>(
  core: Core,
  kind: string,
  about: Raw,
  work: (note: Note) => Promise<T>,
): Promise<T> {
  const { locks, saved, storage, uuid } = core;
  const key = prefix + uuid();
  const note = notes(core, key, kind, about);
  return new Promise((done, fail) => {
    locks
      .request(key, async () => {
        note({});
        await work(note).then(done, fail);
        storage.removeItem(key);
        // Whoever gets the lock next must not take it for broken off.
        await saved();
      })
      .catch(fail);
  });
}

interface Ways {
  /** Hears of such work as long as another window is at it. */
  meanwhile?(about: Raw, over: Promise<unknown>): void;
  /** What has to be there before it can go on. */
  until?(core: Core): Promise<void>;
}

/** Takes up what other windows leave unfinished, each kind in its own way. */
export function takeUp(
  core: Core,
  kinds: Readonly<Record<string, GoOn>>,
  { meanwhile, until = linkBack }: Ways = {},
): void {
  const { catchUp, clock, locks, saved, storage, view } = core;
  const known = new Set<string>();
  const read = (key: string) => {
    const { kind, about, at } = record(readJson(storage, key));
    return { kind: worded(kind), about: record(about), at: number(at) ?? 0 };
  };

  async function follow(key: string): Promise<void> {
    const over = locks.request(key, async () => {}).then(() => wait(clock, lastWords));
    meanwhile?.(read(key).about, over);
    await over;
    await until(core);
    await locks.request(key, async () => {
      await catchUp(key);
      const { kind, about, at } = read(key);
      // It was done, or another window has gone on with it.
      if (!kinds[kind]) return;
      await kinds[kind](about, notes(core, key, kind, about), clock.now() - at > freshFor);
      storage.removeItem(key);
      await saved();
    });
  }

  function look(): void {
    for (const key of keysOf(storage)) {
      if (!key.startsWith(prefix) || known.has(key) || !kinds[read(key).kind]) continue;
      known.add(key);
      follow(key).catch(() => {});
    }
  }
  ofGateway(() => removeUnder(storage, prefix));
  view.onStored((key) => key.startsWith(prefix) && look());
  look();
}
