import {
  cut,
  filled,
  isRecord,
  list,
  number,
  numeric,
  type Raw,
  record,
  text,
  webAddress,
} from "../../../shared/read.ts";
import { host } from "../../../shared/site.ts";
import type { Listing, Weather } from "./listings.ts";
import { type ResultCard, resultCardOf } from "./results.ts";

/** An offer to publish a Bot as a template. */
export interface PublishCard {
  kind: "publish";
  title: string;
  summary: string;
  bot?: string;
  published: boolean;
  /** As the Bot gave it: not known to be a web address. */
  url?: string;
}

export interface ConnectCard {
  kind: "connect";
  /** An id of the connector directory. */
  app: string;
  name: string;
  reason: string;
}

export interface BotCard {
  kind: "bot";
  bot: string;
  note: string;
}

export interface RoutineCard {
  kind: "routine";
  name: string;
  when: string;
  note?: string;
}

export interface SuggestCard {
  kind: "suggest";
  name: string;
  when: string;
  note: string;
}

export interface SkillCard {
  kind: "skill";
  name: string;
  note: string;
}

export interface TaskCard {
  kind: "task";
  title: string;
  items: { text: string; done: boolean }[];
}

export interface LinkCard {
  kind: "link";
  url: string;
  title: string;
  site: string;
  note?: string;
}

/** Asks the person to act in the Bot's browser. */
export interface TakeoverCard {
  kind: "takeover";
  step: "sign_in" | "verify" | "blocked";
  site: string;
  reason: string;
}

export interface PageCard {
  kind: "page";
  page: string;
  title: string;
  note: string;
}

/** A message for the person to send. */
export interface DraftCard {
  kind: "draft";
  text: string;
  to: string;
  via: string;
  subject: string;
  /** The connector that can send it. */
  send?: "gmail" | "slack";
}

export interface McpCard {
  kind: "mcp";
  url: string;
  name: string;
  reason: string;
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

/** A token to store for a connector. */
export interface SecretCard {
  kind: "secret";
  name: string;
  label: string;
  reason: string;
}

/** A purchase that a routine may make once. */
export interface BuyCard {
  kind: "buy";
  bot: string;
  item: string;
  url: string;
  site: string;
  price: string;
  maxTotal: number;
  currency: string;
  until: number;
  routine: string;
  routineName: string;
}

type SmallCard =
  | PublishCard
  | ConnectCard
  | BotCard
  | RoutineCard
  | SuggestCard
  | SkillCard
  | TaskCard
  | LinkCard
  | TakeoverCard
  | PageCard
  | DraftCard;

export type Card =
  | SmallCard
  | ResultCard
  | McpCard
  | SecureCard
  | SecretCard
  | BuyCard
  | { kind: "listing"; listing: Listing }
  | { kind: "weather"; weather: Weather };

type Builders = { [C in SmallCard as C["kind"]]: (input: Raw) => Omit<C, "kind"> | false };

const builders: Builders = {
  publish(input) {
    const title = text(input.title, 60);
    return (
      title !== "" && {
        title,
        summary: text(input.summary),
        published: input.published === true,
        ...filled({ bot: text(input.bot), url: text(input.url) }),
      }
    );
  },

  connect(input) {
    const app = text(input.app, 40);
    return app !== "" && { app, name: text(input.name, 40) || app, reason: text(input.reason) };
  },

  bot(input) {
    const bot = text(input.bot, 80);
    return bot !== "" && { bot, note: text(input.note) };
  },

  routine(input) {
    const name = text(input.name, 80);
    return name !== "" && { name, when: text(input.when, 80), ...filled({ note: text(input.note) }) };
  },

  suggest(input) {
    const name = text(input.name, 80);
    return name !== "" && { name, when: text(input.when, 80), note: text(input.note, 200) };
  },

  skill(input) {
    const name = text(input.name, 64);
    return name !== "" && { name, note: text(input.note) };
  },

  task(input) {
    const title = text(input.title, 80);
    const items = list(input.items)
      .slice(0, 12)
      .map((item) =>
        isRecord(item)
          ? { text: text(item.text, 120), done: item.done === true }
          : { text: text(item, 120), done: false },
      )
      .filter((item) => item.text !== "");
    return title !== "" && Array.isArray(input.items) && { title, items };
  },

  link(input) {
    const url = text(input.url, 600);
    const host = /^https?:\/\//.test(url) && parsed(url)?.host;
    return (
      !!host && {
        url,
        title: text(input.title, 120) || url,
        site: text(input.site, 60) || host,
        ...filled({ note: text(input.note) }),
      }
    );
  },

  takeover(input) {
    const step = text(input.step);
    const site = siteOf(input.site);
    return (
      (step === "sign_in" || step === "verify" || step === "blocked") &&
      site !== "" && { step, site, reason: text(input.reason, 200) }
    );
  },

  page(input) {
    const page = text(input.page);
    return (
      /^[a-z\d]{20}$/.test(page) && {
        page,
        title: text(input.title, 120) || "网页",
        note: text(input.note, 200),
      }
    );
  },

  draft(input) {
    const body = text(input.text, 4000);
    const send = text(input.send);
    return (
      body !== "" && {
        text: body,
        to: text(input.to, 120),
        via: text(input.via, 40),
        subject: text(input.subject, 200),
        ...((send === "gmail" || send === "slack") && { send }),
      }
    );
  },
};

/** The card that a call of the card tool asks for; `now` tells which tickets are still to come. */
export function cardOf(input: Raw, now?: number): Card | undefined {
  const kind = text(input.kind);
  if (!Object.hasOwn(builders, kind)) return resultCardOf(kind, input, now);
  const card = builders[kind as SmallCard["kind"]](input);
  return card ? ({ kind, ...card } as SmallCard) : undefined;
}

export function mcpCardOf(input: Raw): McpCard | undefined {
  const url = text(input.url, 600);
  const { hostname: host, username, password } = parsed(url) ?? {};
  // "https://known.example@elsewhere.example" leads elsewhere.
  if (!url.startsWith("https://") || !host || username || password) return undefined;
  return { kind: "mcp", url, name: text(input.name, 40) || host, reason: text(input.reason, 200) };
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

export function secretCardOf(input: Raw): SecretCard | undefined {
  const name = text(input.name, 48)
    .toLowerCase()
    .replace(/[^a-z\d_.-]+/g, "-")
    .replace(/^[^a-z\d]+|-+$/g, "");
  if (name === "") return undefined;
  return { kind: "secret", name, label: text(input.label, 60) || name, reason: text(input.reason, 200) };
}

export function buyCardOf(input: Raw): BuyCard | undefined {
  const item = text(input.item, 120);
  const url = webAddress(input.url);
  const host = url && parsed(url)?.hostname;
  const maxTotal = numeric(input.maxTotal) ?? 0;
  const until = endOf(text(input.until, 40));
  const routine = text(input.routine, 120);
  if (!item || !host || maxTotal <= 0 || until === undefined || !routine) return undefined;
  return {
    kind: "buy",
    bot: text(input.from, 80),
    item,
    url,
    site: host.replace(/^www\./, ""),
    price: text(input.price, 40),
    maxTotal,
    currency: text(input.currency, 8).toUpperCase(),
    until,
    routine,
    routineName: text(input.routineName, 80),
  };
}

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

const siteOf = (value: unknown): string =>
  text(value, 200)
    .replace(/^https?:\/\//, "")
    .split("/", 1)[0]!;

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
