import { cue } from "../page/cues.ts";
import { createArtifacts } from "./artifacts.ts";
import { createCreation } from "./creation.ts";
import type { BotCare, Store, Typing } from "./ops.ts";
import { createReacting } from "./reacting.ts";
import { createRoutines } from "./routines.ts";

/** What a Bot has beside its conversation. */
export const createBotCare = (store: Store): BotCare => ({
  ...createTyping(store),
  ...createRoutines(store),
  ...createArtifacts(store),
  ...createReacting(store),
  ...createCreation(store),
});

const createTyping = (store: Store): Typing => ({
  draft(chat, text) {
    const { drafts, link } = store.snapshot();
    if (text === (drafts[chat] ?? "")) return;
    store.work.typedAt.set(chat, store.clock.now());
    if (text) cue(chat, "glance");
    store.patch({ drafts: { ...drafts, [chat]: text } });
    store.queueDraft(chat);
    if (!text) return;
    if (link.phase === "resting") store.host.reconnect().catch(() => {});
    store.prime(chat);
  },

  fault: (chat, text) => store.patch(({ faults }) => ({ faults: { ...faults, [chat]: text } })),
});
