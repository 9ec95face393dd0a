import { isOwnTalk } from "../../shared/calls.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { record, records, string } from "../../shared/read.ts";

const begun = /^agent:[^:]+:(dashboard|subagent|cron|hook):/;
/** What runs is among the sessions that changed last. */
const limit = 200;
const patience = 5000;
/** A task may begin another one. */
const mostSteps = 10;

type Call = (method: string, params: Record<string, unknown>) => Promise<unknown>;

/**
 * For whom a session works. Whoever writes to a Bot can have it begin a task or a routine, whose key is like those of the
 * person's own: then this is the conversation that began it, as far as the gateway tells.
 */
export class Origins {
  readonly #call: Call;
  readonly #clock: Clock;
  readonly #known = new Map<string, string>();

  constructor(call: Call, clock: Clock) {
    this.#call = call;
    this.#clock = clock;
  }

  async of(key: string): Promise<string> {
    if (!begun.test(key)) return key;
    const known = this.#known.get(key);
    if (known !== undefined) return known;
    const late = wait(this.#clock, patience).then(() => key);
    return Promise.race([this.#find(key).catch(() => key), late]);
  }

  clear(): void {
    this.#known.clear();
  }

  async #find(key: string): Promise<string> {
    const sessions = records(record(await this.#call("sessions.list", { limit })).sessions);
    const parentOf = (key: string) => string(sessions.find((one) => one.key === key)?.parentSessionKey);
    let origin = key;
    for (let step = 0; step < mostSteps && isOwnTalk(origin) && parentOf(origin); step += 1)
      origin = parentOf(origin);
    const found = isOwnTalk(origin) ? key : origin;
    if (sessions.some((one) => one.key === key)) this.#known.set(key, found);
    return found;
  }
}
