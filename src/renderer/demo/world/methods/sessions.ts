import { numeric, worded } from "../../../app/model/read.ts";
import { textOfDemo } from "../message.ts";
import type { Methods, Params, Realm } from "../realm.ts";
import { activity, type Session } from "../sessions.ts";

function rowOf(session: Session, { includeLastMessage }: Params) {
  const { key, label, displayName, category, parentSessionKey, archived, updatedAt, messages } = session;
  const last =
    includeLastMessage === true && messages.findLast((one) => one.role === "assistant" && textOfDemo(one));
  return {
    key,
    label,
    displayName,
    category,
    parentSessionKey,
    archived,
    updatedAt,
    status: session.runs.length > 0 ? "running" : "done",
    hasActiveRun: activity(session).hasActiveRun,
    ...(last && { lastAssistantMessage: { text: textOfDemo(last), timestamp: last.timestamp ?? updatedAt } }),
  };
}

export function sessionMethods(realm: Realm): Methods {
  return {
    "sessions.list"(params) {
      const wanted = worded(params.search).toLowerCase();
      const found = [...realm.sessions.values()]
        .filter(({ key, label, displayName }) =>
          `${key}\n${label}\n${displayName}`.toLowerCase().includes(wanted),
        )
        .sort((a, b) => b.updatedAt - a.updatedAt);
      return { sessions: found.slice(0, numeric(params.limit)).map((session) => rowOf(session, params)) };
    },
    "sessions.subscribe": () => ({}),
    "sessions.messages.subscribe": () => ({}),
  };
}
