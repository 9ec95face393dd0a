import { ask } from "../chats/ask.ts";
import { keyOf } from "../model/session-keys.ts";
import { cue } from "../surroundings/cues.ts";
import type { Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { fault } from "./post.ts";
import type { Attached } from "./state.ts";

const warmFor = 60_000;
const nothing: Attached = { files: [], coming: 0 };

export function createTyping(store: Core & Sync): Typing {
  const { clock, host } = store;
  /** Bot id to the time of its last warm call. */
  const warmed = new Map<string, number>();

  /** Warms the Bot's session before a message goes out. */
  function prime(id: string): void {
    const { bots, link } = store.snapshot();
    const bot = bots.find((one) => one.id === id);
    const now = clock.now();
    const warm = now - (warmed.get(id) ?? Number.NEGATIVE_INFINITY) < warmFor;
    if (!bot || bot.room || link.phase !== "ready" || warm) return;
    warmed.set(id, now);
    ask(store, "halvex.warm", { sessionKey: keyOf(id) });
  }

  const setSeeds: Typing["setSeeds"] = (chat, files) =>
    store.patch(({ seeds }) => ({ seeds: { ...seeds, [chat]: files.length > 0 ? files : undefined } }));

  const loseFiles: Typing["loseFiles"] = (chat, names) =>
    fault(store, chat, `${names.map((name) => `「${name}」`).join("")}没能留下来，请重新添加`);

  return {
    attach(chat, change) {
      const { attached } = store.snapshot();
      const before = attached[chat] ?? nothing;
      store.patch({ attached: { ...attached, [chat]: { ...before, ...change(before) } } });
    },

    draft(chat, text) {
      const { drafts, link, selection } = store.snapshot();
      const before = drafts[chat] ?? "";
      if (text === before) return;
      if (text) cue(chat, "glance");
      // Beside the composer others show only whether it holds words, and which once the chat is left.
      const typesOn = chat === selection && /\S/.test(before) && /\S/.test(text);
      store.patch({ drafts: { ...drafts, [chat]: text } }, typesOn);
      store.queueDraft(chat);
      if (!text) return;
      if (link.phase === "resting") host.reconnect().catch(() => {});
      prime(chat);
    },

    fault: (chat, text) => fault(store, chat, text),
    loseFiles,

    setSeeds,
    seed: (chat, files) => setSeeds(chat, [...(store.snapshot().seeds[chat] ?? []), ...files]),

    takeSeeds(chat) {
      const files = store.snapshot().seeds[chat] ?? [];
      if (files.length > 0) setSeeds(chat, []);
      return files;
    },
  };
}
