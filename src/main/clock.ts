/*
 * Implements the shared clock with system time and cancellable timers.
 */
import type { Clock } from "../shared/clock.ts";

export const systemClock: Clock = {
  now: Date.now,
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};
