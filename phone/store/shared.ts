import { keepDraft } from "../../src/renderer/app/chats/drafts.ts";
import { createSharedDrafts, readDraft } from "../../src/renderer/app/chats/shared-drafts.ts";
import { type ChatChange, createUntold } from "../../src/renderer/app/chats/untold.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { isOwner } from "../../src/shared/link.ts";
import { needing, record } from "../../src/shared/read.ts";
import { type Core, isLinked } from "./core.ts";
import { returnedIn } from "./state.ts";
import { keepFarewell } from "./unsent.ts";

const draftFrom = needing(readDraft, "t");

/** What stands in the composers, and what was read, on all of the person's devices. */
export function createShared(core: Core) {
  const { storage, snapshot, patch, work } = core;
  const untold = createUntold(core);
  untold.takeOver();
  const isGuest = () => !isOwner(snapshot().link);

  /** Words that stand in no composer any more wait in the list until the person has read them. */
  function bidFarewell(words: string): void {
    const farewell = words && [snapshot().farewell, words].filter(Boolean).join("\n");
    keepFarewell(storage, farewell);
    patch({ farewell });
  }

  const cameBack = new Map<string, string>();
  /** Of what stands in the composer, all behind these words may give way to what another device writes. */
  function noteReturned(chat: string): void {
    const text = returnedIn(snapshot(), chat);
    if (text) cameBack.set(chat, snapshot().drafts[chat]?.slice(text.length).trim() ?? "");
    else cameBack.delete(chat);
  }
  for (const chat of Object.keys(snapshot().returned)) noteReturned(chat);

  async function tellChange(chat: string, change: ChatChange): Promise<void> {
    if (isGuest()) return;
    untold.note(chat, change);
    // What was written elsewhere meanwhile is heard first; then this is told, too.
    if (!isLinked(core) || ("draft" in change && work.revision < 0)) return;
    await untold.post(chat, change, ({ rev, entry }) => {
      if (rev === work.revision + 1) work.revision += 1;
      if ("draft" in change && !isRoom(chat)) cameBack.delete(chat);
      hearDraft(chat, record(entry).draft);
    });
  }

  const drafts = createSharedDrafts(
    {
      ...core,
      isLinked: () => isLinked(core),
      written: (chat) => ({ text: snapshot().drafts[chat] ?? "", reply: snapshot().replying[chat] }),
      typedAt: (chat) => work.typedAt.get(chat),
      isRewritten: () => false,
      tell: tellChange,
      cameBack,
      keepInSight(chat, words) {
        const name = snapshot().bots.find(({ id }) => id === chat)?.name;
        bidFarewell(`${name ? `「${name}」` : ""}${words}`);
      },
    },
    untold,
  );

  /** The person, or what came back, has changed what stands in that composer. */
  function shareDraft(chat: string): void {
    if (isGuest()) return;
    drafts.note(chat);
    drafts.rest(chat);
  }

  function hearDraft(chat: string, raw: unknown): void {
    const draft = draftFrom(raw);
    const told = draft && drafts.hear(chat, draft);
    if (!told) return;
    const { reply, t } = told;
    const text = drafts.withReturned(chat, told.text);
    patch((now) => ({
      drafts: { ...now.drafts, [chat]: text },
      replying: { ...now.replying, [chat]: reply },
    }));
    keepDraft(storage, chat, { text, reply, t });
    untold.settle(chat, "draft");
    if (text !== told.text) shareDraft(chat);
  }

  return {
    bidFarewell,
    tellChange,
    shareDraft,
    hearDraft,
    noteReturned,
    isUntold: (chat: string, subject: "draft" | "seen"): boolean => untold.of(chat, subject) !== undefined,
    keepUntold: (chat: string): void => untold.keep(chat, "draft"),
    tellLate: drafts.tellLate,
    draftJustCame: drafts.justCame,
    /** The gateway was left. */
    forgetShared(): void {
      untold.clear();
      drafts.clear();
      cameBack.clear();
    },
  };
}

export type Shared = ReturnType<typeof createShared>;
