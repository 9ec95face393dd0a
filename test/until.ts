import { vi } from "vitest";

/** For what never comes, not for what comes late: however busy the machine is, it gets its time. */
export const patience = 180_000;

/** What the check answers once it passes. */
export const until = <T>(check: () => T | Promise<T>, timeout = patience): Promise<T> =>
  vi.waitFor(check, { timeout, interval: 20 });
