import type { Handlers, Pushes, PushKey, RequestKey } from "../../shared/channels.ts";
import { type Clock, wait } from "../../shared/clock.ts";

/** What the demo host takes from the page that it lives in. */
interface DemoPage {
  address: URL;
  storage: Pick<Storage, "getItem" | "setItem">;
  clock: Clock;
}

/** What the groups of the demo host's members share. */
export interface Desk {
  readonly scene: string;
  /** The flags in the page's address. */
  readonly flags: URLSearchParams;
  readonly clock: Clock;
  push<K extends PushKey>(key: K, ...value: Pushes[K] extends undefined ? [] : [Pushes[K]]): void;
}

export type Members<K extends RequestKey> = Pick<Handlers, K>;

const pageClock: Clock = {
  now: Date.now,
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

export const thisPage = (): DemoPage => ({
  address: new URL(location.href),
  storage: localStorage,
  clock: pageClock,
});

export async function later<T>(desk: Desk, ms: number, answer: () => T | Promise<T>): Promise<T> {
  await wait(desk.clock, ms);
  return answer();
}
