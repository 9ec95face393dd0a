import type { Host } from "../../shared/channels.ts";
import { number, type Raw, record, records, string, webAddress } from "../../shared/read.ts";
import { withoutKeys } from "../../shared/scrub.ts";
import { shownAddress } from "./shown-address.ts";
import { signedOut } from "./signed-out.ts";

/** An outside app that the Bots can be connected to. */
export interface CatalogEntry {
  id: string;
  name: string;
  summary: string;
  category: string;
  /** Signed in to in the browser; any other takes values that the person pastes. */
  kind?: "oauth";
  scopes: { id: string; text: string }[];
  fields: { key: string; label: string; required: boolean; secret: boolean }[];
  createUrl: string;
  /** Why it can't be connected now. */
  unavailable: string;
  /** What the Bots use it through. */
  via: string;
  /** The entry that this one stands in for. */
  alternateOf?: string;
}

/** One connection that the cloud service holds. */
export interface ConnectorAccount {
  id: string;
  app?: string;
  name: string;
  state: string;
  reason: string;
  account: string;
  label: string;
  slot: number;
  kind: string;
  env: string;
  checkedAt: number;
  /** As it may be shown. */
  url: string;
}

export interface ConnectorDirectory {
  catalog: CatalogEntry[];
  connections: ConnectorAccount[];
}

export interface McpServer {
  id: string;
  name: string;
  /** As it may be shown. */
  url: string;
  transport: string;
  state: string;
  reason: string;
  toolCount?: number;
}

/** Most accounts of one app. */
export const MAX_ACCOUNTS = 5;

function readEntry(entry: Raw): CatalogEntry {
  const { unavailable, alternateOf } = entry;
  return {
    id: string(entry.id),
    name: string(entry.name),
    summary: string(entry.summary),
    category: string(entry.category),
    ...(entry.kind === "oauth" && { kind: "oauth" }),
    scopes: records(entry.scopes).map(({ id, text }) => ({ id: string(id), text: string(text) })),
    fields: records(entry.fields)
      .map(({ key, label, required, secret }) => ({
        key: string(key),
        label: string(label),
        required: required === true,
        secret: secret === true,
      }))
      // What is typed is kept in a record by these keys.
      .filter(({ key }) => !(key in {})),
    createUrl: webAddress(entry.createUrl),
    unavailable: string(unavailable) || (unavailable ? "现在连不了" : ""),
    via: string(entry.via),
    ...(string(alternateOf) && { alternateOf: string(alternateOf) }),
  };
}

function readAccount(account: Raw): ConnectorAccount {
  return {
    id: string(account.id),
    ...(string(account.app) && { app: string(account.app) }),
    name: string(account.name),
    state: string(account.state),
    reason: string(account.reason),
    account: string(account.account),
    label: string(account.label),
    slot: number(account.slot) ?? 1,
    kind: string(account.kind),
    env: string(account.env),
    checkedAt: number(account.checkedAt) ?? 0,
    url: shownAddress(string(account.url)),
  };
}

export function readDirectory(answer: unknown): ConnectorDirectory {
  const { catalog, connections } = record(answer);
  return { catalog: records(catalog).map(readEntry), connections: records(connections).map(readAccount) };
}

/** What screens keep under "connectors", all in this one shape. */
export async function loadDirectory(host: Pick<Host, "session">): Promise<ConnectorDirectory> {
  const { catalog, connections } = readDirectory(await host.session("/session/connectors"));
  const left = signedOut().filter(({ id }) => !connections.some((one) => one.id === id));
  return { catalog, connections: [...connections, ...left.map(readAccount)] };
}

export const readServers = (answer: unknown): McpServer[] =>
  records(Array.isArray(answer) ? answer : record(answer).servers).map((server) => ({
    id: string(server.id),
    name: string(server.name),
    url: shownAddress(string(server.url)),
    transport: string(server.transport),
    state: string(server.state),
    reason: withoutKeys(string(server.reason)),
    toolCount: number(server.toolCount),
  }));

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
