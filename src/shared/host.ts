import type { channels, Host, listeners } from "./channels.ts";

interface Bridge {
  /** Sends a request and settles with the envelope's value, or fails with its message. */
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  /** Hears one push channel until the answer is called. */
  subscribe(channel: string, listener: (value: unknown) => void): () => void;
}

/**
 * Builds a window's host object from the channel table. Its source text also travels alone into pages, so it
 * may use nothing but its arguments.
 */
export function createHost(
  kind: string,
  table: typeof channels,
  heard: typeof listeners,
  bridge: Bridge,
): Host {
  const members: [string, unknown][] = Object.entries(table).map(([key, channel]) =>
    key in heard
      ? [
          heard[key as keyof typeof heard],
          (listener: (value: unknown) => void) => bridge.subscribe(channel, listener),
        ]
      : [key, (...args: unknown[]) => bridge.invoke(channel, args)],
  );
  return Object.freeze(Object.fromEntries([["kind", kind], ...members])) as Host;
}
