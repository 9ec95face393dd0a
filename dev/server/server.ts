import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import { systemClock } from "../../src/main/clock.ts";
import { createWorld } from "../../src/renderer/demo/world/world.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { type Door, letIn } from "./admission.ts";
import {
  combinedCode,
  createCloud,
  issueSetup,
  portTicketHeader,
  socketAddress,
  ticketHeader,
} from "./cloud.ts";
import { createGateway, type Method, maxPayload, subscriptionMethods } from "./gateway.ts";
import { type KeyRing, openKeys, secret } from "./keys.ts";
import { pairingMethods } from "./pairing.ts";
import { createSignIn } from "./signin.ts";
import { createTroubles, type Switch, type Switches } from "./switchboard.ts";
import { type InboundFiles, uploadMethods } from "./uploads.ts";

export interface ServerOptions {
  /** 0 takes any free one. */
  port?: number;
  keys?: KeyRing;
  /** Which chats stand at the start. */
  scene?: string;
  /** The time in which Bots live. */
  clock?: Clock;
  /** Names a second address in the session, for fail-over. */
  fallback?: boolean;
  /** Lets in whoever brings one of these, as a gateway on the person's own computer does. */
  token?: string;
  password?: string;
}

export interface GatewayServer {
  url: string;
  port: number;
  switches: Switches;
  /** Where other processes reach the switches. */
  switchboard: string;
  stop(): Promise<void>;
}

/** The gateway and the cloud service on this computer's loopback address. */
export async function startServer(options: ServerOptions = {}): Promise<GatewayServer> {
  const { keys: ring = openKeys(null), clock = systemClock } = options;
  const { keys } = ring;
  const door: Door = { keys, knocks: [], shared: { token: options.token, password: options.password } };
  const troubles = createTroubles();
  const rest = { asleep: false };
  const inbound: InboundFiles = new Map();
  const switchToken = secret();
  const servers: Server[] = [];
  let ports: number[] = [];
  const addresses = () => ports.map((port) => `http://127.0.0.1:${port}`);
  const gatewayAddress = () => socketAddress(addresses()[0] ?? "");

  const world = createWorld({
    clock,
    random: Math.random,
    emit: (event) => gateway.publish(event),
    scene: options.scene,
  });

  /** What only a wire has; the world answers everything else. */
  const methods = new Map<string, Method>(
    Object.entries({
      ...subscriptionMethods,
      ...uploadMethods(inbound),
      ...pairingMethods({ door, changed: ring.save, gatewayAddress }),
    }),
  );

  const gateway = createGateway({
    door,
    troubles,
    changed: ring.save,
    call(method, params, client) {
      const own = methods.get(method);
      return own ? own(params, client) : world.request(method, params);
    },
  });

  const cloud = createCloud({
    door,
    addresses,
    rest,
    changed: ring.save,
    async world(path, init) {
      const answer = await world.cloud(path, init);
      if (path.startsWith("/session/restart")) gateway.cut();
      return answer;
    },
  });

  const signIn = createSignIn(() => {
    const code = combinedCode(keys, gatewayAddress());
    ring.save();
    return code;
  });

  const switches: Switches = {
    cut: ({ after } = {}) => gateway.cut(after),
    trouble: troubles.add,
    calm() {
      troubles.clear();
      gateway.silence(false);
    },
    silence: () => gateway.silence(true),
    restart({ downFor = 0 } = {}) {
      onceAnswered(async () => {
        await close();
        await new Promise((done) => setTimeout(done, downFor));
        await open();
      });
    },
    expire({ tokens, sessions }) {
      if (tokens)
        for (const device of keys.devices)
          for (const role of ["operator", "node"] as const)
            if (device.tokens[role] !== undefined) device.tokens[role] = secret();
      if (sessions) for (const session of keys.sessions) session.expiresAt = 0;
      ring.save();
    },
    sleep() {
      rest.asleep = true;
      gateway.publish({ event: "halvex.sleep" });
    },
    unreachable({ endpoint, on = true }) {
      cutOff.delete(endpoint);
      if (on) {
        cutOff.add(endpoint);
        onceAnswered(() => servers[endpoint]?.closeAllConnections());
      }
    },
    code({ kind = "combined", access, lastsFor } = {}) {
      const code =
        kind === "combined"
          ? combinedCode(keys, gatewayAddress(), access, lastsFor)
          : issueSetup(keys, gatewayAddress(), { access, admits: kind === "plain", lastsFor }).setupCode;
      ring.save();
      return code;
    },
    approve() {
      for (const knock of door.knocks.splice(0)) letIn(keys, knock);
      ring.save();
    },
    forget() {
      keys.devices = [];
      for (const session of keys.sessions) session.removed = true;
      ring.save();
      gateway.cut();
    },
    emit: gateway.publish,
  };
  const cutOff = new Set<number>();

  const webSockets = new WebSocketServer({ noServer: true, maxPayload, autoPong: false });

  async function listen(port: number, endpoint: number): Promise<number> {
    const server = createServer((request, response) => {
      void serve(request, response).catch((error: unknown) => reply(response, 500, String(error)));
    });
    server.on("connection", (socket) => {
      if (cutOff.has(endpoint)) socket.destroy();
    });
    server.on("upgrade", (request, socket, head) => {
      socket.on("error", () => socket.destroy());
      if (!fromHere(request) || !mayEnter(request)) {
        socket.end("HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n");
        return;
      }
      webSockets.handleUpgrade(request, socket, head, gateway.accept);
    });
    await new Promise<void>((done, fail) => {
      server.once("error", fail);
      server.listen(port, "127.0.0.1", done);
    });
    servers[endpoint] = server;
    return (server.address() as AddressInfo).port;
  }

  async function open() {
    const [first = options.port ?? 0, second = 0] = ports;
    ports = [await listen(first, 0), ...(options.fallback ? [await listen(second, 1)] : [])];
  }

  async function close() {
    gateway.cut();
    await Promise.all(
      servers.splice(0).map(
        (server) =>
          new Promise<void>((done) => {
            server.close(() => done());
            server.closeAllConnections();
          }),
      ),
    );
  }

  /** Tickets may be missing where no session was opened; wrong ones never pass. */
  function mayEnter(request: IncomingMessage): boolean {
    const query = new URL(request.url ?? "/", "http://here").searchParams;
    const ticket = request.headers[ticketHeader] ?? query.get("halvex_gt");
    const portTicket = request.headers[portTicketHeader] ?? query.get("halvex_pt");
    if (!ticket && !portTicket) return true;
    return keys.sessions.some(
      (one) => one.ticket === ticket && one.portTicket === portTicket && one.expiresAt > Date.now(),
    );
  }

  /** A page elsewhere can neither forge the channel's header nor the bearer. */
  function mayDownload(request: IncomingMessage): boolean {
    const { authorization } = request.headers;
    if (authorization !== undefined)
      return options.token !== undefined && authorization === `Bearer ${options.token}`;
    return request.headers["x-halvex-channel"] !== undefined && mayEnter(request);
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? "/", "http://here");
    const path = address.pathname;
    const method = request.method ?? "GET";
    if (!fromHere(request)) return reply(response, 403, "");
    const body = await readBody(request);

    if (path.startsWith("/switchboard/")) {
      const [, , token, name = ""] = path.split("/");
      if (token !== switchToken || !Object.hasOwn(switches, name) || method !== "POST")
        return reply(response, 404, "");
      const turn = switches[name as Switch] as (argument: unknown) => unknown;
      const value = turn(JSON.parse(body || "{}"));
      return reply(response, 200, { value });
    }

    const trouble = troubles.meet(path);
    if (trouble?.delay) await new Promise((done) => setTimeout(done, trouble.delay));
    if (trouble?.refuse !== undefined) return reply(response, trouble.status ?? 500, trouble.refuse);

    if (path === "/connect" && method === "POST") {
      const home = signIn.agree(new URLSearchParams(body));
      if (!home) return reply(response, 400, "");
      response.writeHead(303, { location: home });
      response.end();
      return;
    }
    if (/^\/connect(\/(google|apple)\/start)?$/.test(path) && method === "GET")
      return reply(response, 200, signIn.ask(address.searchParams), "text/html; charset=utf-8");

    const file = method === "GET" ? fileAt(path) : null;
    if (file) {
      if (!mayDownload(request)) return reply(response, 403, "");
      response.writeHead(200, { "content-type": file.type, "content-length": file.bytes.length });
      response.end(file.bytes);
      return;
    }

    const ticket = request.headers[ticketHeader];
    const init = { method, body: body ? JSON.parse(body) : undefined };
    const answer = await cloud(path + address.search, init, typeof ticket === "string" ? ticket : undefined);
    if (trouble?.lose) response.destroy();
    else reply(response, answer.status, answer.body ?? "");
  }

  const inboundPath = "/halvex/media/inbound/";

  const fileAt = (path: string) => {
    const name = path.startsWith(inboundPath) ? decodeURIComponent(path.slice(inboundPath.length)) : "";
    return inbound.get(name) ?? world.file(path);
  };

  await open();
  return {
    url: addresses()[0] ?? "",
    port: ports[0] ?? 0,
    switches,
    switchboard: `${addresses()[0]}/switchboard/${switchToken}`,
    async stop() {
      await close();
      world.close();
    },
  };
}

/** The switch may have been thrown over one of the connections that it closes. */
const onceAnswered = (act: () => unknown) => setImmediate(act);

/** A name that leads here from elsewhere is no way in. */
const fromHere = (request: IncomingMessage) =>
  /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(request.headers.host ?? "");

function reply(response: ServerResponse, status: number, body: unknown, type?: string): void {
  const text = typeof body === "string" ? body : JSON.stringify(body);
  response.writeHead(status, {
    "content-type": type ?? (typeof body === "string" ? "text/plain; charset=utf-8" : "application/json"),
  });
  response.end(text);
}

async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString("utf8");
}
