import { readDescriptor, type SessionDescriptor } from "../../gateway/descriptor.ts";
import type { Clock } from "../../shared/clock.ts";
import { addressOf, guarded, httpOrigin, onOrigin, toSocket } from "../../shared/origins.ts";
import { isTooDeep } from "../../shared/read.ts";
import type { SessionInit } from "../../shared/records.ts";
import { accountless, cloudRefusal, refusalIn } from "../../shared/scrub.ts";
import { canonical } from "../../shared/setup.ts";
import { unreachable } from "../../shared/unheard.ts";
import { neverArrived, unreached } from "../net/error-texts.ts";
import type { Answer, Ask, Http } from "../net/http.ts";
import type { KeyStore } from "./connection-keys.ts";

/** A refusal of the cloud service, or no answer at all: then the status is 0. */
export class SessionError extends Error {
  override name = "SessionError";
  readonly status: number;

  constructor(message: string, status = 0) {
    super(message);
    this.status = status;
  }
}

/** Which connection the headers are for. */
type Channel = "chat" | "node";

interface SessionTools {
  keys: KeyStore;
  http: Http;
  clock: Clock;
}

export const channelHeader = "x-halvex-channel";

const limit = 90_000;
/** How many bytes an answer may have. */
const longest = 2 ** 26;
const expiring = 5 * 60_000;

interface Delivery extends SessionInit {
  tickets?: Record<string, string>;
  limit: number;
  /** It does no harm to ask twice. */
  repeatable?: boolean;
}

/** The cloud session of one gateway. Its descriptor lives among the keys for as long as the session is the link's. */
export class Session {
  readonly gateway: string;
  readonly origin: string;
  readonly #tools: SessionTools;
  /** Attempts to connect since the last success. */
  readonly #attempts: Record<Channel, number> = { chat: 0, node: 0 };
  #renewal: Promise<boolean> | null = null;
  #ended = false;

  constructor(gateway: string, tools: SessionTools) {
    this.gateway = gateway;
    this.origin = httpOrigin(gateway);
    this.#tools = tools;
  }

  get keys(): KeyStore {
    return this.#tools.keys;
  }

  get descriptor(): SessionDescriptor | undefined {
    return this.#ended ? undefined : this.#tools.keys.read().descriptor;
  }

  /** Another session took its place: what it still hears changes nothing any more. */
  end(): void {
    this.#ended = true;
  }

  async redeem(grant: string): Promise<void> {
    this.#adopt(await this.#exchange({ grant }));
  }

  /** The gateway's WebSocket addresses, the best one first. */
  endpoints(): string[] {
    const { baseUrl, fallbackUrl } = this.descriptor ?? {};
    const named = [toSocket(baseUrl), toSocket(fallbackUrl)].filter((url) => url !== null);
    return named.length ? [...new Set(named)] : [canonical(this.gateway)];
  }

  /** The headers of a connection, with fresh credentials where the old ones run out or don't help. */
  async headers(channel: Channel, counting = true): Promise<Record<string, string>> {
    if (this.descriptor && this.#due(this.descriptor, counting ? this.#attempts[channel] : 0)) {
      this.#attempts[channel] = 0;
      await this.renew();
    }
    if (counting) this.#attempts[channel] += 1;
    return { ...this.descriptor?.headers, [channelHeader]: channel };
  }

  /** A counted connection was let in. */
  connected(channel: Channel): void {
    this.#attempts[channel] = 0;
  }

  /** Asks the cloud service; the answer is its JSON, null when it is empty. */
  async send(path: string, init: SessionInit = {}, patience = limit): Promise<unknown> {
    const ask = (descriptor = this.descriptor) => {
      if (!descriptor)
        throw new SessionError(this.keys.read().signedOut ? "这台设备需要重新连接一次" : accountless);
      return this.#deliver(path, { ...init, tickets: descriptor.headers, limit: patience });
    };
    const used = this.descriptor;
    let answer = await ask(used);
    // Somebody else may have renewed it meanwhile; once more would make that one's credentials worthless.
    if (answer.status === 401 && (this.descriptor !== used || (await this.renew()))) answer = await ask();
    return readAnswer(answer);
  }

  /** Exchanges the session for a fresh one; callers at the same time share one exchange. */
  renew(): Promise<boolean> {
    this.#renewal ??= this.#renew().finally(() => {
      this.#renewal = null;
    });
    return this.#renewal;
  }

  #due(descriptor: SessionDescriptor, attempts: number): boolean {
    const { expiresAt, receivedAt, credentialsRefreshAfterSeconds: seconds, tuning } = descriptor;
    const now = this.#tools.clock.now();
    const allowed = Number(tuning?.["reconnect.failuresBeforeRefresh"] ?? 3);
    return (
      (expiresAt !== undefined && expiresAt - now < expiring) ||
      (!!seconds && now >= receivedAt + seconds * 1000) ||
      (attempts > 0 && attempts >= allowed)
    );
  }

  async #renew(): Promise<boolean> {
    const refresh = this.descriptor?.refresh;
    if (!refresh) return false;
    try {
      this.#adopt(await this.#exchange({ refresh }));
      return !this.#ended;
    } catch (error) {
      if (error instanceof SessionError && error.status === 401 && this.descriptor?.refresh === refresh)
        this.#tools.keys.write(({ descriptor: _, ...stored }) => ({ ...stored, signedOut: true }));
      return false;
    }
  }

  #adopt(descriptor: SessionDescriptor): void {
    if (!this.#ended) this.#tools.keys.write((stored) => ({ ...stored, descriptor }));
  }

  async #exchange(body: { grant: string } | { refresh: string }): Promise<SessionDescriptor> {
    const answer = await this.#deliver("/session", { method: "POST", body, limit, repeatable: true });
    const { status, ok } = answer;
    const text = refusalIn(answer.text);
    if (status === 401) throw new SessionError(text || "连接码已经用过或过期了", status);
    const descriptor = ok ? readDescriptor(readJson(answer), this.#tools.clock.now()) : null;
    if (!descriptor) throw new SessionError((!ok && text) || `云端返回 ${status}`, status);
    return descriptor;
  }

  /** Where requests to the cloud service go, one after another. */
  #controls(): string[] {
    const control = addressOf(this.descriptor?.controlUrl);
    const own = new URL(this.origin);
    const trusted = control && (control.protocol === "https:" || control.host === own.host);
    return [...new Set([...(trusted ? [control.origin] : []), this.origin])];
  }

  /**
   * The first answer of any status counts. Only without one the next origin is asked, and what changes something only
   * where the first can't have heard it.
   */
  async #deliver(path: string, delivery: Delivery): Promise<Answer> {
    const { tickets, method = "GET", body, limit, repeatable = method === "GET" } = delivery;
    let failure: unknown;
    for (const origin of this.#controls()) {
      const url = onOrigin(origin, path);
      if (!url) throw new SessionError("这个地址不在云端，没有去问");
      const headers = {
        ...(guarded(url) && tickets),
        ...(body !== undefined && { "content-type": "application/json" }),
      };
      const ask: Ask = { method, headers, limit, most: longest };
      if (body !== undefined) ask.body = JSON.stringify(body);
      try {
        return await this.#tools.http(url, ask);
      } catch (error) {
        failure = error;
        if (!repeatable && !neverArrived(error)) break;
      }
    }
    throw new SessionError(`${unreachable}：${unreached(failure)}`);
  }
}

function readJson({ text, status }: Answer): unknown {
  if (text === "") return null;
  try {
    const value = JSON.parse(text);
    if (!isTooDeep(value)) return value;
  } catch {
    // no JSON
  }
  throw new SessionError(`云端返回 ${status}`, status);
}

function readAnswer(answer: Answer): unknown {
  const { status, ok } = answer;
  if (ok) return readJson(answer);
  throw new SessionError(cloudRefusal(status, answer.text), status);
}
