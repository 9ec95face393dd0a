import { createHash, randomBytes } from "node:crypto";
import { guarded } from "../../shared/origins.ts";
import { jsonRecord, list, type Raw, record, string } from "../../shared/read.ts";
import { oneLine } from "../../shared/visible.ts";
import type { Http } from "../net/http.ts";
import { isInside } from "../net/web.ts";
import { registrable } from "../secrets/site.ts";

/** What its answers may take: they are short. */
const bounds = { limit: 60_000, most: 2 ** 20 };

/** Where a server's sign-in takes place. */
interface McpLoginPlan {
  url: string;
  register: URL;
  authorize: URL;
  token: URL;
  scope: string;
  resource: string;
}

interface Client {
  id: string;
  secret?: string;
}

/** `near`: it may lead to this computer and its network. */
export function readPlan(answer: unknown, near: boolean): McpLoginPlan {
  const { url, register, authorize, token, scopes, resource } = record(answer);
  /** An address that what is secret may be sent to, or that a browser may open. */
  const address = (value: unknown): URL => {
    const text = string(value);
    const found = URL.canParse(text) ? new URL(text) : null;
    if (!found || !guarded(found) || (isInside(found.hostname) && !near))
      throw new Error("登录地址不安全，没有继续");
    return found;
  };
  const places = { register: address(register), authorize: address(authorize), token: address(token) };
  // The person would sign in at one site, and another would get what opens the account there: by the code, or for a client
  // that it has made known itself.
  if (new Set(Object.values(places).map(({ hostname }) => registrable(hostname))).size > 1)
    throw new Error("登录地址不安全，没有继续");
  return {
    url: string(url),
    ...places,
    scope: list(scopes).map(string).filter(Boolean).join(" "),
    resource: string(resource),
  };
}

const refusal = ({ error, error_description }: Raw): string =>
  oneLine([string(error), string(error_description)].filter(Boolean).join("："));

/** Makes the application known to the server that signs people in. */
export async function register(
  http: Http,
  { register: url, scope }: McpLoginPlan,
  { redirect, site }: { redirect: string; site: string },
): Promise<Client | null> {
  const answer = await http(url, {
    method: "POST",
    headers: { "content-type": "application/json", accept: "application/json" },
    body: JSON.stringify({
      client_name: "Halvex Bot",
      client_uri: site,
      redirect_uris: [redirect],
      grant_types: ["authorization_code", "refresh_token"],
      response_types: ["code"],
      token_endpoint_auth_method: "none",
      ...(scope && { scope }),
    }),
    ...bounds,
  });
  const client = jsonRecord(answer.text) ?? {};
  if (!answer.ok) throw new Error(refusal(client) || `HTTP ${answer.status}`);
  const id = string(client.client_id);
  const secret = string(client.client_secret);
  return id ? { id, ...(secret && { secret }) } : null;
}

const base64url = (bytes: Buffer): string => bytes.toString("base64url");

/** What proves at the end that the browser was sent from here. */
export const newProof = () => ({ verifier: base64url(randomBytes(32)), state: base64url(randomBytes(24)) });

type Proof = ReturnType<typeof newProof>;

export function authorization(
  { authorize, scope, resource }: McpLoginPlan,
  client: Client,
  { verifier, state }: Proof,
  redirect: string,
): string {
  const url = new URL(authorize);
  const asked = {
    response_type: "code",
    client_id: client.id,
    redirect_uri: redirect,
    state,
    code_challenge: base64url(createHash("sha256").update(verifier).digest()),
    code_challenge_method: "S256",
    ...(scope && { scope }),
    ...(resource && { resource }),
  };
  for (const [name, value] of Object.entries(asked)) url.searchParams.set(name, value);
  return url.href;
}

/** The tokens, as the server gave them. */
export async function exchange(
  http: Http,
  { token, resource }: McpLoginPlan,
  client: Client,
  { code, redirect, verifier }: { code: string; redirect: string; verifier: string },
): Promise<Raw> {
  const form = new URLSearchParams({
    grant_type: "authorization_code",
    code,
    redirect_uri: redirect,
    code_verifier: verifier,
    client_id: client.id,
    ...(client.secret && { client_secret: client.secret }),
    ...(resource && { resource }),
  });
  const answer = await http(token, {
    method: "POST",
    headers: { "content-type": "application/x-www-form-urlencoded", accept: "application/json" },
    body: String(form),
    ...bounds,
  });
  const tokens = jsonRecord(answer.text) ?? {};
  if (answer.ok && typeof tokens.access_token === "string") return tokens;
  throw new Error(refusal(tokens) || `换令牌失败（HTTP ${answer.status}）`);
}
