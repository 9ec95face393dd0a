import { wait } from "../../../shared/clock.ts";
import { isRoom } from "../model/rooms.ts";
import { keyOf } from "./keys.ts";
import type { Navigation, Store } from "./ops.ts";
import { keepPrefs } from "./saved.ts";
import type { Layout, Prefs } from "./state.ts";

const loading = { every: 150, times: 40 };
const mostPages = 30;

const layoutKeys: readonly (keyof Layout)[] = ["pins", "hidden", "groups", "order", "looseAt"];

export function createNavigation(store: Store): Navigation {
  const { clock, storage, view, work } = store;

  const stands = (chat: string, line: string): boolean =>
    store.snapshot().lines[chat]?.some(({ id }) => id === line) ?? false;

  return {
    busy: (id) => store.snapshot().live[keyOf(id)] !== undefined,

    select(id) {
      const { prefs, selection, seen } = store.snapshot();
      if (prefs.hidden?.includes(id)) {
        store.setPrefs({ hidden: prefs.hidden.filter((other) => other !== id) });
      }
      if (selection !== id) store.patch({ selection: id, entry: { id, seen: seen[id] } });
      store.markSeen(id);
      store.nudge(id);
      if (selection !== undefined && selection !== id) store.trim(selection);
    },

    async seek(chat, line) {
      for (let time = 0; time < loading.times && !store.snapshot().loaded[chat]; time++) {
        await wait(clock, loading.every);
      }
      for (let page = 0; page < mostPages && !stands(chat, line); page++) {
        if (isRoom(chat) || !store.hasEarlier(chat)) break;
        await store.loadEarlier(chat);
      }
      return stands(chat, line);
    },

    reveal(chat, line, thread) {
      store.select(chat);
      if (thread === undefined) store.patch({ reveal: { chat, line, at: clock.now() } });
      else store.openThread(thread);
    },

    endReveal: (at) => store.patch(({ reveal }) => (reveal?.at === at ? { reveal: undefined } : {})),

    forward(target, blocks) {
      const quoted = blocks.map(({ from, text }) => `${from}：\n${text.replace(/^/gm, "> ")}`).join("\n\n");
      const draft = store.snapshot().drafts[target]?.trim();
      store.select(target);
      store.draft(target, `${draft ? `${draft}\n\n` : ""}${quoted}\n\n`);
    },

    setPrefs(change) {
      const named = Object.keys(change) as (keyof Prefs)[];
      const prefs = { ...store.snapshot().prefs, ...change };
      keepPrefs(storage, change);
      store.patch({ prefs });
      if (work.layoutRev >= 0 && named.some((name) => layoutKeys.includes(name as keyof Layout))) {
        store.queueLayout();
      }
      if (change.notify && view.mayNotify() === "default") view.askToNotify();
    },

    watch: (id, teach = false) => store.patch({ watching: { id, teach } }),
    unwatch: () => store.patch({ watching: undefined }),
    peek: (bot, source) => store.patch({ peeking: { bot, source, at: clock.now() } }),
    patchPeek: () => store.patch({ peeking: undefined }),
  };
}
