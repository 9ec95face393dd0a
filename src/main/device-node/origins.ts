import { isOwnTalk } from "../../shared/calls.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { record, records, string } from "../../shared/read.ts";

const begun = /^agent:[^:]+:(dashboard|subagent|cron|hook):/;
/** What runs is among the sessions that changed last. */
const limit = 500;
const patience = 5000;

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

  /** Fails where the gateway doesn't tell in time: nobody may take such a task for the person's own. */
  async of(key: string): Promise<string> {
    if (!begun.test(key)) return key;
    const known = this.#known.get(key);
    if (known !== undefined) return known;
    const late = wait(this.#clock, patience).then(() => Promise.reject(new Error("no origin")));
    return Promise.race([this.#find(key), late]);
  }

  clear(): void {
    this.#known.clear();
  }

  async #find(key: string): Promise<string> {
    const sessions = records(record(await this.#call("sessions.list", { limit })).sessions);
    const parents = new Map(sessions.map((one) => [one.key, string(one.parentSessionKey)]));
    let origin = key;
    // A task may begin another one.
    for (let up = parents.get(key); up && isOwnTalk(origin); up = parents.get(origin)) {
      parents.delete(origin);
      origin = this.#known.get(up) ?? up;
    }
    const found = isOwnTalk(origin) ? key : origin;
    this.#known.set(key, found);
    return found;
  }
}
