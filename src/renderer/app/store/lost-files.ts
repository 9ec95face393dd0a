import { wait } from "../../../shared/clock.ts";
import { record, texts } from "../../../shared/read.ts";
import { holdFor, lastWords } from "../surroundings/locks.ts";
import { keysOf, readJson, write } from "../surroundings/surroundings.ts";
import type { Rewriting, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";

const attachedKey = "halvex.attached.";

/** The files that wait in a window's composers end with it: the main window tells of them. */
export function tellOfLostFiles(store: Core & Typing & Rewriting): void {
  const { clock, locks, storage, view } = store;
  const own = attachedKey + store.uuid();
  holdFor(locks, own);
  let before = store.snapshot().attached;
  store.subscribe(() => {
    const { attached } = store.snapshot();
    if (attached === before) return;
    before = attached;
    const names = Object.entries(attached).flatMap(([chat, { files }]) => {
      // The next main window tells of its own as their words come back.
      const all = store.quiet ? [...files, ...store.filesAside(chat)] : files;
      return all.length > 0 ? [[chat, all.map(({ name }) => name)]] : [];
    });
    if (names.length > 0) write(storage, own, JSON.stringify(Object.fromEntries(names)));
    else storage.removeItem(own);
  });
  if (store.quiet) return;

  const known = new Set([own]);
  const look = () => {
    for (const key of keysOf(storage)) {
      if (!key.startsWith(attachedKey) || known.has(key)) continue;
      known.add(key);
      locks.request(key, async () => {
        await wait(clock, lastWords);
        const left = readJson(storage, key);
        // Former versions kept the names alone, under their chat.
        const chats = Array.isArray(left) ? { [key.slice(attachedKey.length)]: left } : record(left);
        for (const [chat, names] of Object.entries(chats)) store.loseFiles(chat, texts(names));
        storage.removeItem(key);
        known.delete(key);
      });
    }
  };
  look();
  view.onStored((key) => key.startsWith(attachedKey) && look());
}
