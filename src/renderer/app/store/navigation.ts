import { wait } from "../../../shared/clock.ts";
import type { ChatLine } from "../model/lines.ts";
import { isMessage } from "../model/written.ts";
import type { Arranging, History, Navigation, Rewriting, Rooms, Sync, Threads, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { isOpen } from "./outbox.ts";

const loading = { every: 150, times: 40 };
const mostStrides = 10;

export function createNavigation(
  store: Core & Arranging & Typing & Sync & History & Rooms & Rewriting & Threads & Navigation,
): Navigation {
  const { clock } = store;

  function bringBack(bot: string): void {
    const { hidden = [] } = store.snapshot().prefs;
    if (hidden.includes(bot)) store.setPrefs({ hidden: hidden.filter((other) => other !== bot) });
  }

  const askedAt = (chat: string): number =>
    store.snapshot().lines[chat]?.findLast(({ role }) => role === "user")?.at ?? 0;
  /** By hidden Bot: when the person wrote to it last. */
  const asked = new Map<string, number>();
  // Whoever asks a hidden Bot, from the quick panel or another device, wants to read the answer.
  store.on("shown", ({ chat }) => {
    if (store.quiet || !store.snapshot().prefs.hidden?.includes(chat)) return;
    const at = askedAt(chat);
    const before = asked.get(chat) ?? at;
    asked.set(chat, at);
    if (at > before) bringBack(chat);
  });
  /** Chats that were hidden while the person waited for an answer, or for their words to get there. */
  const awaited = new Set<string>();
  store.on("ended", ({ chat, thread }) => {
    const waited = awaited.delete(chat);
    if (!store.quiet && (waited || thread !== undefined)) bringBack(chat);
  });
  store.on("unsent", ({ chat }) => {
    if (awaited.delete(chat) && !store.quiet) bringBack(chat);
  });

  // Who has gone elsewhere since, or begun to write, stays there.
  store.on("returned", ({ chat }) => {
    const { bots, selection, defaultId = "", drafts } = store.snapshot();
    const untouched = selection === defaultId && !drafts[defaultId]?.trim();
    if (untouched && chat !== selection && bots.some(({ id }) => id === chat)) store.select(chat);
  });

  /** A person's message stands once in a room: which member's copy gave it its id is known once they are read. */
  const idsOf = (chat: string, line: string): string[] => [
    line,
    ...(store.room(chat)?.members ?? [])
      .filter((member) => line.startsWith(`${member}-`))
      .map((member) => store.roomLine(chat, member, line.slice(member.length + 1))),
  ];

  return {
    busy: (id) => isBusy(store, id),

    select(id) {
      const { selection, seen } = store.snapshot();
      bringBack(id);
      if (selection !== id) {
        const now = clock.now();
        store.patch(({ visits }) => ({
          selection: id,
          entry: { id, seen: seen[id] },
          visits: { ...visits, [id]: now, ...(selection !== undefined && { [selection]: now }) },
        }));
      }
      store.markSeen(id);
      store.seeThread();
      store.nudge(id);
      if (selection !== undefined && selection !== id) store.leave(selection);
    },

    async seek(chat, line, signal) {
      for (let time = 0; time < loading.times && !store.snapshot().loaded[chat]; time++) {
        await wait(clock, loading.every);
      }
      const find = (lines: readonly ChatLine[]) => {
        const ids = idsOf(chat, line);
        return [...lines, ...store.outOfSight(chat)].find(({ id }) => ids.includes(id))?.id;
      };
      return (await store.findEarlier(chat, find, { strides: mostStrides, signal })) ?? false;
    },

    reveal(chat, line, thread) {
      store.select(chat);
      if (thread !== undefined) store.openThread(thread);
      store.patch({ reveal: { chat, line, thread, at: clock.now() } });
    },

    endReveal: (at) => store.patch(({ reveal }) => (reveal?.at === at ? { reveal: undefined } : {})),

    forward(target, blocks) {
      const quoted = blocks.map(({ from, text }) => `${from}：\n${text.replace(/^/gm, "> ")}`).join("\n\n");
      // A chat's own window shows no other.
      if (!store.quiet) store.select(target);
      store.addToDraft(target, `${quoted}\n\n`);
      store.keepDraft(target);
    },

    hide(bot) {
      const { bots, selection } = store.snapshot();
      const { hidden = [] } = store.snapshot().prefs;
      if (hidden.includes(bot)) return;
      asked.set(bot, askedAt(bot));
      const last = store.snapshot().lines[bot]?.findLast(isMessage);
      const waits = isBusy(store, bot) && last?.role === "user";
      if (waits || store.work.outbox.of(bot).some(isOpen)) awaited.add(bot);
      const now = [...hidden, bot];
      store.setPrefs({ hidden: now, pins: store.pinned().filter((pin) => pin !== bot) });
      const next = selection === bot && bots.find(({ id }) => !now.includes(id));
      if (next) store.select(next.id);
    },

    watch: (id, teach = false) => store.patch({ watching: { id, teach } }),
    unwatch: () => store.patch({ watching: undefined }),
    peek: (bot, source) => store.patch({ peeking: { bot, source, at: clock.now() } }),
    patchPeek: () => store.patch({ peeking: undefined }),
  };
}
