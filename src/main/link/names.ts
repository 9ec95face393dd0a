import { cut, isRecord, record } from "../../shared/read.ts";
import { roomMark } from "../../shared/rooms.ts";

/** No list shows more of a name. */
const longest = 400;
const names = ["label", "displayName", "derivedTitle"];

/** The gateway's answer to "sessions.list" without endless names: thousands of them would hold up a page. */
export function withShortNames(answer: unknown): unknown {
  const { sessions } = record(answer);
  if (!Array.isArray(sessions)) return answer;
  for (const session of sessions) {
    if (!isRecord(session)) continue;
    const row = session as Record<string, unknown>;
    for (const name of names) {
      const value = row[name];
      if (typeof value === "string" && !value.startsWith(roomMark)) row[name] = cut(value, longest);
    }
  }
  return answer;
}
