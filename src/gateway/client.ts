import type { Clock } from "../shared/clock.ts";
import { unheard } from "../shared/unheard.ts";
import type { ConnectOptions, DeviceAuthToken } from "./connect.ts";
import { type Hello, type Introduction, introduce, readChallenge, readHello } from "./handshake.ts";
import {
  type EventFrame,
  type Frame,
  GatewayError,
  readConnectErrorDetailCode,
  readFrame,
  refusal,
  TooLarge,
} from "./protocol.ts";
import type { GatewaySocket, OpenSocket } from "./socket.ts";

interface GatewayCallbacks {
  /** The gateway let the client in; again after each reconnect. */
  onHelloOk?(): void;
  /** Every event, in order. */
  onEvent?(frame: EventFrame): void;
  /** One attempt failed; a `GatewayError` carries the refusal's `details`. `onClose` or a pause follows. */
  onConnectError?(error: Error | GatewayError): void;
  /** The connection is gone and the client will try again. Not called after `stop`, nor when it pauses. */
  onClose?(code: number, reason: string): void;
  /** The client has stopped trying. */
  onReconnectPaused?(info: { detailCode: string | null; reason: string }): void;
}

export interface GatewayPlatform {
  openSocket: OpenSocket;
  clock: Clock;
  /** From 0 up to, but not including, 1. */
  random(): number;
}

export interface GatewayClientOptions extends ConnectOptions, GatewayCallbacks {
  /** The refusals after which trying again is pointless; others are tried again every few seconds. */
  pauseOn?: readonly string[];
  /** The attempts that have failed just before: the first one here waits as the next one would have. */
  failures?: number;
}

export interface RequestOptions {
  /** 90 s unless told otherwise. */
  timeoutMs?: number;
}

const limits = {
  challenge: 30_000,
  greeting: 15_000,
  request: 90_000,
  /** Without any frame for so long, the other end is asked for a sign of life … */
  quiet: 4_000,
  /** … and given up when none comes in this time: nobody waits ten seconds for a dead line. */
  alive: 5_000,
  /** A timer that is so late comes from a computer that slept or was busy, and says nothing of the line. */
  late: 2_000,
  stop: 1_000,
};

const retry = { first: 1_000, factor: 2, most: 30_000, refused: 4_000 };

const hopeless: readonly string[] = Object.values(refusal).filter(
  (code) => code !== refusal.deviceTokenRejected,
);

const payloadBeforeGreeting = 65_536;

interface Pending {
  resolve(result: unknown): void;
  reject(error: Error): void;
  forget(): void;
}

/** One socket, from its opening to its end. */
interface Connection {
  socket: GatewaySocket | null;
  greeted: boolean;
  maxPayload: number;
  /** The number of the last event. */
  seq: number | null;
  heardAt: number;
  error: Error | null;
  /** Cancels the one timer that watches over the connection. */
  unwatch(): void;
  requests: Map<string, Pending>;
  closed: Promise<void>;
}

/** One connection to a gateway, kept up until it is stopped. */
export class GatewayClient {
  /** By how much this device's clock is ahead of the gateway's, in ms. */
  ahead = 0;
  readonly #options: GatewayClientOptions;
  readonly #platform: GatewayPlatform;
  #running = false;
  #connection: Connection | null = null;
  #closed: Promise<void> = Promise.resolve();
  #cancelRetry = () => {};
  #failures: number;
  #lastId = 0;

  constructor(options: GatewayClientOptions, platform: GatewayPlatform) {
    this.#options = options;
    this.#platform = platform;
    this.#failures = options.failures ?? 0;
  }

  start(): void {
    if (this.#running) return;
    this.#running = true;
    if (this.#failures === 0) this.#open();
    else this.#openLater();
  }

  /** The network is back: what waits for its next attempt makes it now. */
  hurry(): void {
    if (!this.#running || this.#connection) return;
    this.#cancelRetry();
    this.#open();
  }

  /** Ends the connection and every open request at once. */
  stop(): void {
    this.#running = false;
    this.#cancelRetry();
    const connection = this.#connection;
    if (connection) this.#release(connection, 1000, "stopped", `连接已经关掉，${unheard}`);
  }

  /** As `stop`, and settles when the socket is closed. Never fails. */
  async stopAndWait(): Promise<void> {
    this.stop();
    await new Promise<void>((done) => {
      const cancel = this.#platform.clock.after(limits.stop, done);
      void this.#closed.then(() => {
        cancel();
        done();
      });
    });
  }

  /** The gateway's answer, or an error with its message. Always settles. */
  request(method: string, params: unknown = {}, { timeoutMs }: RequestOptions = {}): Promise<unknown> {
    const connection = this.#connection;
    if (!connection?.greeted) return Promise.reject(new GatewayError("还没连上网关"));
    return new Promise((resolve, reject) => {
      this.#send(connection, method, params, timeoutMs ?? limits.request, { resolve, reject });
    });
  }

  #openLater(delay?: number): void {
    const { clock, random } = this.#platform;
    const pause = Math.min(retry.first * retry.factor ** this.#failures, retry.most);
    this.#failures += 1;
    this.#cancelRetry = clock.after(delay ?? pause * (0.75 + random() / 4), () => this.#open());
  }

  #open(): void {
    const { clock, openSocket } = this.#platform;
    let closed = () => {};
    const connection: Connection = {
      socket: null,
      greeted: false,
      maxPayload: payloadBeforeGreeting,
      seq: null,
      heardAt: clock.now(),
      error: null,
      unwatch: clock.after(limits.challenge, () => this.#lose(connection, 1008, "connect challenge timeout")),
      requests: new Map(),
      closed: new Promise((done) => {
        closed = done;
      }),
    };
    this.#connection = connection;
    this.#closed = connection.closed;
    const current = () => this.#connection === connection;
    try {
      connection.socket = openSocket(this.#options.url, this.#options.edgeAuthHeaders, {
        alive: () => {
          connection.heardAt = clock.now();
        },
        message: (text) => {
          if (current()) this.#hear(connection, text);
        },
        error: (error) => {
          connection.error = error;
        },
        close: (code, reason) => {
          closed();
          this.#lose(connection, code, reason);
        },
      });
    } catch (error) {
      closed();
      connection.error = error as Error;
      this.#lose(connection, 1006, "");
    }
  }

  #hear(connection: Connection, text: string): void {
    connection.heardAt = this.#platform.clock.now();
    const frame = readFrame(text);
    if (!frame) return;
    if ("event" in frame) {
      if (connection.greeted) this.#hearEvent(connection, frame);
      else if (frame.event === "connect.challenge") void this.#answerChallenge(connection, frame.payload);
      return;
    }
    const pending = connection.requests.get(frame.id);
    if (!pending || "method" in frame) return;
    pending.forget();
    // By its details the gateway's own word is told from a failure on the way.
    if ("error" in frame) pending.reject(new GatewayError(frame.error.message, frame.error.details ?? {}));
    else pending.resolve(frame.result);
  }

  #hearEvent(connection: Connection, frame: EventFrame): void {
    const { seq } = frame;
    const gap = seq !== undefined && connection.seq !== null && seq !== connection.seq + 1;
    if (seq !== undefined) connection.seq = seq;
    if (!gap || endsRun(frame)) this.#options.onEvent?.(frame);
    if (gap) this.#lose(connection, 4000, "event sequence gap");
  }

  async #answerChallenge(connection: Connection, payload: unknown): Promise<void> {
    const challenge = readChallenge(payload);
    if (!challenge) return this.#lose(connection, 1008, "connect challenge missing nonce");
    const { timestamp } = challenge;
    this.ahead = timestamp === undefined ? 0 : this.#platform.clock.now() - timestamp;
    connection.unwatch();
    connection.unwatch = this.#platform.clock.after(limits.greeting, () =>
      this.#lose(connection, 4000, "connect timeout"),
    );
    try {
      const introduction = await introduce(this.#options, challenge, this.#platform.clock);
      if (this.#connection !== connection) return;
      this.#send(connection, "connect", introduction.params, limits.greeting, {
        resolve: (result) => this.#greeted(connection, introduction, readHello(result)),
        reject: (error) => {
          if (this.#connection === connection) void this.#refused(connection, introduction, error);
        },
      });
    } catch (error) {
      connection.error = error as Error;
      this.#lose(connection, 4000, "connect failed");
    }
  }

  #greeted(connection: Connection, introduction: Introduction, hello: Hello): void {
    connection.greeted = true;
    connection.maxPayload = hello.maxPayload ?? Number.POSITIVE_INFINITY;
    this.#failures = 0;
    this.#watch(connection);
    if (hello.auth) void this.#keepToken(introduction, hello.auth);
    this.#options.onHelloOk?.();
  }

  /** A token that can't be kept is no reason to hang up: the gateway knows the device by its key. */
  async #keepToken({ device, stored }: Introduction, issued: DeviceAuthToken): Promise<void> {
    const { hostDeps, role } = this.#options;
    const expectedToken = stored?.token ?? null;
    try {
      await hostDeps.storeDeviceAuthToken({ deviceId: device.deviceId, role, ...issued, expectedToken });
    } catch {}
  }

  async #refused(connection: Connection, introduction: Introduction, error: Error): Promise<void> {
    const { hostDeps, role, pauseOn = hopeless } = this.#options;
    const detailCode = readConnectErrorDetailCode((error as GatewayError).details);
    connection.error = error;
    if (detailCode !== null && pauseOn.includes(detailCode)) {
      const pairing = detailCode === refusal.pairingRequired;
      this.#release(connection, 4008, pairing ? "pairing" : closeReason(error.message));
      this.#options.onConnectError?.(error);
      if (!this.#running) return;
      this.#running = false;
      this.#options.onReconnectPaused?.({ detailCode, reason: error.message });
      return;
    }
    if (detailCode === refusal.deviceTokenRejected && introduction.offersStored) {
      const { deviceId } = introduction.device;
      try {
        await hostDeps.clearDeviceAuthToken({ deviceId, role, expectedToken: introduction.stored?.token });
      } catch {}
    }
    this.#lose(connection, 4008, closeReason(error.message), retry.refused);
  }

  /** Asks a silent gateway for a sign of life, for a dead line says nothing. */
  #watch(connection: Connection): void {
    const { clock } = this.#platform;
    connection.unwatch();
    const quietFor = clock.now() - connection.heardAt;
    const ping = connection.socket?.ping?.bind(connection.socket);
    if (!ping) return;
    if (quietFor < limits.quiet) {
      connection.unwatch = clock.after(limits.quiet - quietFor, () => this.#watch(connection));
      return;
    }
    const askedAt = clock.now();
    connection.unwatch = clock.after(limits.alive, () => {
      const late = clock.now() - askedAt > limits.alive + limits.late;
      if (connection.heardAt < askedAt && !late) this.#lose(connection, 4000, "silent");
      else this.#watch(connection);
    });
    ping();
  }

  #send(
    connection: Connection,
    method: string,
    params: unknown,
    timeoutMs: number,
    { resolve, reject }: Pick<Pending, "resolve" | "reject">,
  ): void {
    this.#lastId += 1;
    const id = String(this.#lastId);
    const text = JSON.stringify({ id, method, params } satisfies Frame);
    if (exceeds(text, connection.maxPayload)) {
      reject(new TooLarge("内容太大，网关收不下"));
      return;
    }
    let cancel = () => {};
    const wait = () => {
      cancel = this.#platform.clock.after(timeoutMs, () => {
        // Nobody answers what has not arrived.
        if (connection.socket?.busy?.()) return wait();
        connection.requests.delete(id);
        reject(new GatewayError(`等了 ${Math.round(timeoutMs / 1000)} 秒，网关没有回答`));
      });
    };
    wait();
    const forget = () => {
      cancel();
      connection.requests.delete(id);
    };
    connection.requests.set(id, { resolve, reject, forget });
    connection.socket?.send(text);
  }

  /** Lets go of the connection; whatever its socket still says is not heard. */
  #release(connection: Connection, code: number, reason: string, failure = `连接断了，${unheard}`): void {
    this.#connection = null;
    connection.unwatch();
    connection.socket?.close(code, reason);
    for (const pending of [...connection.requests.values()]) {
      pending.forget();
      pending.reject(new GatewayError(failure));
    }
  }

  #lose(connection: Connection, code: number, reason: string, delay?: number): void {
    if (this.#connection !== connection) return;
    this.#release(connection, code, reason);
    this.#openLater(delay);
    if (!connection.greeted)
      this.#options.onConnectError?.(connection.error ?? new GatewayError("网关没有回应"));
    if (this.#running) this.#options.onClose?.(code, reason);
  }
}

function endsRun({ event, payload }: EventFrame): boolean {
  const state = (payload as { state?: unknown } | null | undefined)?.state;
  return event === "chat" && (state === "final" || state === "aborted" || state === "error");
}

const encoder = new TextEncoder();

const exceeds = (text: string, bytes: number) =>
  text.length * 3 > bytes && (text.length > bytes || encoder.encode(text).length > bytes);

/** A socket takes at most 123 bytes of reason. */
const closeReason = (message: string) => [...message].slice(0, 30).join("");
