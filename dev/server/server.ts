import type { IncomingMessage, ServerResponse } from "node:http";
import { WebSocketServer } from "ws";
import { systemClock } from "../../src/main/clock.ts";
import type { WorldOptions } from "../../src/renderer/demo/world/contract.ts";
import { createWorld } from "../../src/renderer/demo/world/world.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { record } from "../../src/shared/read.ts";
import type { Door } from "./admission.ts";
import { createBrowser } from "./browser.ts";
import { createCloud, portTicketHeader, type Rest, socketAddress, ticketHeader } from "./cloud.ts";
import { createDevices, type Devices } from "./devices.ts";
import { type Answer, createGateway, type Methods, maxPayload, subscriptionMethods } from "./gateway.ts";
import { type KeyRing, openKeys, secret } from "./key-ring.ts";
import { createListening } from "./listening.ts";
import type { MemoryFile } from "./memory.ts";
import { pairingMethods } from "./pairing.ts";
import { createReleases, type Releases } from "./releases.ts";
import { samplePageAt, samplePath } from "./sample-pages.ts";
import { createSignIn } from "./signin.ts";
import { createTroubles, type Switch, type Switches } from "./switchboard.ts";
import { createSwitches } from "./switches.ts";
import { createToolServers } from "./tool-servers.ts";
import { type InboundFiles, uploadMethods } from "./uploads.ts";

export interface ServerOptions {
  /** 0 takes any free one. */
  port?: number;
  keys?: KeyRing;
  /** Which chats stand at the start. */
  scene?: string;
  /** Where the chats are kept between runs. */
  memory?: MemoryFile;
  /** The time in which Bots live. */
  clock?: Clock;
  answer?: WorldOptions["answer"];
  /** Names a second address in the session, for fail-over. */
  fallback?: boolean;
  /** Lets in whoever brings one of these, as a gateway on the person's own computer does. */
  token?: string;
  password?: string;
  /** Hears what a guest was refused: nobody should have offered it to them. */
  refusedGuest?(what: string): void;
}

export interface GatewayServer {
  url: string;
  switches: Switches;
  /** Where other processes reach the switches. */
  switchboard: string;
  releases: Releases;
  /** Plays a Bot on the person's computer. */
  devices: Pick<Devices, "call" | "connected" | "hold">;
  stop(): Promise<void>;
}

const inboundPath = "/halvex/media/inbound/";

/** The gateway and the cloud service on this computer's loopback address. */
export async function startServer(options: ServerOptions = {}): Promise<GatewayServer> {
  const { port = 0, fallback, token, password, scene, answer, memory, clock = systemClock } = options;
  const { refusedGuest = () => {} } = options;
  const { keys, save: changed } = options.keys ?? openKeys(null);
  const door: Door = { keys, knocks: [], shared: { token, password } };
  const troubles = createTroubles();
  const rest: Rest = { asleep: false };
  const releases = createReleases();
  const inbound: InboundFiles = memory?.before?.uploads ?? new Map();
  const switchToken = secret();
  const webSockets = new WebSocketServer({ noServer: true, maxPayload, autoPong: false });

  const listening = createListening({
    ports: fallback ? [port, 0] : [port],
    serve(request, response) {
      serve(request, response).catch((error: unknown) => reply(response, 500, String(error)));
    },
    upgrade(request, socket, head) {
      socket.on("error", () => socket.destroy());
      if (fromHere(request) && mayEnter(request))
        webSockets.handleUpgrade(request, socket, head, (arrived) => {
          if (!browser.show(arrived, request.url ?? "/")) gateway.accept(arrived);
        });
      else socket.end("HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n");
    },
  });
  const gatewayAddress = () => socketAddress(listening.addresses()[0]);

  const browser = createBrowser();
  const devices = createDevices({
    clients: () => gateway.clients(),
    publish: (event) => gateway.publish(event),
  });
  const remember = () => memory?.changed(() => ({ world: world.remember(), uploads: inbound }));
  const world = createWorld({
    clock,
    random: Math.random,
    emit(event) {
      remember();
      gateway.publish(event);
    },
    scene,
    before: memory?.before?.world,
    answer: answer ?? devices.script,
    samplePage: (name) => `${listening.addresses()[0]}${samplePath(name)}`,
  });

  /** What only a wire has; the world answers everything else. */
  const methods: Methods = {
    ...subscriptionMethods,
    ...uploadMethods(inbound),
    ...pairingMethods({ door, changed, gatewayAddress }),
    ...browser.methods,
    ...devices.methods,
  };
  const own = new Map(Object.entries(methods) as [string, Answer][]);

  const gateway = createGateway({
    door,
    troubles,
    sockets: webSockets.clients,
    changed,
    refusedGuest,
    call(method, params, client) {
      remember();
      const answer = own.get(method);
      return answer ? answer(params, client) : world.request(method, params);
    },
  });

  const toolServers = createToolServers(() => listening.addresses()[0] ?? "");
  const cloud = createCloud({
    door,
    addresses: listening.addresses,
    rest,
    changed,
    refusedGuest,
    async world(path, init) {
      const answer =
        toolServers.cloud(`${init.method} ${path}`, init.body) ?? (await world.cloud(path, init));
      remember();
      const restarts = path.startsWith("/session/restart") || record(answer.body).restarting === true;
      if (restarts) setImmediate(() => gateway.cut());
      return answer;
    },
  });

  const switches = createSwitches({ door, gateway, listening, rest, troubles, changed });
  const signIn = createSignIn(() => switches.code());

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
    if (authorization !== undefined) return token !== undefined && authorization === `Bearer ${token}`;
    return request.headers["x-halvex-channel"] !== undefined && mayEnter(request);
  }

  function fileAt(path: string) {
    const name = path.startsWith(inboundPath) ? decodeURIComponent(path.slice(inboundPath.length)) : "";
    return inbound.get(name) ?? world.file(path);
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? "/", "http://here");
    const { pathname: path } = address;
    const { method = "GET" } = request;
    if (!fromHere(request)) return reply(response, 403, "");
    admitPage(request, response);
    if (method === "OPTIONS") return reply(response, 204, "");
    const body = await readBody(request);

    if (path.startsWith("/switchboard/")) {
      const [, , key, name = ""] = path.split("/");
      if (key !== switchToken || !Object.hasOwn(switches, name)) return reply(response, 404, "");
      const turn = switches[name as Switch] as (argument: unknown) => unknown;
      return reply(response, 200, { value: turn(JSON.parse(body || "{}")) });
    }

    const trouble = await troubles.meet(path);
    if (trouble?.refuse !== undefined) return reply(response, trouble.status ?? 500, trouble.refuse);
    if (trouble?.answer !== undefined) return reply(response, 200, trouble.answer);

    if (releases.serve(request, response)) return;
    if (path === "/connect" && method === "POST") {
      const home = signIn.agree(new URLSearchParams(body));
      if (home) response.writeHead(303, { location: home }).end();
      else reply(response, 400, "");
      return;
    }
    if (/^\/connect(\/(google|apple)\/start)?$/.test(path))
      return reply(response, 200, signIn.ask(address.searchParams), "text/html; charset=utf-8");

    const page = toolServers.serve(method, address, body);
    if (page?.location) return void response.writeHead(page.status, { location: page.location }).end();
    if (page) return reply(response, page.status, page.body, page.type);

    const sample = await samplePageAt(path);
    if (sample) return reply(response, 200, sample, "text/html; charset=utf-8");

    const file = method === "GET" ? fileAt(path) : null;
    if (file && !mayDownload(request)) return reply(response, 403, "");
    if (file) return reply(response, 200, file.bytes, file.type);

    const ticket = request.headers[ticketHeader]?.toString();
    const init = { method, body: body ? JSON.parse(body) : undefined };
    const answer = await cloud(path + address.search, init, ticket);
    if (trouble?.lose) response.destroy();
    else reply(response, answer.status, answer.body ?? "");
  }

  await listening.open();
  const [url = ""] = listening.addresses();
  return {
    url,
    switches,
    switchboard: `${url}/switchboard/${switchToken}`,
    releases,
    devices,
    async stop() {
      gateway.cut();
      await Promise.all([listening.close(), browser.stop()]);
      memory?.close();
      world.close();
    },
  };
}

/** A name that leads here from elsewhere is no way in. */
const fromHere = (request: IncomingMessage) =>
  /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(request.headers.host ?? "");

/** The phone's page has no shell that asks for it; here it comes from another port of this computer. */
function admitPage({ headers }: IncomingMessage, response: ServerResponse): void {
  if (!/^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/.test(headers.origin ?? "")) return;
  response.setHeader("access-control-allow-origin", headers.origin!);
  response.setHeader("access-control-allow-headers", "*");
  response.setHeader("access-control-allow-methods", "*");
  response.setHeader("vary", "origin");
}

function reply(response: ServerResponse, status: number, body: unknown, type?: string): void {
  const plain = typeof body === "string" || body instanceof Uint8Array;
  response.writeHead(status, {
    "content-type": type ?? (plain ? "text/plain; charset=utf-8" : "application/json"),
  });
  response.end(plain ? body : JSON.stringify(body));
}

async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString("utf8");
}
