/*
 * Keeps marks for each chat and lets a client fetch only what changed since the revision it knows.
 * Every patch raises one shared counter and stamps the chat with it. The marks live on the realm,
 * whereas the muted Bots live in this closure.
 */
import { cut, isRecord, number, numeric, record, worded } from "../../../../shared/read.ts";
import type { Marks, Methods, Realm } from "../realm.ts";

/** Hidden and pinned lines, drafts and seen marks, with one revision for all chats. */
export function syncMethods({ clock, marks }: Realm): Methods {
  const { chats } = marks;
  const muted = new Set<string>();
  return {
    "halvex.chat.state"({ since }) {
      const { rev } = marks;
      if (since === rev) return { rev, same: true };
      const known = numeric(since) ?? -1;
      // A revision from another life of this world helps nobody.
      const after = known > rev ? -1 : known;
      // At revision 7, a client that knows 5 gets the chats stamped 6 and 7.
      const changed = [...chats].filter(([, chat]) => chat.rev > after);
      return { rev, chats: Object.fromEntries(changed.map(([id, { entry }]) => [id, entry])) };
    },

    "halvex.chat.patch"({ chat, device, hide, pin, on, text, at, draft, seen }) {
      const id = worded(chat);
      const before: Marks = chats.get(id)?.entry ?? { hidden: {}, pins: {} };
      const t = clock.now();
      let change: Partial<Marks>;
      // One call makes one change, tried in the order hide, pin, draft, seen. Older hidden lines
      // are spread in because the merge below replaces whole fields.
      if (typeof hide === "string") change = { hidden: { ...before.hidden, [hide]: { on: on !== false } } };
      else if (typeof pin === "string") {
        const mark = { on: on !== false, text: cut(worded(text), 300), at: number(at), t };
        change = { pins: { ...before.pins, [pin]: mark } };
      } else if (isRecord(draft)) {
        const { id, text } = record(draft.reply);
        const reply = isRecord(draft.reply) ? { id: worded(id), text: worded(text) } : undefined;
        change = { draft: { text: worded(draft.text), reply, t, device: worded(device) } };
      } else if (isRecord(seen))
        change = { seen: { at: numeric(seen.at) ?? 0, t, ...(seen.unread === true && { unread: true }) } };
      else throw new Error("invalid patch");
      // Reached only by a valid patch, so a refused one uses up no revision.
      marks.rev += 1;
      const { rev } = marks;
      const entry = { ...before, ...change };
      chats.set(id, { rev, entry });
      return { rev, entry };
    },

    "halvex.presence.report": () => ({}),
    "halvex.push.muted": () => ({ bots: [...muted] }),
    "halvex.push.mute"({ agentId, muted: on }) {
      if (on === false) muted.delete(worded(agentId));
      else muted.add(worded(agentId));
      return { bots: [...muted] };
    },
  };
}
