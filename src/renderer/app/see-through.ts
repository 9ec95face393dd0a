import type { Host } from "../../shared/channels.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { wentUnheard } from "../../shared/unheard.ts";

const looks = 15;
const lookEvery = 1000;

interface Tools {
  host: Pick<Host, "state">;
  clock: Clock;
}

/**
 * Makes a change. Where the link broke before the answer came, it is made `again` once that is back: nobody is told of a
 * failure that was none.
 */
export async function seeThrough<T>(
  { host, clock }: Tools,
  change: () => Promise<T>,
  again: () => Promise<T> = change,
): Promise<T> {
  try {
    return await change();
  } catch (error) {
    if (!wentUnheard(error)) throw error;
    for (let left = looks; left > 0; left--) {
      await wait(clock, lookEvery);
      if ((await host.state()).phase === "ready") return again();
    }
    throw error;
  }
}
