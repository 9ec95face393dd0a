/*
 * Plays the cloud service in front of the gateway: it opens and renews sessions, pairs devices and
 * hands out codes. A grant is traded for a session, whose ticket then has to come with each
 * request to the other session routes. Pairing joins the two sides, as a session vouches for a
 * device that knocked at the shared `Door` and `letIn` gives it its token. Sessions, grants and
 * setups all live in the key ring, and `changed` is called after requests that alter them. What
 * has no answer here goes on to `world`.
 */
import type { CloudReply } from "../../src/renderer/demo/world/contract.ts";
import type { SessionInit } from "../../src/shared/records.ts";
import { type Door, letIn } from "./admission.ts";
import { type Access, type Keys, type Session, secret } from "./key-ring.ts";
import { isOwners } from "./scopes.ts";

/**
 * Times are in milliseconds: a session lasts 3,600,000 and a code 600,000.
 */
const minute = 60_000;
const sessionLasts = 60 * minute;
const codeLasts = 10 * minute;

export const ticketHeader = "x-halvex-gateway-ticket";
export const portTicketHeader = "x-halvex-port-ticket";

/** The cloud computer rests, and wakes when it is warmed. */
export interface Rest {
  asleep: boolean;
}

interface Setting {
  door: Door;
  /** The addresses under which this gateway is reached, the first one first. */
  addresses(): string[];
  rest: Rest;
  world(path: string, init: SessionInit): Promise<CloudReply>;
  changed(): void;
  /** A guest has asked for what only the owner may do. */
  refusedGuest(what: string): void;
}

type Cloud = (
  path: string,
  init: { method: string; body: unknown },
  ticket: string | undefined,
) => Promise<CloudReply>;

/**
 * The grant takes on the access given here, and the session opened with it inherits that.
 */
const issueGrant = (keys: Keys, access: Access, expiresAt = Date.now() + codeLasts): string => {
  const token = secret();
  keys.grants.push({ token, access, expiresAt });
  return token;
};

/**
 * Puts a setup in the ring and packs its token with the address into one string. `admits` decides
 * whether the token lets a device in by itself or only lets it knock for `access`.
 */
export const issueSetup = (
  keys: Keys,
  url: string,
  { access = "full", admits, lastsFor = codeLasts }: { access?: Access; admits: boolean; lastsFor?: number },
): { setupCode: string; expiresAtMs: number } => {
  const token = secret();
  const expiresAtMs = Date.now() + lastsFor;
  keys.setups.push({ token, access, admits, expiresAt: expiresAtMs });
  const payload = JSON.stringify({ url, bootstrapToken: token, expiresAtMs });
  return { setupCode: Buffer.from(payload).toString("base64url"), expiresAtMs };
};

/** A setup code with a grant; the cloud then vouches for the device, so the code alone lets nobody in. */
export const combinedCode = (
  keys: Keys,
  url: string,
  access: Access = "full",
  lastsFor = codeLasts,
): string => {
  const { setupCode, expiresAtMs } = issueSetup(keys, url, { access, admits: false, lastsFor });
  // The grant takes the setup's own expiry, so both halves of the code end at the same moment.
  return `hx1:${setupCode}:${issueGrant(keys, access, expiresAtMs)}`;
};

/**
 * Only the leading `http` is replaced, so `https` turns into `wss` by itself. No address gives an
 * empty string.
 */
export const socketAddress = (address = ""): string => address.replace(/^http/, "ws");

const refused = (status: number, text: string): CloudReply => ({ status, body: text });

/** The session's side of the cloud service; whatever else is asked of it, the world answers. */
export function createCloud({ door, addresses, rest, world, changed, refusedGuest }: Setting): Cloud {
  const { keys } = door;

  function describe(session: Session) {
    // Asked for each time, as the addresses can change while a session lives. A fallback is named
    // only if there is a second one.
    const [baseUrl, fallbackUrl] = addresses();
    return {
      baseUrl,
      ...(fallbackUrl && { fallbackUrl }),
      headers: { [ticketHeader]: session.ticket, [portTicketHeader]: session.portTicket },
      expiresAt: session.expiresAt,
      refresh: session.refresh,
      ...(session.access === "limited" && { access: "limited" }),
    };
  }

  /** A grant counts once. A renewal may be repeated, for its answer can get lost. */
  function open(body: unknown): CloudReply {
    const { grant, refresh } = (body ?? {}) as Record<string, unknown>;
    const now = Date.now();
    const fresh = { ticket: secret(), portTicket: secret(), expiresAt: now + sessionLasts };
    // A session without a matching `refresh` is not found, and then the grant has to count.
    let session = keys.sessions.find((one) => one.refresh === refresh);
    if (session) {
      if (session.removed) return refused(410, "这台设备已经被移除了");
      // New tickets replace the old ones in the same session, so the former tickets stop working.
      // `refresh` stays the same, which is what allows the renewal to be repeated.
      Object.assign(session, fresh);
    } else {
      const granted = keys.grants.find((one) => one.token === grant && one.expiresAt > now);
      if (!granted) return refused(401, grant === undefined ? "登录过期了" : "连接码已经用过或过期了");
      // Takes out the grant just used, and clears away the expired ones along with it.
      keys.grants = keys.grants.filter((one) => one !== granted && one.expiresAt > now);
      session = { ...fresh, refresh: secret(), access: granted.access };
      keys.sessions.push(session);
    }
    changed();
    return { status: 200, body: describe(session) };
  }

  function pair(body: unknown): CloudReply {
    const { deviceId } = (body ?? {}) as Record<string, unknown>;
    // A device may wait under both roles, and one approval lets in each of them. If nothing waits,
    // the answer is still 200, with `approved` false.
    const waiting = door.knocks.filter((one) => one.deviceId === deviceId);
    for (const knock of waiting) letIn(keys, knock);
    door.knocks = door.knocks.filter((one) => !waiting.includes(one));
    changed();
    return { status: 200, body: { approved: waiting.length > 0 } };
  }

  return async (path, init, ticket) => {
    const { method, body } = init;
    // The query is cut off for matching, so "GET /session/status?x=1" is still the status route.
    // `world` gets the full path.
    const route = `${method} ${path.split("?")[0]}`;
    // Comes before the ticket is checked, for whoever opens or renews a session has no valid
    // ticket yet.
    if (route === "POST /session") return open(body);
    const session = keys.sessions.find((one) => one.ticket === ticket);
    // Expiry is checked before removal, so a removed session whose ticket ran out gets 401 here
    // and learns of the removal when it tries to renew.
    if (path.startsWith("/session") && !(session && session.expiresAt > Date.now()))
      return refused(401, "登录过期了");
    if (session?.removed) return refused(410, "这台设备已经被移除了");
    // Outside the session routes a request without a known ticket is left to `world`.
    if (!session) return world(path, init);
    // Must stay ahead of the switch, or a guest could reach the owner's routes below.
    if (session.access === "limited" && path.startsWith("/session") && isOwners(route)) {
      refusedGuest(route);
      return refused(403, "a member can't do this");
    }
    switch (route) {
      case "GET /session/status": {
        const reply = await world(path, init);
        // Only a good answer is overlaid with the sleeping state; errors pass through as they are.
        return rest.asleep && reply.status === 200
          ? { status: 200, body: { ...(reply.body as object), runState: "asleep" } }
          : reply;
      }
      case "POST /session/warm":
        rest.asleep = false;
        return { status: 200, body: {} };
      case "POST /session/pair":
        return pair(body);
      case "POST /session/host":
        return { status: 200, body: { credential: secret(), relay: `${addresses()[0]}/relay` } };
      case "POST /session/grant": {
        const expiresAt = Date.now() + codeLasts;
        // Made with the session's own access, so a guest can't hand out more than they have. The
        // invite below does the same.
        const grant = issueGrant(keys, session.access, expiresAt);
        changed();
        return { status: 200, body: { grant, expiresAt, access: session.access } };
      }
      case "POST /session/invite": {
        const expiresAt = Date.now() + codeLasts;
        const code = combinedCode(keys, socketAddress(addresses()[0]), session.access);
        changed();
        return { status: 200, body: { code, expiresAt } };
      }
      default:
        return world(path, init);
    }
  };
}
