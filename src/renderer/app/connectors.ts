import type { Host } from "../../shared/channels.ts";
import { amount, flag, given, many, number, record, shape, string, webAddress } from "../../shared/read.ts";
import { withoutKeys } from "../../shared/scrub.ts";
import { shownAddress } from "./shown-address.ts";
import { signedOut } from "./signed-out.ts";

/** An outside app that the Bots can be connected to. */
const readEntry = shape({
  id: string,
  name: string,
  summary: string,
  category: string,
  /** Signed in to in the browser; any other takes values that the person pastes. */
  kind: (value) => (value === "oauth" ? value : undefined),
  scopes: many(shape({ id: string, text: string })),
  fields: (value) =>
    many(shape({ key: string, label: string, required: flag, secret: flag }))(value)
      // What is typed is kept in a record by these keys.
      .filter(({ key }) => !(key in {})),
  createUrl: webAddress,
  /** Why it can't be connected now. */
  unavailable: (value) => string(value) || (value ? "现在连不了" : ""),
  /** What the Bots use it through. */
  via: string,
  /** The entry that this one stands in for. */
  alternateOf: given(string),
});

export type CatalogEntry = ReturnType<typeof readEntry>;

/** An address as it may be shown. */
const shown = (value: unknown): string => shownAddress(string(value));

/** One connection that the cloud service holds. */
const readAccount = shape({
  id: string,
  app: given(string),
  name: string,
  state: string,
  reason: string,
  account: string,
  label: string,
  slot: (value) => number(value) ?? 1,
  kind: string,
  env: string,
  checkedAt: amount,
  url: shown,
});

export type ConnectorAccount = ReturnType<typeof readAccount>;

const readServer = shape({
  id: string,
  name: string,
  url: shown,
  transport: string,
  state: string,
  reason: (value) => withoutKeys(string(value)),
  toolCount: number,
});

export type McpServer = ReturnType<typeof readServer>;

/** Most accounts of one app. */
export const MAX_ACCOUNTS = 5;

export const readDirectory = shape({ catalog: many(readEntry), connections: many(readAccount) });

export type ConnectorDirectory = ReturnType<typeof readDirectory>;

/** What screens keep under "connectors", all in this one shape. */
export async function loadDirectory(host: Pick<Host, "session">): Promise<ConnectorDirectory> {
  const { catalog, connections } = readDirectory(await host.session("/session/connectors"));
  const left = signedOut().filter(({ id }) => !connections.some((one) => one.id === id));
  return { catalog, connections: [...connections, ...left.map(readAccount)] };
}

export const readServers = (answer: unknown): McpServer[] =>
  many(readServer)(Array.isArray(answer) ? answer : record(answer).servers);

/** What screens keep under "mcp". */
export const loadServers = async (host: Pick<Host, "session">): Promise<McpServer[]> =>
  readServers(await host.session("/session/mcp"));

const reasons: Record<string, string> = {
  rejected: "令牌不对，或者已经失效了",
  network: "暂时连不上对方，稍后会再试",
  insufficient: "令牌的权限不够",
  missing_required_fields: "还有必填的没填",
  expired: "令牌过期了",
  revoked: "令牌被撤销了",
  pending_approval: "等组织管理员批准安装",
  not_installed: "授权了，但还没在 GitHub 上选仓库",
};

/** What is wrong with a connection; empty where nobody says. */
export const reasonText = (reason: string): string =>
  Object.hasOwn(reasons, reason) ? reasons[reason]! : "";

const states: Record<string, string> = {
  ready: "能用",
  disabled: "停用了",
  unusable: "用不了",
  needs_connect: "要登录",
  needs_reauth: "要重新登录",
};

export const serverText = (state: string): string => (Object.hasOwn(states, state) ? states[state]! : state);

/** What is said of an app that isn't known. Anybody's link may have named it, and would have the application speak. */
export const unknownText = (id: string): string =>
  `${/^[a-z]{1,20}$/i.test(id) ? `${id.charAt(0).toUpperCase()}${id.slice(1)} ` : "这个应用"}现在还不能在这里连接。`;

export const connected = ({ state }: Pick<ConnectorAccount, "state">): boolean => state === "connected";

export const appOf = ({ app, id }: Pick<ConnectorAccount, "app" | "id">): string => app ?? id;

/** How the person tells one account of an app from the next. */
export const whoOf = ({
  label,
  account,
  slot,
}: Pick<ConnectorAccount, "label" | "account" | "slot">): string =>
  label || account || `第 ${Math.max(1, slot)} 个账号`;

export const connectionOf = (id: string, connections: readonly ConnectorAccount[]) =>
  connections.find((one) => one.id === id) ?? connections.find((one) => appOf(one) === id);

const builtin = new Set(["tasks", "review", "ui"]);

/** The cloud service's way to the apps, also as its own computers name it, whose names mean nothing outside. */
const toApps = /connectors\/mcp\/|\/\/([^/]*\.)?connectors[^/.]*(\.[^/]+)?\.(internal|local)(:\d+)?\/mcp\//;

/** The servers that the person added; those of connected apps and of the gateway itself are none. */
export const ownServers = (servers: readonly McpServer[]): McpServer[] =>
  servers.filter(({ id, url }) => !builtin.has(id) && !toApps.test(url));

/** The cloud service keeps one account an app: a second would replace it. */
export const singleAccount = (accounts: readonly ConnectorAccount[]): boolean =>
  accounts.length > 0 && accounts.every(({ app }) => app === undefined);

/** Everything that the sheet shows of a word typed into its search. */
export const matches = (query: string, ...texts: string[]): boolean =>
  texts.join(" ").toLowerCase().includes(query.trim().toLowerCase());

/** The entries to offer: those that stand in for another only once they are in use. */
export const offered = ({ catalog, connections }: ConnectorDirectory): CatalogEntry[] =>
  catalog.filter(({ id, alternateOf }) => !alternateOf || connectionOf(id, connections));

/** Apps with one server an account, whose rights are set for all of it. */
export const REQUEST_APPS: ReadonlySet<string> = new Set(["x", "figma", "vercel"]);

const slotEnd = /-[2-5]$/;

export const unslotted = (id: string): string => id.replace(slotEnd, "");

/** The servers of tools that belong to one connected account. */
export function serversFor(
  { id, app, slot }: Pick<ConnectorAccount, "id" | "app" | "slot">,
  servers: readonly Pick<McpServer, "id">[],
): string[] {
  const suffix = slot > 1 ? `-${slot}` : "";
  const base = unslotted(app ?? id).replace(/-token$/, "");
  if (REQUEST_APPS.has(base)) return [base + suffix];
  if (id.startsWith("mcp-")) return [id];
  const belongs = (server: string) => {
    if (server === id || server === base + suffix) return true;
    if (!server.startsWith(`${base}-`) || !server.endsWith(suffix)) return false;
    return /^[a-z]+$/.test(server.slice(base.length + 1, server.length - suffix.length));
  };
  const own = servers.map((server) => server.id).filter(belongs);
  return [...new Set(own)].filter((server) => suffix || !slotEnd.test(server));
}

/** The account to which a server of tools belongs. */
export const accountBehind = (
  server: string,
  accounts: readonly ConnectorAccount[],
): ConnectorAccount | undefined =>
  accounts.find((account) => serversFor(account, [{ id: server }]).includes(server));

/** The servers of all accounts of an app that work. One that the person added may have a name like theirs. */
export function rightsOf(accounts: readonly ConnectorAccount[], servers: readonly McpServer[]): string[] {
  const own = ownServers(servers);
  const ofApps = servers.filter((server) => !own.includes(server));
  return accounts.filter(connected).flatMap((account) => serversFor(account, ofApps));
}
