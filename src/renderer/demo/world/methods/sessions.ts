/*
 * Lists, creates, changes, resets and deletes the sessions of the realm, all in the one map it
 * holds. A session's key also tells which Bot it belongs to, and labels are checked per Bot before
 * anything is written. Deleting and resetting first stop a run, then change the data, and announce
 * it last.
 */
import { numeric, worded } from "../../../../shared/read.ts";
import { textOfDemo } from "../message.ts";
import { botOf, type Methods, type Params, type Realm } from "../realm.ts";
import { abort, tellSession } from "../runs.ts";
import { activity, agentOf, mainKey, openSession, replaceAll, type Session, sessionOf } from "../sessions.ts";

const optional = (value: unknown): string | undefined => worded(value) || undefined;

function rowOf(session: Session, { includeLastMessage }: Params) {
  const { key, label, displayName, category, parentSessionKey, archived, updatedAt, messages } = session;
  // Replies without text are passed over, so the row shows the last one that has words. If none is
  // found or wanted, the spread below adds nothing.
  const last =
    includeLastMessage === true &&
    messages.findLast((message) => message.role === "assistant" && textOfDemo(message) !== "");
  const { hasActiveRun } = activity(session);
  return {
    key,
    label,
    displayName,
    category,
    parentSessionKey,
    archived,
    updatedAt,
    status: hasActiveRun ? "running" : "done",
    hasActiveRun,
    ...(last && {
      lastAssistantMessage: { text: textOfDemo(last), timestamp: last.timestamp ?? updatedAt },
    }),
  };
}

export function sessionMethods(realm: Realm): Methods {
  const { sessions } = realm;

  /** A room's seats share one label, but no two sessions of one Bot do. */
  function refuseTaken(key: string, label: string | undefined): void {
    // The session's own key is left out, so that giving it the label it already has is no clash.
    const taken = [...sessions.values()].some(
      (one) => one.key !== key && one.agentId === agentOf(key) && one.label === label,
    );
    // Unlabelled sessions of one Bot match each other above, as undefined equals undefined;
    // testing the label keeps them from being refused.
    if (label && taken) throw new Error(`label already in use: ${label}`);
  }

  return {
    "sessions.list"(params) {
      // An empty search keeps every session, as each key contains the empty string. The search
      // looks for a part of key, label or name, whereas params.label must match exactly.
      const wanted = worded(params.search).toLowerCase();
      const found = [...sessions.values()]
        .filter(({ key, label, displayName }) =>
          [key, label, displayName].some((text) => text?.toLowerCase().includes(wanted)),
        )
        .filter(({ label }) => params.label === undefined || label === params.label)
        .sort((a, b) => b.updatedAt - a.updatedAt);
      return { sessions: found.slice(0, numeric(params.limit)).map((session) => rowOf(session, params)) };
    },

    "sessions.create"(params) {
      const key = worded(params.key);
      const bot = botOf(realm, agentOf(key));
      const label = optional(params.label);
      refuseTaken(key, label);
      // A main chat is not opened here; the call only answers with its key.
      if (key !== mainKey(bot.id)) {
        const parentSessionKey = optional(params.parentSessionKey);
        // A named parent is recorded in any case, but its messages are carried over only when fork
        // is true.
        const parent =
          parentSessionKey && params.fork === true ? sessionOf(realm, parentSessionKey) : undefined;
        const session = openSession(realm, key, {
          label,
          displayName: optional(params.displayName),
          category: optional(params.category),
          parentSessionKey,
          messages: parent?.messages ?? [],
        });
        tellSession(realm, session, { reason: "create" });
      }
      return { ok: true, key };
    },

    "sessions.patch"({ key, label, archived }) {
      const session = sessionOf(realm, worded(key));
      if (typeof label === "string") {
        // Checked first, so that a taken label throws before the label, the archived flag or the
        // time has changed.
        refuseTaken(session.key, label);
        session.label = label;
      }
      if (typeof archived === "boolean") session.archived = archived;
      session.updatedAt = realm.clock.now();
      tellSession(realm, session, { reason: "update" });
      return { ok: true };
    },

    "sessions.delete"({ key }) {
      const session = sessions.get(worded(key));
      // Deleting the same key twice is no error; the second answer says that nothing was deleted.
      if (!session) return { ok: true, deleted: false };
      abort(realm, session);
      sessions.delete(session.key);
      tellSession(realm, session, { reason: "delete" });
      return { ok: true, deleted: true };
    },

    "sessions.reset"({ key }) {
      const session = sessionOf(realm, worded(key));
      abort(realm, session);
      // The session keeps its key, label and place in the map; its messages, versions and
      // reactions are emptied.
      replaceAll(session, []);
      session.versions.clear();
      session.reactions = {};
      tellSession(realm, session, { reason: "reset" });
      return { ok: true };
    },

    "sessions.subscribe": () => ({}),
    "sessions.messages.subscribe": () => ({}),
  };
}
