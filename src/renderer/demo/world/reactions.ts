/*
 * Changes who stands behind one emoji on one message of a session. Each change builds a fresh list
 * and a fresh reactions record instead of altering the old ones, stores them on the session, and
 * then emits a session.reaction event that carries the same list the caller gets back.
 */
import type { Realm } from "./realm.ts";
import type { Reaction, Session } from "./sessions.ts";

type Identity = Reaction["identities"][number];

export const person: Identity = { id: "gateway-owner", label: "你" };

/** Sets or takes away one emoji of one identity; answers the message's new list. */
export function mark(
  realm: Realm,
  session: Session,
  messageId: string,
  emoji: string,
  actor: Identity,
  remove = false,
): Reaction[] {
  const before = session.reactions[messageId] ?? [];
  // An emoji not on the message yet gets an empty entry first. When the call is a removal, that
  // entry stays at count 0 and the last filter drops it again, though the event still goes out.
  const list = before.some((one) => one.emoji === emoji)
    ? before
    : [...before, { emoji, count: 0, identities: [] }];
  const reactions = list
    .map((one) => {
      if (one.emoji !== emoji) return one;
      // Taking the actor out before putting it back keeps one entry per identity: marking twice
      // leaves the count as it was.
      const others = one.identities.filter(({ id }) => id !== actor.id);
      const identities = remove ? others : [...others, actor];
      return { emoji, count: identities.length, identities };
    })
    .filter(({ count }) => count > 0);
  session.reactions = { ...session.reactions, [messageId]: reactions };
  realm.emit({
    event: "session.reaction",
    payload: {
      sessionKey: session.key,
      agentId: session.agentId,
      messageId,
      emoji,
      action: remove ? "removed" : "added",
      actor,
      reactions,
    },
  });
  return reactions;
}
