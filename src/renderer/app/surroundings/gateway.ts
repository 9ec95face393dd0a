// What this page remembers of its gateway beside the store. All of it goes when that gateway is left.

import { createSignal } from "./surroundings.ts";

/** Told each time the gateway is there again: what could not be read may be asked for anew. */
export const gatewayBack = createSignal();

/** Where a page keeps how the person's rules stand at the gateway. */
export const rulesKey = "halvex.rules";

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

/** Addresses of what the gateway holds, in this page. Each is made once, however many ask. */
export function gatewayAddresses() {
  const jobs = gatewayTable<Promise<string>>();
  const ready = new Map<string, string>();
  ofGateway(() => {
    for (const address of ready.values()) URL.revokeObjectURL(address);
    ready.clear();
  });
  return {
    /** The address, once it is there. */
    of: (key: string): string | undefined => ready.get(key),
    load(key: string, make: () => Promise<string>): Promise<string> {
      const known = jobs.get(key);
      if (known) return known;
      const job = make();
      jobs.set(key, job);
      job.then(
        (address) => {
          if (jobs.get(key) === job) ready.set(key, address);
          else URL.revokeObjectURL(address);
        },
        () => jobs.get(key) === job && jobs.delete(key),
      );
      return job;
    },
  };
}
