import type { Dial } from "./dial.ts";
import { clientFor } from "./http.ts";

export interface Fetched {
  /** Where the redirects have led. */
  url: string;
  ok: boolean;
  status: number;
  headers: { get(name: string): string | null };
  body: (AsyncIterable<Uint8Array> & { cancel(): Promise<void> }) | null;
  text(): Promise<string>;
}

/** The web's own fetch, as far as the shell uses it. */
export type Fetch = (
  url: string,
  init?: { headers?: Record<string, string>; signal?: AbortSignal },
) => Promise<Fetched>;

/** The body as far as it has at most so many bytes unpacked, for a few packed ones can hold any amount; else null. */
export async function bytesWithin({ body }: Pick<Fetched, "body">, most: number): Promise<Buffer | null> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of body ?? []) {
    size += piece.length;
    if (size > most) return null;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** For what is public and may be large or come from anywhere: it carries no credentials and follows redirects. */
export function createFetch(dial: Dial): Fetch {
  const client = clientFor(dial);
  return async (url, init) => {
    const { fetch, dispatcher } = await client();
    try {
      return await fetch(url, { ...init, dispatcher });
    } catch (error) {
      throw (error as Error).cause ?? error; // the outer one says only that something failed
    }
  };
}
