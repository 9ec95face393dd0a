import type { WebSocket } from "ws";
import { type Frame, readFrame } from "../../src/gateway/protocol.ts";
import type { GatewayHandlers } from "../../src/shared/methods.ts";
import type { GatewayEvent } from "../../src/shared/records.ts";
import { type Admitted, admit, type Door, Refusal } from "./admission.ts";
import { createDeltas } from "./deltas.ts";
import { secret } from "./key-ring.ts";
import { missingScope } from "./scopes.ts";
import type { Troubles } from "./switchboard.ts";

export const maxPayload = 32 * 1024 * 1024;

/** A connection that was let in. */
export interface Client extends Admitted {
  /** Hears "sessions.changed". */
  listens: boolean;
  /** The session keys whose "session.message" it hears. */
  watches: Set<string>;
  send(event: GatewayEvent): void;
}

/** A group of the gateway's methods that know who asks. */
export type Methods = Partial<GatewayHandlers<[client: Client]>>;

export type Answer = (params: Record<string, unknown>, client: Client) => unknown;

export const subscriptionMethods: Methods = {
  "sessions.subscribe"(_, client) {
    client.listens = true;
    return {};
  },
  "sessions.messages.subscribe"({ key }, client) {
    client.watches.add(String(key));
    return {};
  },
};

interface Setting {
  door: Door;
  troubles: Troubles;
  /** All that is connected, those that watch a browser too. */
  sockets: Iterable<WebSocket>;
  call(method: string, ...args: Parameters<Answer>): unknown;
  /** Somebody was let in, or knocked. */
  changed(): void;
  /** Somebody has asked for what their scopes don't cover. */
  refusedGuest(what: string): void;
}

export interface Gateway {
  accept(socket: WebSocket): void;
  clients(): Client[];
  /** To every operator who wants to hear it. */
  publish(event: GatewayEvent): void;
  cut(after?: number): void;
  silence(on: boolean): void;
}

export function createGateway({ door, troubles, sockets, call, changed, refusedGuest }: Setting): Gateway {
  const clients = new Set<Client>();
  let silent = false;
  let framesLeft = Number.POSITIVE_INFINITY;

  const cut = () => {
    framesLeft = Number.POSITIVE_INFINITY;
    for (const socket of sockets) socket.terminate();
  };

  const count = () => {
    framesLeft -= 1;
    if (framesLeft <= 0) cut();
  };

  const send = (socket: WebSocket, frame: Frame) => {
    if (silent || socket.readyState !== socket.OPEN) return;
    socket.send(JSON.stringify(frame));
    count();
  };

  const fail = (socket: WebSocket, id: string, error: unknown) =>
    send(socket, {
      id,
      error: {
        message: error instanceof Error ? error.message : String(error),
        ...(error instanceof Refusal && { details: { code: error.code } }),
      },
    });

  function greet(socket: WebSocket, admitted: Admitted): Client {
    const deltas = createDeltas();
    let seq = 0;
    const client: Client = {
      ...admitted,
      listens: false,
      watches: new Set(),
      send(event) {
        seq += 1;
        send(socket, { ...deltas(event), seq });
      },
    };
    clients.add(client);
    socket.on("close", () => clients.delete(client));
    return client;
  }

  async function answer(socket: WebSocket, client: Client, id: string, method: string, params: unknown) {
    const trouble = await troubles.meet(method);
    try {
      if (trouble?.refuse !== undefined) throw new Error(trouble.refuse);
      const missing = missingScope(client, method);
      if (missing) {
        refusedGuest(method);
        throw new Error(`missing scope: ${missing}`);
      }
      const result =
        trouble?.answer ?? (await call(method, (params ?? {}) as Record<string, unknown>, client)) ?? {};
      if (trouble?.lose) socket.terminate();
      else send(socket, { id, result });
    } catch (error) {
      fail(socket, id, error);
    }
  }

  return {
    accept(socket) {
      const challenge = { nonce: secret(), timestamp: Date.now() };
      let client: Client | null = null;
      socket.on("error", () => socket.terminate());
      socket.on("ping", (data) => {
        if (!silent) socket.pong(data);
      });
      socket.on("message", (data) => {
        count();
        const frame = readFrame(String(data));
        if (silent || !frame || !("method" in frame)) return;
        const { id, method, params } = frame;
        if (client) {
          void answer(socket, client, id, method, params);
          return;
        }
        try {
          if (method !== "connect") throw new Error("connect first");
          const admitted = admit(door, challenge, (params ?? {}) as Record<string, unknown>);
          client = greet(socket, admitted);
          const { token: deviceToken, role, scopes } = admitted;
          send(socket, { id, result: { auth: { deviceToken, role, scopes }, policy: { maxPayload } } });
        } catch (error) {
          fail(socket, id, error);
        }
        changed();
      });
      send(socket, { event: "connect.challenge", payload: challenge });
    },
    clients: () => [...clients],
    publish(event) {
      const key = (event.payload as { sessionKey?: unknown } | undefined)?.sessionKey;
      for (const client of clients) {
        if (client.role !== "operator") continue;
        if (event.event === "sessions.changed" && !client.listens) continue;
        if (event.event === "session.message" && !client.watches.has(String(key))) continue;
        client.send(event);
      }
    },
    cut(after) {
      if (after) framesLeft = after;
      else cut();
    },
    silence(on) {
      silent = on;
    },
  };
}
