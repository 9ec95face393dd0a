/*
 * Keeps one entry for each chat and stamps it with the revision of its last patch. A device sends
 * its changes with the patch method, then asks the state method for what is newer than the
 * revision it knows. Both methods share the map and the counter.
 */
import type { Method } from "./gateway.ts";

interface Mark {
  on: boolean;
}

/** What every device of a person shows alike of one chat. */
interface Entry {
  hidden: Record<string, Mark>;
  pins: Record<string, Mark & { text: string; at?: number; t: number }>;
  draft?: { text: string; reply?: unknown; t: number; device: string };
  seen?: { at: number; t: number; unread?: boolean };
}

/** The state of chats that devices share, with one revision for all of it. */
export function syncMethods(now: () => number): Record<string, Method> {
  const chats = new Map<string, { rev: number; entry: Entry }>();
  let rev = 0;
  return {
    "halvex.chat.state"({ since }) {
      if (since === rev) return { rev, same: true };
      // At revision 5, a device that knows 3 gets the chats stamped 4 or 5, each as a whole entry.
      // A missing number, or one above the current revision, gives all chats.
      const after = typeof since === "number" && since <= rev ? since : -1;
      const changed = [...chats].filter(([, chat]) => chat.rev > after);
      return { rev, chats: Object.fromEntries(changed.map(([id, { entry }]) => [id, entry])) };
    },
    "halvex.chat.patch"({ chat, device, hide, pin, on, text, at, draft, seen }) {
      if (typeof chat !== "string" || chat === "") throw new Error("invalid chat");
      // Works on a copy, so a patch that throws leaves the stored entry and the revision as they
      // were.
      const entry = structuredClone(chats.get(chat)?.entry ?? { hidden: {}, pins: {} });
      const t = now();
      // One patch makes one change, and the first kind that fits wins. Without `on` it counts as
      // switched on; switching off keeps the mark with `on: false`, so other devices learn of it.
      if (typeof hide === "string") entry.hidden[hide] = { on: on !== false };
      else if (typeof pin === "string")
        entry.pins[pin] = {
          on: on !== false,
          text: String(text ?? ""),
          ...(typeof at === "number" && { at }),
          t,
        };
      else if (draft) entry.draft = { ...(draft as { text: string }), t, device: String(device ?? "") };
      else if (seen) entry.seen = { ...(seen as { at: number }), t };
      else throw new Error("invalid patch");
      rev += 1;
      chats.set(chat, { rev, entry });
      return { rev, entry };
    },
  };
}
