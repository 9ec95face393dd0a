import type { Clock } from "../../../shared/clock.ts";

/** A clock for tests: time passes when it is told to, and whatever falls due runs in order. */
export function heldClock(start: number): Clock & { pass(ms: number): void } {
  let now = start;
  let waiting: { at: number; run(): void }[] = [];
  return {
    now: () => now,
    after(ms, run) {
      const entry = { at: now + ms, run };
      waiting.push(entry);
      return () => {
        waiting = waiting.filter((one) => one !== entry);
      };
    },
    pass(ms) {
      const end = now + ms;
      for (;;) {
        const next = waiting.reduce<(typeof waiting)[number] | undefined>(
          (soonest, one) => (one.at <= end && (!soonest || one.at < soonest.at) ? one : soonest),
          undefined,
        );
        if (!next) break;
        waiting = waiting.filter((one) => one !== next);
        now = Math.max(now, next.at);
        next.run();
      }
      now = end;
    },
  };
}
