import type { Host } from "../../../shared/channels.ts";
import { type Raw, record, records } from "../../../shared/read.ts";
import { ask } from "./ask.ts";

const firstLimit = 500;
const lastLimit = 50_000;

/** The sessions that changed last; nothing when the gateway doesn't answer. */
export async function latestSessions(
  from: { host: Pick<Host, "call"> },
  limit: number,
  which: Raw = {},
): Promise<Raw[] | undefined> {
  const { sessions } = record(await ask(from, "sessions.list", { ...which, limit }));
  return Array.isArray(sessions) ? records(sessions) : undefined;
}

/** All sessions that the gateway lists, however many; nothing when it doesn't answer. */
export async function allSessions(
  from: { host: Pick<Host, "call"> },
  which: Raw = {},
): Promise<Raw[] | undefined> {
  for (let limit = firstLimit; ; limit *= 4) {
    const sessions = await latestSessions(from, limit, which);
    if (!sessions || sessions.length < limit || limit > lastLimit) return sessions;
  }
}

/** The sessions in which rooms have their members. */
export const allRoomSeats = (from: { host: Pick<Host, "call"> }): Promise<Raw[] | undefined> =>
  allSessions(from, { search: "halvex-group" });
