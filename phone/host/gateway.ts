import { GatewayClient } from "../../src/gateway/client.ts";
import type { DeviceHooks } from "../../src/gateway/connect.ts";
import {
  type EventFrame,
  GatewayError,
  operatorScopes,
  PROTOCOL_VERSION,
  readConnectErrorDetailCode,
  refusal,
} from "../../src/gateway/protocol.ts";
import type { GatewaySocket, OpenSocket, SocketEvents } from "../../src/gateway/socket.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { version } from "../../src/shared/version.ts";
import type { Edges } from "./edges.ts";

const socketMs = 10_000;
const attemptMs = 45_000;
/** So long a gateway may say nothing before it is asked for a sign of life, … */
const quietMs = 30_000;
/** … and so long that may take, … */
const signMs = 15_000;
/** … beside what was sent before it, at so many letters a millisecond. */
const slowest = 20;
/** A page can't ping. Any answer will do. */
const sign = JSON.stringify({ id: "alive", method: "node.list", params: {} });

/** What the phone says about itself. */
export interface DeviceFacts {
  device: string;
  system: string;
}

export interface GatewayTools {
  edges: Edges;
  clock: Clock;
  hooks: DeviceHooks;
  facts(): Promise<DeviceFacts>;
  WebSocket: typeof WebSocket;
  userAgent: string;
}

interface Attempt {
  /** The address with tickets that hold; they run out, so each connection asks anew. */
  address(): Promise<string>;
  /** Nobody let a socket open. */
  onShut(): void;
  bootstrapToken?: string;
  /** A member of somebody else's cloud computer asks for less. */
  member: boolean;
  onReady(): void;
  onLost(): void;
  /** The gateway does not know this device, or no more. */
  onUnknown(): void;
  onEvent(event: EventFrame): void;
}

/** How an attempt ended: let in, unknown there, or refused. */
export type Outcome = "ok" | "pairing" | Error;

/** A page's socket; one that does not open in time makes the next one try another host. */
function pageSocket(
  { edges, clock, WebSocket }: GatewayTools,
  { address, onShut }: Pick<Attempt, "address" | "onShut">,
): OpenSocket {
  const connect = (url: string, events: SocketEvents): GatewaySocket => {
    const socket = new WebSocket(edges.toNow(url));
    let open = false;
    let heardAt = clock.now();
    let askedAt: number | undefined;
    /** So much was sent since the last word of the gateway, or had not left by then. */
    let unheard = 0;
    const unreached = () => {
      edges.drop();
      void edges.to(url);
      onShut();
    };
    const late = clock.after(socketMs, () => socket.close());
    socket.onopen = () => {
      open = true;
      late();
    };
    socket.onmessage = ({ data }) => {
      heardAt = clock.now();
      askedAt = undefined;
      unheard = socket.bufferedAmount;
      events.message(String(data));
    };
    socket.onerror = () => events.error(new GatewayError("连接断了"));
    socket.onclose = ({ code, reason }) => {
      late();
      if (!open) unreached();
      events.close(code, reason);
    };
    return {
      send(text) {
        unheard += text.length;
        socket.send(text);
      },
      busy: () => socket.bufferedAmount > 0,
      ping() {
        const now = clock.now();
        if (askedAt === undefined && (unheard > 0 || now - heardAt >= quietMs)) {
          askedAt = now;
          socket.send(sign);
        }
        if (askedAt === undefined || now - askedAt < signMs + unheard / slowest) events.alive();
      },
      // Pages may close with these codes alone.
      close: (code, reason) => socket.close(code === 1000 || code >= 3000 ? code : 4000, reason),
    };
  };
  return (_, __, events) => {
    let socket: GatewaySocket | undefined;
    let closed = false;
    address().then(
      (url) => {
        if (!closed) socket = connect(url, events);
      },
      () => events.close(1006, ""),
    );
    return {
      send: (text) => socket?.send(text),
      close(code, reason) {
        closed = true;
        socket?.close(code, reason);
      },
      busy: () => socket?.busy?.() ?? false,
      ping: () => socket?.ping?.(),
    };
  };
}

/** Opens a connection and keeps it up; `outcome` says once how it went. */
export async function openGateway(
  tools: GatewayTools,
  { bootstrapToken, member, onReady, onLost, onUnknown, onEvent, ...way }: Attempt,
): Promise<{ client: GatewayClient; outcome: Promise<Outcome> }> {
  const { clock, hooks, userAgent } = tools;
  const { system } = await tools.facts();
  let decide = (_: Outcome) => {};
  const outcome = new Promise<Outcome>((done) => {
    decide = done;
  });
  const client = new GatewayClient(
    {
      url: "",
      bootstrapToken,
      preferStoredScopes: true,
      clientName: "vezuzido-ios",
      clientDisplayName: "Halvex Bot",
      clientVersion: version,
      platform: system,
      deviceFamily: /iPad/.test(userAgent) ? "iPad" : "iPhone",
      mode: "ui",
      role: "operator",
      scopes: operatorScopes(member),
      caps: ["tool-events"],
      userAgent,
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      hostDeps: hooks,
      pauseOn: [refusal.pairingRequired],
      onHelloOk() {
        decide("ok");
        onReady();
      },
      onConnectError(error) {
        const { details } = error as GatewayError;
        if (readConnectErrorDetailCode(details) === refusal.pairingRequired) decide("pairing");
        else if (details !== undefined) decide(error);
      },
      onClose: onLost,
      onReconnectPaused: onUnknown,
      onEvent,
    },
    { openSocket: pageSocket(tools, way), clock, random: Math.random },
  );
  client.start();
  const late = clock.after(attemptMs, () => decide(new Error("连接超时")));
  void outcome.then(late);
  return { client, outcome };
}
