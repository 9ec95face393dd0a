import {
  filled,
  isRecord,
  list,
  number,
  numeric,
  type Raw,
  record,
  records,
  secureAddress,
  text,
  webAddress,
  worded,
} from "../../../shared/read.ts";
import { dayKey } from "./time.ts";

export interface ChartCard {
  kind: "chart";
  chart: "line" | "bar" | "pie";
  title: string;
  subtitle: string;
  unit: string;
  labels: string[];
  /** One value per label; null where there is none. */
  series: { name: string; values: (number | null)[] }[];
  source: string;
  note: string;
}

export interface ShipmentCard {
  kind: "shipment";
  stage: "placed" | "in_transit" | "arriving_today" | "delivered" | "delayed" | "cancelled";
  title: string;
  order: string;
  status: string;
  /** YYYY-MM-DD or empty. */
  eta: string;
  carrier: string;
  tracking: string;
  url: string;
  items: string[];
  events: { time: string; text: string }[];
}

export interface OrderCard {
  kind: "order";
  title: string;
  order: string;
  total: string;
  status: string;
  when: string;
  url: string;
  items: { name: string; qty?: number; price: string }[];
}

export interface ReservationCard {
  kind: "reservation";
  /** "restaurant", "hotel", "flight", "train", "ticket", "other", or a word of the Bot's own. */
  category: string;
  title: string;
  when: string;
  place: string;
  address: string;
  party: string;
  confirmation: string;
  status: string;
  url: string;
  note: string;
}

export interface EventCard {
  kind: "event";
  status: "created" | "updated" | "cancelled" | "existing";
  title: string;
  when: string;
  location: string;
  calendar: string;
  guests: string[];
  url: string;
  note: string;
}

export interface FinanceCard {
  kind: "finance";
  title: string;
  currency: string;
  asOf: string;
  source: string;
  accounts: {
    name: string;
    institution: string;
    type: "bank" | "credit" | "loan" | "investment";
    balance: string;
    due: string;
    note: string;
  }[];
  spending?: {
    period: string;
    total: string;
    change: string;
    categories: { name: string; amount: number }[];
  };
  transactions: { date: string; name: string; amount: string; category: string; note: string }[];
  note: string;
}

export interface Ticket {
  name: string;
  /** YYYY-MM-DD. */
  date: string;
  /** The last day of a ticket for several days, or empty. */
  until: string;
  time: string;
  venue: string;
  quantity: number;
  total: string;
  status: "upcoming" | "done" | "closed" | "refunded";
  seat: string;
  code: string;
  order: string;
  url: string;
  image: string;
}

export interface TicketsCard {
  kind: "tickets";
  title: string;
  source: string;
  items: Ticket[];
  note: string;
}

export interface PortfolioCard {
  kind: "portfolio";
  title: string;
  broker: string;
  asOf: string;
  value: string;
  today: string;
  total: string;
  holdings: {
    symbol: string;
    name: string;
    type: string;
    quantity: string;
    value: string;
    today: string;
    total: string;
    cost: string;
  }[];
  options: {
    symbol: string;
    right: "put" | "call";
    strike: string;
    expires: string;
    contracts: number;
    sold: boolean;
    value: string;
  }[];
  note: string;
}

/** An index or a stock. */
export interface StockQuote {
  name: string;
  symbol: string;
  logo: string;
  price: string;
  open: string;
  /** The market cap. */
  cap: string;
  /** In per cent. */
  change: number;
}

export interface QuotesCard {
  kind: "quotes";
  title: string;
  market: string;
  asOf: string;
  currency: string;
  capUnit: string;
  /** The colour of rising prices. */
  up: "green" | "red";
  source: string;
  indices: StockQuote[];
  groups: { title: string; items: StockQuote[] }[];
  note: string;
}

export interface Post {
  author: string;
  handle: string;
  avatar: string;
  text: string;
  time: string;
  url: string;
  image: string;
  likes?: number;
  reposts?: number;
  replies?: number;
}

export interface PostsCard {
  kind: "posts";
  title: string;
  source: string;
  items: Post[];
}

export type ResultCard =
  | ChartCard
  | ShipmentCard
  | OrderCard
  | ReservationCard
  | EventCard
  | FinanceCard
  | TicketsCard
  | PortfolioCard
  | QuotesCard
  | PostsCard;

type Builders = {
  [C in ResultCard as C["kind"]]: (input: Raw, now: number) => Omit<C, "kind"> | false;
};

const builders: Builders = {
  chart(input) {
    const chart = oneOf(input.chart, ["line", "bar", "pie"]) ?? "line";
    const pie = chart === "pie";
    const labels = list(input.labels)
      .slice(0, pie ? 8 : 60)
      .map((label) => text(worded(label), 24));
    const title = text(input.title, 80);
    const series = records(input.series, pie ? 1 : 4)
      .map((entry) => {
        const values = list(entry.values);
        return { name: text(entry.name, 30), values: labels.map((_, i) => numeric(values[i]) ?? null) };
      })
      .filter(({ values }) => values.some((value) => value !== null));
    return (
      title !== "" &&
      labels.length > 1 &&
      series.length > 0 && {
        chart,
        title,
        subtitle: text(input.subtitle, 120),
        unit: text(input.unit, 12),
        labels,
        series,
        source: text(input.source, 80),
        note: text(input.note, 200),
      }
    );
  },

  shipment(input) {
    const stage = oneOf(input.stage, [
      "placed",
      "in_transit",
      "arriving_today",
      "delivered",
      "delayed",
      "cancelled",
    ]);
    const title = text(input.title, 60);
    return (
      stage !== undefined &&
      title !== "" && {
        stage,
        title,
        order: text(input.order, 60),
        status: text(input.status, 60),
        eta: day(input.eta),
        carrier: text(input.carrier, 40),
        tracking: text(input.tracking, 60),
        url: webAddress(input.url),
        items: list(input.items)
          .map((item) => text(isRecord(item) ? item.name : item, 80))
          .filter((item) => item !== "")
          .slice(0, 6),
        events: records(input.events, 6)
          .map((event) => ({ time: text(event.time, 40), text: text(event.text, 120) }))
          .filter((event) => event.text !== ""),
      }
    );
  },

  order(input) {
    const title = text(input.title, 60);
    const items = list(input.items)
      .slice(0, 10)
      .map((entry) => {
        if (!isRecord(entry)) return { name: text(entry, 80), price: "" };
        const qty = count(entry.qty) ?? 0;
        return { name: text(entry.name, 80), ...(qty > 0 && { qty }), price: text(entry.price, 30) };
      })
      .filter(({ name }) => name !== "");
    return (
      title !== "" &&
      items.length > 0 && {
        title,
        order: text(input.order, 60),
        total: text(input.total, 30),
        status: text(input.status, 30),
        when: text(input.when, 60),
        url: webAddress(input.url),
        items,
      }
    );
  },

  reservation(input) {
    const title = text(input.title, 80);
    const when = text(input.when, 80);
    return (
      title !== "" &&
      when !== "" && {
        category: text(input.category, 20) || "other",
        title,
        when,
        place: text(input.place, 80),
        address: text(input.address, 160),
        party: text(input.party, 30),
        confirmation: text(input.confirmation, 60),
        status: text(input.status, 30),
        url: webAddress(input.url),
        note: text(input.note, 200),
      }
    );
  },

  event(input) {
    const title = text(input.title, 80);
    const when = text(input.when, 80);
    return (
      title !== "" &&
      when !== "" && {
        status: oneOf(input.status, ["created", "updated", "cancelled", "existing"]) ?? "created",
        title,
        when,
        location: text(input.location, 120),
        calendar: text(input.calendar, 40),
        guests: list(input.guests)
          .map((guest) => text(worded(guest), 60))
          .filter((guest) => guest !== "")
          .slice(0, 12),
        url: webAddress(input.url),
        note: text(input.note, 200),
      }
    );
  },

  finance(input) {
    const title = text(input.title, 60);
    const accounts = records(input.accounts, 8)
      .map((account) => ({
        name: text(account.name, 60),
        institution: text(account.institution, 40),
        type: oneOf(account.type, ["bank", "credit", "loan", "investment"]) ?? ("bank" as const),
        balance: text(account.balance, 30),
        due: text(account.due, 40),
        note: text(account.note, 60),
      }))
      .filter(({ name, balance }) => name !== "" && balance !== "");
    const spending = isRecord(input.spending) && spendingOf(input.spending);
    const transactions = records(input.transactions, 12)
      .map((entry) => ({
        date: text(entry.date, 20),
        name: text(entry.name, 60),
        amount: text(entry.amount, 30),
        category: text(entry.category, 20),
        note: text(entry.note, 60),
      }))
      .filter(({ name, amount }) => name !== "" && amount !== "");
    return (
      title !== "" &&
      (accounts.length > 0 || spending !== false || transactions.length > 0) && {
        title,
        currency: text(input.currency, 8).toUpperCase(),
        asOf: text(input.asOf, 40),
        source: text(input.source, 80),
        accounts,
        ...(spending && { spending }),
        transactions,
        note: text(input.note, 200),
      }
    );
  },

  tickets(input, now) {
    const today = dayKey(now);
    const items = records(input.items, 40)
      .map((item) => ticketOf(item, today))
      .filter(({ name, date }) => name !== "" && date !== "");
    return (
      items.length > 0 && {
        title: text(input.title, 60) || "我的门票",
        source: text(input.source, 40),
        items,
        note: text(input.note, 200),
      }
    );
  },

  portfolio(input) {
    const holdings = records(input.holdings, 15)
      .map((holding) => ({
        symbol: text(holding.symbol, 16),
        name: text(holding.name, 60),
        type: text(holding.type, 10) || "stock",
        quantity: text(holding.quantity, 30),
        value: text(holding.value, 30),
        today: text(holding.today, 30),
        total: text(holding.total, 30),
        cost: text(holding.cost, 30),
      }))
      .filter(({ symbol, name, value }) => value !== "" && (symbol !== "" || name !== ""));
    const options = records(input.options, 10)
      .map((option) => ({
        symbol: text(option.symbol, 16),
        right: oneOf(option.right, ["put"]) ?? ("call" as const),
        strike: text(option.strike, 20),
        expires: text(option.expires, 20),
        contracts: whole(option.contracts),
        sold: option.sold === true,
        value: text(option.value, 30),
      }))
      .filter(({ symbol, strike }) => symbol !== "" && strike !== "");
    return (
      holdings.length + options.length > 0 && {
        title: text(input.title, 60) || "持仓",
        broker: text(input.broker, 60),
        asOf: text(input.asOf, 40),
        value: text(input.value, 30),
        today: text(input.today, 40),
        total: text(input.total, 40),
        holdings,
        options,
        note: text(input.note, 200),
      }
    );
  },

  quotes(input) {
    const title = text(input.title, 60);
    const indices = stockQuotes(input.indices, 6);
    const groups = records(input.groups, 4)
      .map((group) => ({ title: text(group.title, 30), items: stockQuotes(group.items, 30) }))
      .filter(({ items }) => items.length > 0);
    return (
      title !== "" &&
      indices.length + groups.length > 0 && {
        title,
        market: text(input.market, 20),
        asOf: text(input.asOf, 40),
        currency: text(input.currency, 12),
        capUnit: text(input.capUnit, 12),
        up: text(input.up) === "green" || greenUp.test(text(input.market)) ? "green" : "red",
        source: text(input.source, 60),
        indices,
        groups,
        note: text(input.note, 200),
      }
    );
  },

  posts(input) {
    const items = records(input.items, 8)
      .map((post) => ({
        author: text(post.author, 60),
        handle: text(post.handle, 40).replace(/^@/, ""),
        avatar: secureAddress(post.avatar),
        text: text(post.text, 600),
        time: text(post.time, 40),
        url: webAddress(post.url),
        image: secureAddress(post.image),
        ...filled({ likes: count(post.likes), reposts: count(post.reposts), replies: count(post.replies) }),
      }))
      .filter((post) => post.text !== "" && (post.author !== "" || post.handle !== ""));
    return items.length > 0 && { title: text(input.title, 80), source: text(input.source, 40), items };
  },
};

/** The record of a card that shows the result of a Bot's work. */
export function resultCardOf(kind: string, input: Raw, now = Date.now()): ResultCard | undefined {
  if (!Object.hasOwn(builders, kind)) return undefined;
  const card = builders[kind as ResultCard["kind"]](input, now);
  return card ? ({ kind, ...card } as ResultCard) : undefined;
}

const oneOf = <T extends string>(value: unknown, choices: readonly T[]): T | undefined => {
  const chosen = text(value);
  return choices.find((choice) => choice === chosen);
};

const day = (value: unknown): string => {
  const written = text(value);
  return /^\d{4}-\d{2}-\d{2}$/.test(written) ? written : "";
};

const whole = (value: unknown): number => Math.max(0, Math.round(numeric(value) ?? 0));

const scales: Record<string, number> = { 万: 1e4, w: 1e4, 千: 1e3, k: 1e3, m: 1e6, 亿: 1e8 };

/** A count as people write it: 3,456 or 1.2万. */
function count(value: unknown): number | undefined {
  if (typeof value === "number") return number(Math.round(value));
  const [, digits, scale = ""] = /([\d.]+)\s*([万w千km亿])?/i.exec(worded(value).replaceAll(",", "")) ?? [];
  return number(Math.round(Number(digits) * (scales[scale.toLowerCase()] ?? 1)));
}

function spendingOf(raw: Raw): FinanceCard["spending"] | false {
  const total = text(raw.total, 30);
  const categories = records(raw.categories, 10)
    .map(({ name, amount }) => ({
      name: text(name, 20),
      amount: amount === null || amount === "" ? 0 : (numeric(amount) ?? -1),
    }))
    .filter(({ name, amount }) => name !== "" && amount >= 0);
  return (
    (total !== "" || categories.length > 0) && {
      period: text(raw.period, 30),
      total,
      change: text(raw.change, 60),
      categories,
    }
  );
}

function ticketOf(raw: Raw, today: string): Ticket {
  const date = day(raw.date);
  const until = day(raw.until);
  const status = ticketStatus(text(raw.status).toLowerCase());
  return {
    name: text(raw.name, 100),
    date,
    until,
    time: text(raw.time, 12),
    venue: text(raw.venue, 80),
    quantity: whole(raw.quantity),
    total: text(raw.total, 30),
    status: status === "done" && (until || date) >= today ? "upcoming" : status,
    seat: text(raw.seat, 80),
    code: text(raw.code, 60),
    order: text(raw.order, 60),
    url: webAddress(raw.url),
    image: secureAddress(raw.image),
  };
}

function ticketStatus(status: string): Ticket["status"] {
  const plain = oneOf(status, ["upcoming", "done", "closed", "refunded"]);
  if (plain) return plain;
  if (/退款|退票|refund/.test(status)) return "refunded";
  return /关闭|取消|未付|失败|超时|closed|cancel/.test(status) ? "closed" : "done";
}

/** Markets where green stands for rising prices. */
const greenUp = /美股|港股|美国|香港|恒生|纳斯达克|道琼斯|标普|NYSE|NASDAQ|(?<![a-z\d])(?:US|HK)(?![a-z\d])/i;

const stockQuotes = (value: unknown, most: number): StockQuote[] =>
  list(value)
    .slice(0, most)
    .map(stockQuoteOf)
    .filter((quote) => quote !== undefined);

export function stockQuoteOf(entry: unknown): StockQuote | undefined {
  const raw = record(entry);
  const name = text(raw.name, 40);
  const symbol = text(raw.symbol, 16);
  const price = figure(raw.price);
  const change = percent(raw.change);
  if (change === undefined || price === "" || (name === "" && symbol === "")) return undefined;
  return {
    name,
    symbol,
    logo: secureAddress(raw.logo),
    price,
    open: figure(raw.open),
    cap: figure(raw.cap),
    change,
  };
}

const figure = (value: unknown): string => (number(value) === undefined ? text(value, 20) : String(value));

/** A change in per cent, to hundredths. */
function percent(value: unknown): number | undefined {
  const written = worded(value)
    .replace(/[\s,]+/g, "")
    .replace(/[−–—]/g, "-");
  const read = typeof value === "number" || /^[+-]?\d+(?:\.\d+)?%?$/.test(written);
  return read ? number(Math.round(Number.parseFloat(written) * 100) / 100 + 0) : undefined;
}
