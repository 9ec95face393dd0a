import { vi } from "vitest";

/** What the check answers once it passes. However busy the machine is, it gets its time. */
export const until = <T>(check: () => T | Promise<T>, timeout = 20_000): Promise<T> =>
  vi.waitFor(check, { timeout, interval: 20 });
