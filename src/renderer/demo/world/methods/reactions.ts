/*
 * Reads a session's reactions and passes the person's own changes on to `mark`, which returns the
 * reactions for the answer.
 */
import { worded } from "../../../../shared/read.ts";
import { mark, person } from "../reactions.ts";
import type { Methods, Realm } from "../realm.ts";
import { sessionOf } from "../sessions.ts";

export function reactionMethods(realm: Realm): Methods {
  return {
    "session.reactions.list": ({ sessionKey }) => ({
      reactions: sessionOf(realm, worded(sessionKey)).reactions,
    }),
    "session.reactions.set"({ sessionKey, messageId, emoji, remove }) {
      const session = sessionOf(realm, worded(sessionKey));
      const id = worded(messageId);
      // Only an explicit true asks for removal; any other value reaches `mark` as false.
      return { messageId: id, reactions: mark(realm, session, id, worded(emoji), person, remove === true) };
    },
  };
}
