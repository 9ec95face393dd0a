import { type Clock, wait } from "../shared/clock.ts";
import { mayAskTwice, mayOrderTwice } from "../shared/once.ts";
import type { SessionInit } from "../shared/records.ts";
import { brokeOff, unreachable } from "../shared/unheard.ts";

/** How long a broken link may take to come back: a cloud computer that starts anew is away for half a minute. */
const patience = 45_000;

/** Sees requests through: where the link broke before the answer came, they are made again once it is back. */
export function seeingThrough(clock: Clock) {
  const waiting = new Set<(back: boolean) => void>();

  const returned = () =>
    new Promise<boolean>((done) => {
      const go = (back: boolean) => {
        late();
        waiting.delete(go);
        done(back);
      };
      const late = clock.after(patience, () => go(false));
      waiting.add(go);
    });

  return {
    /** The link is back, or it leads to another gateway from now on. */
    tell(back: boolean): void {
      for (const go of [...waiting]) go(back);
    },

    async ask<T>(method: string, request: () => Promise<T>): Promise<T> {
      try {
        return await request();
      } catch (error) {
        if (!brokeOff(error) || !mayAskTwice(method) || !(await returned())) throw error;
        return request();
      }
    },
  };
}

/** The cloud service has no link that tells when it is back: it is asked again after each of these. */
const pauses = [1000, 4000, 15_000];

const gone = (error: unknown): boolean => (error as { status?: number }).status === 404;

/** The same for a request to the cloud service. What is to be taken away may have gone by the first one. */
export async function seenThrough(
  clock: Clock,
  path: string,
  { method = "GET" }: SessionInit,
  request: () => Promise<unknown>,
): Promise<unknown> {
  try {
    return await request();
  } catch (lost) {
    if (!brokeOff(lost) || !mayOrderTwice(method, path)) throw lost;
    for (const pause of pauses) {
      await wait(clock, pause);
      try {
        return await request();
      } catch (error) {
        if (method === "DELETE" && gone(error)) return null;
        if (!(error instanceof Error && error.message.startsWith(unreachable))) throw error;
      }
    }
    throw lost;
  }
}
