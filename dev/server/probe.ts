import { WebSocket } from "ws";
import { GatewayClient, type GatewayClientOptions } from "../../src/gateway/client.ts";
import type { DeviceAuthToken, DeviceHooks, DeviceIdentity } from "../../src/gateway/connect.ts";
import { PROTOCOL_VERSION } from "../../src/gateway/protocol.ts";
import type { OpenSocket } from "../../src/gateway/socket.ts";
import { newIdentity, signing } from "../../src/main/link/identity.ts";
import { relay } from "../../src/main/net/socket.ts";
import { hurried } from "./hurried.ts";

const openSocket: OpenSocket = (url, headers, events) =>
  relay(new WebSocket(url, { headers, perMessageDeflate: false }), events);

/** A device with its key and the tokens that gateways gave it. */
export function createDevice(): {
  identity: DeviceIdentity;
  tokens: Map<string, DeviceAuthToken>;
  hooks: DeviceHooks;
} {
  const identity = newIdentity();
  const tokens = new Map<string, DeviceAuthToken>();
  return {
    identity,
    tokens,
    hooks: {
      loadOrCreateDeviceIdentity: () => identity,
      ...signing,
      loadDeviceAuthToken: ({ role }) => tokens.get(role) ?? null,
      storeDeviceAuthToken: ({ role, token, scopes }) => void tokens.set(role, { token, scopes }),
      clearDeviceAuthToken: ({ role }) => void tokens.delete(role),
    },
  };
}

export type Device = ReturnType<typeof createDevice>;

/** A desktop's operator connection, as far as nothing else is asked for. */
const operator = (url: string, device: Device, more: Partial<GatewayClientOptions> = {}): GatewayClient =>
  new GatewayClient(
    {
      url: url.replace(/^http/, "ws"),
      clientName: "vezuzido-linux",
      clientDisplayName: "Halvex Bot",
      clientVersion: "0.1.0",
      platform: "linux",
      deviceFamily: "PC",
      mode: "ui",
      role: "operator",
      scopes: ["operator.admin", "operator.read", "operator.write", "operator.approvals"],
      caps: ["tool-events"],
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      deviceIdentity: device.identity,
      hostDeps: device.hooks,
      ...more,
    },
    { openSocket, clock: hurried(10), random: Math.random },
  );

/** How the first attempt ends: null when it is let in, else the refusal's code or the error's text. */
export async function tryOnce(
  url: string,
  device: Device,
  more: Partial<GatewayClientOptions> = {},
): Promise<string | null> {
  let client: GatewayClient | undefined;
  const outcome = await new Promise<string | null>((done) => {
    client = operator(url, device, {
      ...more,
      onHelloOk: () => done(null),
      onConnectError: (error) => {
        const { details } = error as { details?: { code?: string } };
        done(details?.code ?? error.message);
      },
    });
    client.start();
  });
  await client?.stopAndWait();
  return outcome;
}

/** A connected client, with every event that it hears. */
export async function join(url: string, device: Device, more: Partial<GatewayClientOptions> = {}) {
  const events: { event: string; payload?: unknown }[] = [];
  const listeners = new Set<() => void>();
  let client!: GatewayClient;
  await new Promise<void>((done, fail) => {
    client = operator(url, device, {
      onReconnectPaused: ({ reason }) => fail(new Error(reason)),
      ...more,
      onHelloOk: () => {
        more.onHelloOk?.();
        done();
      },
      onEvent: (frame) => {
        events.push({ event: frame.event, payload: frame.payload });
        more.onEvent?.(frame);
        for (const listener of listeners) listener();
      },
    });
    client.start();
  });
  const heard = (fits: (event: { event: string; payload?: unknown }) => boolean) =>
    new Promise<void>((done) => {
      const look = () => {
        if (!events.some(fits)) return;
        listeners.delete(look);
        done();
      };
      listeners.add(look);
      look();
    });
  return { client, events, heard };
}
