import type { Clock } from "../shared/clock.ts";
import { mayAskTwice } from "../shared/once.ts";
import { brokeOff } from "../shared/unheard.ts";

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
