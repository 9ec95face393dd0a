import type { SessionInit } from "../../shared/records.ts";
import type { Dial } from "../net/dial.ts";

/** The gateway on this computer, as far as the link leans on it. */
export interface ReachableGateway {
  /** Its WebSocket address. */
  readonly socket: string;
  /** Its HTTP side, which hands out files. */
  readonly http: string;
  /** The folder in which it keeps its chats and files. */
  readonly state: string;
  /** The token that lets this application in; fails while nothing is installed. */
  token(): Promise<string>;
  /** Its control server says that it is ready. */
  running(): Promise<boolean>;
  /** Asks its control server; the answer is the JSON that it gives. */
  control(path: string, init?: SessionInit): Promise<unknown>;
  /** Starts it, or starts it anew. */
  start(): Promise<void>;
  /** The same ways out, but to its own place only while it is the one that listens there. */
  guard?(dial: Dial): Dial;
}

/** Cloud paths that its control server answers, with their name there. */
const answered: Record<string, string> = {
  "GET /session/bots": "/bots",
  "GET /session/tasks": "/tasks",
  "GET /session/mcp": "/mcp",
  "GET /session/proposals": "/proposals",
  "POST /session/bots/primary": "/primary",
};

/** Answers a request to the cloud service while the gateway runs on this computer; the account's own go `on`. */
export async function askLocally(
  gateway: ReachableGateway,
  path: string,
  { method = "GET", body }: SessionInit,
  on: () => Promise<unknown>,
): Promise<unknown> {
  if (path === "/session/status")
    return (await gateway.running())
      ? { phase: "settled", runState: "running", chat: 1, place: "local" }
      : { phase: "asleep", runState: "asleep", chat: 0, place: "local" };
  if (path === "/session/warm") return { ok: true };
  if (path === "/session/restart" && method === "POST") {
    await gateway.start();
    return { ok: true, runState: "preparing" };
  }
  if (path === "/session/layout")
    return gateway.control("/layout", method === "PUT" ? { method, body: body ?? {} } : {});
  if (method === "POST" && /^\/session\/proposals\/[^/?]+$/.test(path))
    return gateway.control(path.slice("/session".length), { method, body: body ?? {} });
  const name = answered[`${method} ${path}`];
  if (name === undefined) return on();
  return gateway.control(name, method === "GET" ? {} : { method, body: body ?? {} });
}
