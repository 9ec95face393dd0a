import type { LookupAddress } from "node:dns";
import { request } from "node:http";
import { connect, isIP, isIPv6, type LookupFunction, type Socket } from "node:net";
import tls, { type SecureContext } from "node:tls";
import { isLoopback } from "../../shared/setup.ts";

export interface Target {
  secure: boolean;
  /** A name or an address, without brackets. */
  host: string;
  port: number;
  /** Where the name leads, if that was looked up before. */
  addresses?: LookupAddress[];
}

/** Opens a connection to where a request or a WebSocket goes, by the way that the system wants. */
export type Dial = (target: Target) => Promise<Socket>;

export function targetOf({ protocol, hostname, port }: Pick<URL, "protocol" | "hostname" | "port">): Target {
  const secure = protocol === "https:" || protocol === "wss:";
  return { secure, host: hostname.replace(/^\[|\]$/g, ""), port: Number(port) || (secure ? 443 : 80) };
}

const patience = 15_000;

/** The proxy that a system's answer, such as "PROXY host:port; DIRECT", names first. */
export function firstProxy(answer: string): string | null {
  const [, word, host] = /^\s*(PROXY|HTTPS)\s+([^\s;]+:\d+)\s*(?:;|$)/i.exec(answer) ?? [];
  return word ? `${word.toUpperCase() === "HTTPS" ? "https" : "http"}://${host}` : null;
}

/** The system's proxy for an http or https address; null where there is none, or it can't be asked. */
export async function systemProxy(
  proxyFor: (url: string) => Promise<string>,
  url: string,
): Promise<string | null> {
  return firstProxy(await proxyFor(url).catch(() => "DIRECT"));
}

const opened = (socket: Socket, event: "connect" | "secureConnect"): Promise<Socket> =>
  new Promise((done, fail) => {
    socket.setTimeout(patience, () => socket.destroy(new Error("ETIMEDOUT")));
    socket.on("error", fail);
    socket.once(event, () => {
      socket.setTimeout(0);
      done(socket);
    });
  });

const bracketed = (host: string) => (isIPv6(host) ? `[${host}]` : host);

/** Not yet there in every Node.js that runs this. */
type Certificates = { getCACertificates?(whose: "system"): string[] };

let trusted: SecureContext | undefined;
/** What the person's system trusts beside the usual list, such as a company's or a filter's own certificate. */
function trust(): SecureContext {
  const ofSystem = () => (tls as Certificates).getCACertificates?.("system") ?? [];
  trusted ??= tls.createSecureContext({ ca: [...tls.rootCertificates, ...ofSystem()] });
  return trusted;
}

async function wrap(socket: Socket, { secure, host }: Target): Promise<Socket> {
  if (!secure) return socket;
  const setting = { socket, host, servername: isIP(host) ? "" : host, secureContext: trust() };
  return opened(tls.connect(setting), "secureConnect");
}

/** No second look: a name could lead elsewhere by then. */
const known =
  (addresses: LookupAddress[]): LookupFunction =>
  (_, { all }, done) => {
    const [first] = addresses;
    if (all) done(null, addresses);
    else done(null, first?.address ?? "", first?.family);
  };

async function direct(target: Target): Promise<Socket> {
  const { host, port, addresses = [] } = target;
  const socket = connect({ host, port, ...(addresses.length > 0 && { lookup: known(addresses) }) });
  return wrap(await opened(socket, "connect"), target);
}

async function through(proxy: URL, target: Target): Promise<Socket> {
  const road = await direct(targetOf(proxy));
  const path = `${bracketed(target.host)}:${target.port}`;
  await new Promise<void>((done, fail) => {
    const asked = request({ method: "CONNECT", path, headers: { host: path }, createConnection: () => road });
    asked.setTimeout(patience, () => asked.destroy(new Error("ETIMEDOUT")));
    asked.once("error", fail);
    asked.once("connect", ({ statusCode }) => {
      road.setTimeout(0);
      if (statusCode === 200) done();
      else {
        road.destroy();
        fail(new Error(`the proxy answered ${statusCode}`));
      }
    });
    asked.end();
  });
  return wrap(road, target);
}

/** Follows the system's proxies as they are at each connection; what stays on this computer goes there directly. */
export function dialer(proxyFor: (url: string) => Promise<string>): Dial {
  return async (target) => {
    const name = bracketed(target.host);
    if (isLoopback(name)) return direct(target);
    const address = `${target.secure ? "https" : "http"}://${name}:${target.port}`;
    const proxy = await systemProxy(proxyFor, address);
    return proxy ? through(new URL(proxy), target) : direct(target);
  };
}
