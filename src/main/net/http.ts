import type { Clock } from "../../shared/clock.ts";
import { onOrigin } from "../../shared/origins.ts";
import { type Dial, targetOf } from "./dial.ts";

export interface Ask {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  /** How long the whole answer may take, in milliseconds. */
  limit: number;
  /** How many bytes it may have; a gibibyte unless told otherwise. */
  most?: number;
}

export interface Answer {
  status: number;
  ok: boolean;
  bytes: Uint8Array;
  text: string;
}

/** Asks one address. A redirect is followed within its origin alone; one that leads elsewhere is the answer. */
export type Http = (url: URL, ask: Ask) => Promise<Answer>;

export class TooLarge extends Error {}

const redirects = 5;

/** What asks over the web. It is large, and loads when something is first asked, for the windows come before. */
export function clientFor(dial: Dial) {
  const load = async () => {
    const { Agent, fetch, request } = await import("undici");
    const dispatcher = new Agent({
      connect(address, done) {
        dial(targetOf(address)).then(
          (socket) => done(null, socket),
          (error: Error) => done(error, null),
        );
      },
    });
    return { fetch, request, dispatcher };
  };
  let client: ReturnType<typeof load> | undefined;
  return () => {
    client ??= load();
    return client;
  };
}

export function createHttp(dial: Dial, clock: Clock): Http {
  const client = clientFor(dial);

  async function follow(url: URL, ask: Ask, signal: AbortSignal, left = redirects): Promise<Answer> {
    const { method = "GET", headers, body, most = 2 ** 30 } = ask;
    const { request, dispatcher } = await client();
    const answer = await request(url.href, { method, headers, body, signal, dispatcher });
    const { statusCode: status } = answer;
    const location = answer.headers.location?.toString();
    if (method === "GET" && status >= 300 && status < 400 && location && left > 0) {
      const next = onOrigin(url.href, location);
      if (next) {
        await answer.body.dump();
        return follow(next, ask, signal, left - 1);
      }
    }
    const chunks: Uint8Array[] = [];
    let size = 0;
    for await (const chunk of answer.body) {
      size += chunk.length;
      if (size > most) throw new TooLarge("回答太长了");
      chunks.push(chunk);
    }
    const bytes = Buffer.concat(chunks);
    return {
      status,
      ok: status >= 200 && status < 300,
      bytes,
      get text() {
        return bytes.toString("utf8");
      },
    };
  }

  return async (url, ask) => {
    const giveUp = new AbortController();
    const late = new Error(`等了 ${Math.round(ask.limit / 1000)} 秒没有回答`);
    const cancel = clock.after(ask.limit, () => giveUp.abort(late));
    try {
      return await follow(url, ask, giveUp.signal);
    } catch (error) {
      const { message, code } = error as NodeJS.ErrnoException;
      if (!message && code) throw new Error(code);
      throw error;
    } finally {
      cancel();
    }
  };
}
