import { worded } from "../../../app/model/read.ts";
import { pageOf } from "../history.ts";
import type { Methods, Realm } from "../realm.ts";
import { abort, said, start, tell } from "../runs.ts";
import { scriptFor } from "../scripts/choose.ts";
import { sessionOf } from "../sessions.ts";

export function chatMethods(realm: Realm): Methods {
  return {
    "chat.history": (params) => pageOf(sessionOf(realm, worded(params.sessionKey)), params),

    "chat.send"({ sessionKey, message, idempotencyKey }) {
      const session = sessionOf(realm, worded(sessionKey));
      const nonce = worded(idempotencyKey);
      const before = session.sent.get(nonce);
      if (before) return { runId: before };
      const text = worded(message);
      const script = scriptFor(session, text);
      tell(realm, session, { role: "user", content: text, ...(nonce && { idempotencyKey: nonce }) });
      const runId = start(realm, session, script);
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
