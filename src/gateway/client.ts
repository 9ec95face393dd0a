import type { Clock } from "../shared/clock.ts";
import type { ConnectOptions } from "./connect.ts";
import type { EventFrame, GatewayError } from "./protocol.ts";
import type { OpenSocket } from "./socket.ts";

/** What the gateway says when it lets a client in. */
export interface Hello {
  auth?: { deviceToken?: string; role?: string; scopes?: string[] };
  policy?: { maxPayload?: number };
}

export interface GatewayCallbacks {
  /** The gateway let the client in; again after each reconnect. */
  onHelloOk?(hello: Hello): void;
  /** Every event, in order. */
  onEvent?(frame: EventFrame): void;
  /** One attempt failed; `details` says why when the gateway refused. */
  onConnectError?(error: Error | GatewayError): void;
  /** The socket is gone and the client will try again. Not called after `stop`, nor when it pauses. */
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
}

export interface RequestOptions {
  /** 90 s unless told otherwise. */
  timeoutMs?: number;
}

/** One connection to a gateway, kept up until it is stopped. */
export class GatewayClient {
  constructor(options: GatewayClientOptions, platform: GatewayPlatform) {
    void options;
    void platform;
  }

  start(): void {}

  /** Ends the connection and every open request at once. */
  stop(): void {}

  /** As `stop`, and settles when the socket is closed. Never fails. */
  async stopAndWait(): Promise<void> {}

  /** The gateway's answer, or an error with its message. Always settles. */
  request(method: string, params?: unknown, options?: RequestOptions): Promise<unknown> {
    return Promise.reject(new Error(`${method} ${params} ${options}`));
  }

  /** Declares other abilities from now on. */
  updateNodeManifest(manifest: { caps: string[]; commands: string[] }): void {
    void manifest;
  }
}
