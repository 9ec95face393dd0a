// What this page remembers of its gateway beside the store. All of it goes when that gateway is left.

import { createSignal } from "./surroundings.ts";

/** Told each time the gateway is there again: what could not be read may be asked for anew. */
export const gatewayBack = createSignal();

/** Where a page keeps how the person's rules stand at the gateway. */
export const rulesKey = "halvex.rules";

/** Where a page keeps which sign-ins go on in the browser. */
export const signInsKey = "halvex.sign-ins";

const caches: (() => void)[] = [];

/** `forget` runs each time the page's gateway is left. */
export function ofGateway(forget: () => void): void {
  caches.push(forget);
}

export function forgetGateway(): void {
  for (const forget of caches) forget();
}

/** A table of what belongs to the gateway. */
export function gatewayTable<V>(): Map<string, V> {
  const table = new Map<string, V>();
  ofGateway(() => table.clear());
  return table;
}

/** What no place shows any more is kept for a while: whoever comes back finds it at once. */
const spare = { pieces: 12, bytes: 16 * 1024 * 1024 };
/** A viewer may have opened these last. */
const latest = 4;

/**
 * Addresses of what the gateway holds, in this page. Each is made once, however many ask, and lasts while a place holds
 * it: the bytes behind an address stay in memory.
 */
export function gatewayAddresses() {
  const jobs = gatewayTable<Promise<string>>();
  /** What was asked for last comes last. */
  const ready = new Map<string, { address: string; size: number }>();
  const holders = new Map<string, number>();
  ofGateway(() => {
    for (const { address } of ready.values()) URL.revokeObjectURL(address);
    ready.clear();
  });

  function letGo(): void {
    let [pieces, bytes] = [0, 0];
    for (const [key, { address, size }] of [...ready].reverse()) {
      if (holders.has(key)) continue;
      pieces++;
      bytes += size;
      if (pieces <= latest || (pieces <= spare.pieces && bytes <= spare.bytes)) continue;
      URL.revokeObjectURL(address);
      ready.delete(key);
      jobs.delete(key);
    }
  }

  return {
    /** The address, once it is there. */
    of: (key: string): string | undefined => ready.get(key)?.address,

    /** A place shows these; answers the function that ends that. */
    hold(keys: readonly string[]): () => void {
      for (const key of keys) holders.set(key, (holders.get(key) ?? 0) + 1);
      return () => {
        for (const key of keys) {
          const left = holders.get(key)! - 1;
          if (left > 0) holders.set(key, left);
          else holders.delete(key);
        }
        letGo();
      };
    },

    /** What `check` refuses has no address. */
    load(
      key: string,
      read: () => Promise<Blob>,
      check = async (_address: string): Promise<void> => {},
    ): Promise<string> {
      const known = jobs.get(key);
      const there = ready.get(key);
      if (there) {
        ready.delete(key);
        ready.set(key, there);
      }
      if (known) return known;
      const make = async () => {
        const blob = await read();
        const address = URL.createObjectURL(blob);
        try {
          await check(address);
        } catch (error) {
          URL.revokeObjectURL(address);
          throw error;
        }
        if (jobs.get(key) === job) {
          ready.set(key, { address, size: blob.size });
          letGo();
        } else URL.revokeObjectURL(address);
        return address;
      };
      const job = make();
      jobs.set(key, job);
      job.catch(() => jobs.get(key) === job && jobs.delete(key));
      return job;
    },
  };
}
