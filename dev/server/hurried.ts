import { availableParallelism, loadavg } from "node:os";
import { systemClock } from "../../src/main/clock.ts";
import type { Clock } from "../../src/shared/clock.ts";

/**
 * Time that runs so many times as fast, for tests; less on a busy machine, which needs the limits that it sets. Waits of
 * `limits` ms and more take their time.
 */
export function hurried(times: number, limits = Number.POSITIVE_INFINITY): Clock {
  const start = Date.now();
  const crowd = Math.max(1, loadavg()[0]! / availableParallelism());
  const speed = Math.max(1, times / crowd);
  return {
    now: () => start + (Date.now() - start) * speed,
    after: (ms, run) => systemClock.after(ms < limits ? ms / speed : ms, run),
  };
}
