import { readDescriptor, type SessionDescriptor } from "../../src/gateway/descriptor.ts";
import { seenThrough } from "../../src/gateway/through.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { addressOf, astray, guarded, httpOrigin, onOrigin } from "../../src/shared/origins.ts";
import type { SessionInit } from "../../src/shared/records.ts";
import { accountless, cloudRefusal, refusalIn } from "../../src/shared/scrub.ts";
import { unheard, unreachable } from "../../src/shared/unheard.ts";
import type { Edges } from "./edges.ts";
import type { RecordKeeper } from "./record.ts";

interface CloudTools {
  keeper: RecordKeeper;
  edges: Edges;
  clock: Clock;
}

const expiringMs = 300_000;

/** The phone's requests to the cloud service, with the credentials of its session. */
export function createCloud({ keeper, edges, clock }: CloudTools) {
  let renewing: Promise<boolean> | undefined;
  /** The address that answered last. */
  let answering: string | undefined;

  /** Exchanges a grant, or an old session, for a session. */
  async function exchange(
    origin: string,
    body: { grant: string } | { refresh: string },
  ): Promise<SessionDescriptor> {
    if (!guarded(new URL(origin))) throw new Error("这个地址没有加密，不能用来连接");
    const answer = await edges.fetch(`${origin}/session`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
    });
    const text = await textOf(answer);
    const descriptor = answer.ok ? readDescriptor(parsed(text), clock.now()) : null;
    if (!descriptor) throw new Error((!answer.ok && refusalIn(text)) || `云端返回 ${answer.status}`);
    return descriptor;
  }

  async function renewOnce(): Promise<boolean> {
    const { descriptor, gateway } = keeper.read();
    if (!descriptor?.refresh || !gateway) return false;
    try {
      const next = await exchange(httpOrigin(gateway), { refresh: descriptor.refresh });
      keeper.renew(descriptor, next);
      // Another gateway, or another account there, may have been joined meanwhile.
      return keeper.read().descriptor === next;
    } catch {
      return false;
    }
  }

  /** Callers at the same time share one renewal. */
  function renew(): Promise<boolean> {
    renewing ??= renewOnce().finally(() => {
      renewing = undefined;
    });
    return renewing;
  }

  const headersNow = (): Record<string, string> => keeper.read().descriptor?.headers ?? {};

  /** Credentials that still hold. */
  async function headers(): Promise<Record<string, string>> {
    const {
      expiresAt,
      receivedAt = 0,
      credentialsRefreshAfterSeconds: seconds,
    } = keeper.read().descriptor ?? {};
    const now = clock.now();
    if ((expiresAt && expiresAt - now < expiringMs) || (seconds && now >= receivedAt + seconds * 1000))
      await renew();
    return headersNow();
  }

  /** Where requests go, one after another. */
  function bases(): string[] {
    const { descriptor, gateway } = keeper.read();
    const control = addressOf(descriptor?.controlUrl);
    const own = gateway ? [httpOrigin(gateway)] : [];
    const all = [...new Set([...(control ? [control.origin] : []), ...own])];
    return all
      .filter((base) => guarded(new URL(base)))
      .sort((one, other) => Number(other === answering) - Number(one === answering));
  }

  const answers = (base: string): Promise<boolean> =>
    edges.fetch(`${base}/session/status`, { headers: headersNow() }).then(
      () => true,
      () => false,
    );

  /**
   * The first answer of any status counts; only without one the next address is asked. A page can't tell whether a
   * request was heard: what changes something goes to one address alone, one that answers.
   */
  async function deliver(path: string, { method = "GET", body }: SessionInit): Promise<Response> {
    const sent = {
      method,
      headers: { ...headersNow(), ...(body !== undefined && { "content-type": "application/json" }) },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    };
    for (const base of bases()) {
      const url = onOrigin(base, path);
      if (!url) break;
      if (method !== "GET" && base !== answering && !(await answers(base))) continue;
      try {
        const answer = await edges.fetch(url.href, sent);
        answering = base;
        return answer;
      } catch {
        answering = undefined;
        if (method !== "GET") throw new Error(`${unreachable}，${unheard}`);
      }
    }
    throw new Error(unreachable);
  }

  async function ask(path: string, init: SessionInit): Promise<unknown> {
    await headers();
    const { gateway, descriptor } = keeper.read();
    if (!descriptor) throw new Error(accountless);
    let answer = await deliver(path, init);
    // Somebody else may have renewed it meanwhile; once more would make that one's credentials worthless.
    const renewed = answer.status === 401 && (keeper.read().descriptor !== descriptor || (await renew()));
    if (renewed && keeper.read().gateway === gateway) answer = await deliver(path, init);
    const text = await textOf(answer);
    if (!answer.ok)
      throw Object.assign(new Error(cloudRefusal(answer.status, text)), { status: answer.status });
    if (!text) return null;
    const value = parsed(text);
    if (value === undefined) throw new Error("云端的回答读不懂");
    return value;
  }

  return {
    exchange,
    headers,
    /** The answer's JSON; null when it is empty. */
    async call(path: string, init: SessionInit = {}): Promise<unknown> {
      if (astray(path)) throw new Error("云端没说清是哪一个，没有去动它");
      const { gateway } = keeper.read();
      return seenThrough(clock, path, init, async () => {
        if (keeper.read().gateway !== gateway) throw new Error("换了云电脑，没有再去问");
        return ask(path, init);
      });
    },
  };
}

export type Cloud = ReturnType<typeof createCloud>;

const textOf = (answer: Response): Promise<string> =>
  answer.text().catch(() => {
    throw new Error("连接断了，云端的回答没有收完");
  });

export function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
