import type { Host } from "../../../shared/channels.ts";
import { type Raw, record, records } from "../../../shared/read.ts";
import { ask } from "./ask.ts";

const firstLimit = 500;
const lastLimit = 50_000;

/** All sessions that the gateway lists, however many; nothing when it doesn't answer. */
export async function allSessions(
  from: { host: Pick<Host, "call"> },
  which: Raw = {},
): Promise<Raw[] | undefined> {
  for (let limit = firstLimit; ; limit *= 4) {
    const { sessions } = record(await ask(from, "sessions.list", { ...which, limit }));
    if (!Array.isArray(sessions)) return undefined;
    if (sessions.length < limit || limit > lastLimit) return records(sessions);
  }
}
