/*
 * Answers the chat methods by passing each to the session it names: reading history, sending,
 * aborting and injecting a message. Sending does the most: it sorts out repeats, gathers the
 * files, adds the person's message to the session and starts a run that answers it.
 */
import { worded } from "../../../../shared/read.ts";
import { pageOf } from "../history.ts";
import { keepAttachments, takeAttachedLines } from "../media.ts";
import type { Methods, Realm } from "../realm.ts";
import { abort, said, start, tell } from "../runs.ts";
import { scriptFor } from "../scripts/choose.ts";
import { sessionOf } from "../sessions.ts";

export function chatMethods(realm: Realm): Methods {
  /** Messages whose first delivery was lost on purpose. */
  const dropped = new Set<string>();

  return {
    "chat.history": (params) => pageOf(sessionOf(realm, worded(params.sessionKey)), params),

    /** The same key again is the same message: it starts nothing new. */
    "chat.send"({ sessionKey, message, idempotencyKey, attachments }) {
      const session = sessionOf(realm, worded(sessionKey));
      const nonce = worded(idempotencyKey);
      const before = session.sent.get(nonce);
      if (before) return { runId: before };
      // Fails before anything is told or started, so a retry with the same key finds itself in
      // dropped and is delivered once.
      if (worded(message).includes("发不出去") && !dropped.has(nonce)) {
        dropped.add(nonce);
        throw new Error("网络断了一下");
      }
      // Files may be named by lines in the text or travel beside it; both end up in one list, and
      // the lines leave the text.
      const { text, media } = takeAttachedLines(worded(message));
      const files = [...media, ...keepAttachments(realm, attachments)];
      tell(realm, session, {
        role: "user",
        content: text,
        ...(nonce && { idempotencyKey: nonce }),
        ...(files.length > 0 && { __vezuzido: { media: files } }),
      });
      // The realm's own answer goes first; when there is none, or it gives undefined, a script is
      // chosen from the text.
      const runId = start(realm, session, realm.answer?.(text) ?? scriptFor(realm, session, text));
      // Messages without a key aren't remembered, or the second of them would pass for a repeat of
      // the first.
      if (nonce) session.sent.set(nonce, runId);
      return { runId };
    },

    "chat.abort"({ sessionKey }) {
      abort(realm, sessionOf(realm, worded(sessionKey)));
      return {};
    },

    "chat.inject"({ sessionKey, message }) {
      tell(realm, sessionOf(realm, worded(sessionKey)), said(worded(message)));
      return {};
    },

    "halvex.warm": () => ({}),
  };
}
