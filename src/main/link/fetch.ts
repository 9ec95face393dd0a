import { fetch } from "undici";
import type { Dial } from "./dial.ts";
import { agentFor } from "./http.ts";

export interface Fetched {
  /** Where the redirects have led. */
  url: string;
  ok: boolean;
  status: number;
  headers: { get(name: string): string | null };
  body: (AsyncIterable<Uint8Array> & { cancel(): Promise<void> }) | null;
  text(): Promise<string>;
  arrayBuffer(): Promise<ArrayBuffer>;
}

/** The web's own fetch, as far as the shell uses it. */
export type Fetch = (
  url: string,
  init?: { headers?: Record<string, string>; signal?: AbortSignal },
) => Promise<Fetched>;

/** For what is public and may be large or come from anywhere: it carries no credentials and follows redirects. */
export function createFetch(dial: Dial): Fetch {
  const dispatcher = agentFor(dial);
  return async (url, init) => {
    try {
      return await fetch(url, { ...init, dispatcher });
    } catch (error) {
      throw (error as Error).cause ?? error; // the outer one says only that something failed
    }
  };
}
