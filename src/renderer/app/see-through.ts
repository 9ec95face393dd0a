import type { Host } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { wait } from "../../shared/clock.ts";
import type { AskCloud, Route } from "../../shared/cloud.ts";
import type { CallGateway, Method } from "../../shared/methods.ts";
import { wentUnheard } from "../../shared/unheard.ts";
import { thisPage } from "./surroundings/surroundings.ts";

/** A cloud computer that starts anew is away for half a minute. */
const lookFor = 45_000;
const lookEvery = 1000;

/** The way for what makes another one each time that it is asked. */
export interface OnceOnly {
  call: CallGateway<Method>;
  session: AskCloud<Route>;
}

interface Tools {
  host: Pick<Host, "call"> | Pick<Host, "session">;
  clock?: Clock;
}

/**
 * Makes something that must not be there twice. Where the answer got lost, `made` looks for it, and only what has not
 * turned up after a while is asked for again. What nobody can look for is never asked for twice: then the failure says
 * that no answer came.
 */
export async function makeOnce<T>(
  { host, clock = thisPage.clock }: Tools,
  make: (door: OnceOnly) => Promise<T>,
  made?: () => Promise<T | undefined>,
): Promise<T> {
  const door = host as unknown as OnceOnly;
  try {
    return await make(door);
  } catch (error) {
    if (!made || !wentUnheard(error)) throw error;
    let looked = false;
    for (const end = clock.now() + lookFor; clock.now() < end; ) {
      await wait(clock, lookEvery);
      looked = false;
      try {
        const found = await made();
        if (found !== undefined) return found;
        looked = true;
      } catch {
        // Nobody can be asked yet.
      }
    }
    if (!looked) throw error;
    return make(door);
  }
}

/** Changes something; a failure counts only where it has not come to be as it was wanted, whoever made it so. */
export async function unlessDone<T>(
  change: () => Promise<T>,
  done: () => Promise<boolean>,
): Promise<T | undefined> {
  try {
    return await change();
  } catch (error) {
    if (await done().catch(() => false)) return undefined;
    throw error;
  }
}
