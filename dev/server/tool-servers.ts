/*
 * Plays both sides of adding a tool server: `cloud` describes the server and says where to sign
 * in, and `serve` runs that sign-in as OAuth with PKCE. The steps depend on each other:
 * registering stores the client's redirect address, authorizing checks it and issues a code, and
 * the token step trades that code for tokens. Clients and codes live in two maps in memory and are
 * gone with the process.
 */
import { createHash } from "node:crypto";
import type { CloudReply } from "../../src/renderer/demo/world/contract.ts";
import { jsonRecord, type Raw, record, string } from "../../src/shared/read.ts";
import { secret } from "./key-ring.ts";
import { askPage } from "./signin.ts";

interface WebAnswer {
  status: number;
  body?: unknown;
  type?: string;
  /** Where the browser goes on. */
  location?: string;
}

/** Servers of tools that the person adds: what the cloud knows of them, and the server that signs people in there. */
interface ToolServers {
  /** The cloud's answer; null when it is asked for something else. */
  cloud(route: string, body: unknown): CloudReply | null;
  /** The page or answer under "/tools/…"; null when there is none. */
  serve(method: string, address: URL, body: string): WebAnswer | null;
}

/**
 * Keeps the query that the address already has and replaces parameters of the same name. Status
 * 303 makes the browser go on with a GET after the form's POST.
 */
const redirectTo = (back: string, more: Record<string, string>): WebAnswer => {
  const url = new URL(back);
  for (const [name, value] of Object.entries(more)) url.searchParams.set(name, value);
  return { status: 303, location: url.href };
};

/**
 * An empty `more` spreads to nothing, so the description is left out rather than sent empty.
 */
const refused = (error: string, more = ""): WebAnswer => ({
  status: 400,
  body: { error, ...(more && { error_description: more }) },
});

export function createToolServers(home: () => string): ToolServers {
  /** Client id to the only address that its codes go to. */
  const clients = new Map<string, string>();
  // What a code was issued for; the token step must present the same client and redirect, and a
  // verifier that fits the challenge.
  const codes = new Map<string, { client: string; redirect: string; challenge: string }>();

  function start({ url, name }: Raw): CloudReply {
    const address = string(url);
    if (!URL.canParse(address)) return { status: 400, body: "地址不对" };
    const { hostname } = new URL(address);
    // The label before the last names the server: "tools.example.com" gives "example" and the id
    // "mcp-example". A host of one label, such as "localhost", has none before it and is used
    // whole.
    const own = hostname.split(".").at(-2) ?? hostname;
    const about = { id: `mcp-${own}`, name: string(name) || own };
    // One whose name begins so wants nobody to sign in.
    if (hostname.startsWith("open.")) return { status: 200, body: { ...about, id: own, open: true } };
    return { status: 200, body: { ...about, loopback: true, register: true } };
  }

  function authorize(query: URLSearchParams): WebAnswer {
    const back = query.get("redirect_uri") ?? "";
    // An unknown client gives undefined, which never equals the text in `back`, so it is refused
    // even when the query names no redirect.
    if (clients.get(query.get("client_id") ?? "") !== back) return refused("invalid_client");
    return {
      status: 200,
      type: "text/html; charset=utf-8",
      body: askPage("让 Halvex Bot 使用这些工具？", query),
    };
  }

  function decide(form: URLSearchParams): WebAnswer {
    const value = (name: string) => form.get(name) ?? "";
    const [client, redirect, state] = [value("client_id"), value("redirect_uri"), value("state")];
    // Checked again, because these values come back from the browser and not from anything kept
    // here.
    if (clients.get(client) !== redirect) return refused("invalid_client");
    // Only the button that agrees has a name, so a form without `allow` means no. The client still
    // hears of it, with its own `state`.
    if (!form.has("allow")) return redirectTo(redirect, { error: "access_denied", state });
    const code = secret();
    codes.set(code, { client, redirect, challenge: value("code_challenge") });
    return redirectTo(redirect, { code, state });
  }

  function exchange(form: URLSearchParams): WebAnswer {
    const code = form.get("code") ?? "";
    const given = codes.get(code);
    // Deleted before the checks, so a code works once at most, and a failed try uses it up too.
    codes.delete(code);
    const proof = createHash("sha256")
      .update(form.get("code_verifier") ?? "")
      .digest("base64url");
    // For an unknown code the left side is undefined while a missing field is null, so the two
    // don't match.
    const same = given?.client === form.get("client_id") && given?.redirect === form.get("redirect_uri");
    if (!same || given?.challenge !== proof) return refused("invalid_grant", "授权码不对");
    return { status: 200, body: { access_token: secret(), refresh_token: secret(), token_type: "Bearer" } };
  }

  return {
    cloud(route, body) {
      if (route === "POST /session/connectors/mcp/start") return start(record(body));
      if (route !== "POST /session/connectors/mcp/plan") return null;
      // `home` is called for each plan, so the addresses follow whatever it returns at that
      // moment.
      const at = (path: string) => `${home()}/tools/${path}`;
      const plan = { register: at("register"), authorize: at("authorize"), token: at("token") };
      return { status: 200, body: { url: record(body).url, ...plan, scopes: ["read", "write"] } };
    },
    serve(method, { pathname, searchParams }, body) {
      switch (`${method} ${pathname}`) {
        case "POST /tools/register": {
          const id = secret();
          // Only the first redirect address is kept; later steps compare against that one.
          const [redirect] = (jsonRecord(body)?.redirect_uris ?? []) as string[];
          clients.set(id, redirect ?? "");
          return { status: 201, body: { client_id: id } };
        }
        case "GET /tools/authorize":
          return authorize(searchParams);
        case "POST /tools/authorize":
          return decide(new URLSearchParams(body));
        case "POST /tools/token":
          return exchange(new URLSearchParams(body));
        default:
          return null;
      }
    },
  };
}
