import { wait } from "../../../shared/clock.ts";
import { number, type Raw, record, worded } from "../../../shared/read.ts";
import { ofGateway } from "../surroundings/gateway.ts";
import { lastWords } from "../surroundings/locks.ts";
import { keysOf, readJson, removeUnder, write } from "../surroundings/surroundings.ts";
import type { Core } from "./core.ts";
import { linkBack } from "./link-ready.ts";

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
export async function undertake<T>(
  core: Core,
  kind: string,
  about: Raw,
  work: (note: Note) => Promise<T>,
): Promise<T> {
  const { locks, storage, uuid } = core;
  const key = prefix + uuid();
  const note = notes(core, key, kind, about);
  let done: { value: T } | undefined;
  await locks.request(key, async () => {
    note({});
    try {
      done = { value: await work(note) };
    } finally {
      storage.removeItem(key);
    }
  });
  return done!.value;
}

/** Takes up what other windows leave unfinished, each kind in its own way. */
export function takeUp(core: Core, kinds: Readonly<Record<string, GoOn>>): void {
  const { clock, locks, storage, view } = core;
  const known = new Set<string>();

  async function goOn(key: string): Promise<void> {
    await wait(clock, lastWords);
    const { kind, about, at } = record(readJson(storage, key));
    const next = kinds[worded(kind)];
    if (next) {
      const late = clock.now() - (number(at) ?? 0) > freshFor;
      await linkBack(core);
      await next(record(about), notes(core, key, worded(kind), record(about)), late);
    }
    storage.removeItem(key);
  }

  function look(): void {
    for (const key of keysOf(storage)) {
      if (!key.startsWith(prefix) || known.has(key)) continue;
      known.add(key);
      locks.request(key, () => goOn(key)).catch(() => {});
    }
  }
  ofGateway(() => removeUnder(storage, prefix));
  view.onStored((key) => key.startsWith(prefix) && look());
  look();
}
