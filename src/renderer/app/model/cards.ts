import {
  cut,
  filled,
  flag,
  given,
  isRecord,
  list,
  needing,
  number,
  numeric,
  oneOf,
  type Raw,
  record,
  shape,
  text,
  upTo,
  webAddress,
} from "../../../shared/read.ts";
import { host } from "../../../shared/site.ts";
import type { Listing, Weather } from "./listings.ts";
import { type ResultCard, resultCardOf } from "./results.ts";

const all = Number.POSITIVE_INFINITY;

const readPublish = shape({
  title: upTo(60),
  summary: text,
  published: flag,
  bot: given(text),
  /** As the Bot gave it: not known to be a web address. */
  url: given(text),
});

const readConnect = shape({
  /** An id of the connector directory. */
  app: upTo(40),
  name: upTo(40),
  reason: text,
});

function connectOf(input: Raw) {
  const card = readConnect(input);
  return card.app ? { ...card, name: card.name || card.app } : undefined;
}

const readTask = shape({ text: upTo(120), done: flag });

function taskOf(input: Raw) {
  const title = text(input.title, 80);
  const items = list(input.items)
    .slice(0, 12)
    .map((item) => readTask(isRecord(item) ? item : { text: item }))
    .filter((item) => item.text !== "");
  return title && Array.isArray(input.items) ? { title, items } : undefined;
}

const readLink = shape({ url: upTo(600), title: upTo(120), site: upTo(60), note: given(text) });

function linkOf(input: Raw) {
  const card = readLink(input);
  const host = /^https?:\/\//.test(card.url) && parsed(card.url)?.host;
  return host ? { ...card, title: card.title || card.url, site: card.site || host } : undefined;
}

const readTakeover = shape({
  step: oneOf(undefined, "sign_in", "verify", "blocked"),
  // It may be a site's name, too.
  site: (value) => (/[.。．｡]/.test(siteOf(value)) ? hostAsKnown(siteOf(value)) : siteOf(value)),
  reason: upTo(200),
});

const readPage = shape({
  page: (value) => /^[a-z\d]{20}$/.exec(text(value))?.[0],
  title: (value) => text(value, 120) || "网页",
  note: upTo(200),
});

const readDraft = shape({
  // Whoever sends it sends what they have seen: all of it.
  text: upTo(all),
  to: upTo(all),
  via: upTo(40),
  subject: upTo(200),
  /** The connector that can send it. */
  send: oneOf(undefined, "gmail", "slack"),
});

const readers = {
  /** An offer to publish a Bot as a template. */
  publish: needing(readPublish, "title"),
  connect: connectOf,
  bot: needing(shape({ bot: upTo(80), note: text }), "bot"),
  routine: needing(shape({ name: upTo(80), when: upTo(80), note: given(text) }), "name"),
  // Whoever agrees has read all of it.
  suggest: needing(shape({ name: upTo(80), when: upTo(80), note: upTo(all) }), "name"),
  skill: needing(shape({ name: upTo(64), note: text }), "name"),
  task: taskOf,
  link: linkOf,
  /** Asks the person to act in the Bot's browser. */
  takeover: needing(readTakeover, "step", "site"),
  page: needing(readPage, "page"),
  /** A message for the person to send. */
  draft: needing(readDraft, "text"),
};

type Kind = keyof typeof readers;
type Small<K extends Kind> = { kind: K } & NonNullable<ReturnType<(typeof readers)[K]>>;
type SmallCard = { [K in Kind]: Small<K> }[Kind];

export type TakeoverCard = Small<"takeover">;
export type DraftCard = Small<"draft">;

export type Card =
  | SmallCard
  | ResultCard
  | McpCard
  | SecureCard
  | SecretCard
  | BuyCard
  | { kind: "listing"; listing: Listing }
  | { kind: "weather"; weather: Weather };

/** The card that a call of the card tool asks for; `now` tells which tickets are still to come. */
export function cardOf(input: Raw, now?: number): Card | undefined {
  const kind = text(input.kind);
  if (!Object.hasOwn(readers, kind)) return resultCardOf(kind, input, now);
  const card = readers[kind as Kind](input);
  return card && ({ kind, ...card } as SmallCard);
}

export interface McpCard {
  kind: "mcp";
  url: string;
  name: string;
  reason: string;
}

export function mcpCardOf(input: Raw): McpCard | undefined {
  const url = text(input.url, 600);
  const { hostname: host, username, password } = parsed(url) ?? {};
  // "https://known.example@elsewhere.example" leads elsewhere.
  if (!url.startsWith("https://") || !host || username || password) return undefined;
  return { kind: "mcp", url, name: text(input.name, 40) || host, reason: text(input.reason, 200) };
}

/** Values to fill into a page of the Bot's browser without the Bot seeing them. */
export interface SecureCard {
  kind: "secure";
  bot: string;
  site: string;
  entry: "login" | "card" | "contact";
  fields: string[];
  /** Field name to the page's element. */
  refs: Record<string, string>;
  targetId?: string;
  reason: string;
}

export function secureCardOf(input: Raw): SecureCard | undefined {
  const site = hostAsKnown(siteOf(input.site));
  const entry = text(input.kind);
  const refs = Object.entries(record(input.refs)).flatMap(([field, ref]) =>
    typeof ref === "string" && ref !== "" ? [[field, cut(ref, 40)] as const] : [],
  );
  if (site === "" || refs.length === 0) return undefined;
  if (entry !== "login" && entry !== "card" && entry !== "contact") return undefined;
  return {
    kind: "secure",
    bot: text(input.from, 80),
    site,
    entry,
    fields: refs.map(([field]) => field),
    refs: Object.fromEntries(refs),
    ...filled({ targetId: text(input.targetId, 80) }),
    reason: text(input.reason, 200),
  };
}

/** A token to store for a connector. */
export interface SecretCard {
  kind: "secret";
  name: string;
  label: string;
  reason: string;
}

export function secretCardOf(input: Raw): SecretCard | undefined {
  const name = text(input.name, 48)
    .toLowerCase()
    .replace(/[^a-z\d_.-]+/g, "-")
    .replace(/^[^a-z\d]+|-+$/g, "");
  if (name === "") return undefined;
  return { kind: "secret", name, label: text(input.label, 60) || name, reason: text(input.reason, 200) };
}

const readBuy = shape({
  item: upTo(120),
  url: webAddress,
  price: upTo(40),
  maxTotal: (value) => numeric(value) ?? 0,
  currency: (value) => text(value, 8).toUpperCase(),
  until: (value) => endOf(text(value, 40)),
  routine: upTo(120),
  routineName: upTo(80),
});

/** A purchase that a routine may make once. */
export function buyCardOf(input: Raw) {
  const card = needing(readBuy, "item", "until", "routine")(input);
  const host = card && parsed(card.url)?.hostname;
  if (!host || card.maxTotal <= 0) return undefined;
  return { kind: "buy" as const, ...card, bot: text(input.from, 80), site: host.replace(/^www\./, "") };
}

export type BuyCard = NonNullable<ReturnType<typeof buyCardOf>>;

const vaultBuilders = new Map<string, (input: Raw) => Card | undefined>([
  ["ui__secure_form", secureCardOf],
  ["ui__secret", secretCardOf],
  ["ui__buy_permission", buyCardOf],
]);

export const vaultCardTools: ReadonlySet<string> = new Set(vaultBuilders.keys());

export const vaultCardOf = (tool: string, input: Raw): Card | undefined => vaultBuilders.get(tool)?.(input);

/** The name under which an MCP server stands in the gateway's configuration. */
export function mcpSlug(name: string, url: string): string {
  const host = parsed(url)
    ?.hostname.replace(/^(?:www|mcp|api)\./, "")
    .split(".", 1)[0];
  return `mcp-${slug(name) || slug(host ?? "") || "server"}`;
}

const slug = (words: string): string =>
  words
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[^a-z\d]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 30)
    .replace(/-$/, "");

function parsed(address: string): URL | undefined {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
}

function siteOf(value: unknown): string {
  const site = text(value, 200).replace(/^https?:\/\//, "");
  return site.split("/", 1)[0]!;
}

/** Letters of other scripts look like Latin ones: who types a password must see which host gets it. */
const hostAsKnown = (site: string): string => (/^[\w.:-]*$/.test(site) ? site : host(site));

const moment = /^(\d{4})-(\d\d)-(\d\d)(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/;

/** The end of a day, local time, or the moment that an ISO 8601 date and time names. */
function endOf(written: string): number | undefined {
  const [, year, month, day] = (moment.exec(written) ?? []).map(Number);
  const end = new Date(year!, month! - 1, day, 23, 59, 59);
  if (end.getMonth() !== month! - 1) return undefined;
  return number(written.length > 10 ? Date.parse(written) : end.getTime());
}
