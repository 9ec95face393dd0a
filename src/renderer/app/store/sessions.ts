import { type Raw, record, records } from "../../../shared/read.ts";
import { ask, type Core } from "./core.ts";

const firstLimit = 500;
const lastLimit = 50_000;

/** All sessions that the gateway lists, however many; nothing when it doesn't answer. */
export async function allSessions(core: Pick<Core, "host">, which: Raw = {}): Promise<Raw[] | undefined> {
  for (let limit = firstLimit; ; limit *= 4) {
    const { sessions } = record(await ask(core, "sessions.list", { ...which, limit }));
    if (!Array.isArray(sessions)) return undefined;
    if (sessions.length < limit || limit > lastLimit) return records(sessions);
  }
}
