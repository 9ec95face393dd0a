/*
 * Turns the loose input of a Bot into typed cards, or into undefined when there is too little to
 * show. `resultCardOf` picks a reader by kind; the readers are put together from small field
 * readers that cut, convert or drop what they get. Where a card's fields depend on each other, on
 * the time or on an either-or, a function of its own finishes the work. The helpers at the end are
 * function declarations because the shapes above name them while the module loads; as `const`
 * arrows they would not be ready yet.
 */
import {
  flag,
  isRecord,
  list,
  many,
  needing,
  number,
  numeric,
  oneOf,
  type Raw,
  secureAddress,
  shape,
  text,
  upTo,
  webAddress,
  worded,
} from "../../../shared/read.ts";
import { dayKey } from "./time.ts";

const readChart = shape({
  chart: oneOf("line", "bar", "pie"),
  title: upTo(80),
  subtitle: upTo(120),
  unit: upTo(12),
  source: upTo(80),
  note: upTo(200),
});

/**
 * Reads labels and series apart from the rest, since their limits depend on the kind of chart and
 * each series must be as long as the labels. A card needs a title, two labels and a series with at
 * least one number.
 */
function chartOf(input: Raw) {
  const chart = readChart(input);
  const pie = chart.chart === "pie";
  // Blank labels are not filtered out: the values are found by position, so dropping a label would
  // shift those after it.
  const labels = list(input.labels)
    .slice(0, pie ? 8 : 60)
    .map((label) => text(worded(label), 24));
  /** One value per label; null where there is none. */
  const values = (value: unknown) => labels.map((_, place) => numeric(list(value)[place]) ?? null);
  const readSeries = many(shape({ name: upTo(30), values }), pie ? 1 : 4);
  const series = readSeries(input.series).filter((one) => one.values.some((value) => value !== null));
  return chart.title && labels.length > 1 && series.length > 0 ? { ...chart, labels, series } : undefined;
}

/**
 * An unknown stage gives undefined instead of a default, and `readers` then refuses the shipment.
 */
const readShipment = shape({
  stage: oneOf(undefined, "placed", "in_transit", "arriving_today", "delivered", "delayed", "cancelled"),
  title: upTo(60),
  order: upTo(60),
  status: upTo(60),
  /** YYYY-MM-DD or empty. */
  eta: day,
  carrier: upTo(40),
  tracking: upTo(60),
  url: webAddress,
  // Blanks go before the cut, so they don't use up any of the six places.
  items: (value) =>
    list(value)
      .map((item) => text(isRecord(item) ? item.name : item, 80))
      .filter((item) => item !== "")
      .slice(0, 6),
  events: many(needing(shape({ time: upTo(40), text: upTo(120) }), "text"), 6),
});

const readGoods = shape({
  name: upTo(80),
  // Zero, a negative number and anything unreadable all become undefined, so a quantity that is
  // present is at least 1.
  qty: (value) => Math.max(0, count(value) ?? 0) || undefined,
  price: upTo(30),
});

const readOrder = shape({
  title: upTo(60),
  order: upTo(60),
  total: upTo(30),
  status: upTo(30),
  when: upTo(60),
  url: webAddress,
  // The cut comes first here: the first ten entries are looked at, named or not. A bare string is
  // read as a thing with just a name.
  items: (value) =>
    list(value)
      .slice(0, 10)
      .map((item) => readGoods(isRecord(item) ? item : { name: item }))
      .filter(({ name }) => name !== ""),
});

const readReservation = shape({
  /** "restaurant", "hotel", "flight", "train", "ticket", "other", or a word of the Bot's own. */
  category: (value) => text(value, 20) || "other",
  title: upTo(80),
  when: upTo(80),
  place: upTo(80),
  address: upTo(160),
  party: upTo(30),
  confirmation: upTo(60),
  status: upTo(30),
  url: webAddress,
  note: upTo(200),
});

const readEvent = shape({
  status: oneOf("created", "updated", "cancelled", "existing"),
  title: upTo(80),
  when: upTo(80),
  location: upTo(120),
  calendar: upTo(40),
  // `worded` lets a guest given as a number count too: 7 becomes "7".
  guests: (value) =>
    list(value)
      .map((guest) => text(worded(guest), 60))
      .filter((guest) => guest !== "")
      .slice(0, 12),
  url: webAddress,
  note: upTo(200),
});

const readAccount = shape({
  name: upTo(60),
  institution: upTo(40),
  type: oneOf("bank", "credit", "loan", "investment"),
  balance: upTo(30),
  due: upTo(40),
  note: upTo(60),
});

/**
 * An amount of 0 is kept as a value; `needing` drops a category when `spent` gives undefined.
 */
const readSpending = shape({
  period: upTo(30),
  total: upTo(30),
  change: upTo(60),
  categories: many(needing(shape({ name: upTo(20), amount: spent }), "name", "amount"), 10),
});

const readTransaction = shape({
  date: upTo(20),
  name: upTo(60),
  amount: upTo(30),
  category: upTo(20),
  note: upTo(60),
});

const readFinance = shape({
  title: upTo(60),
  currency: (value) => text(value, 8).toUpperCase(),
  asOf: upTo(40),
  source: upTo(80),
  accounts: many(needing(readAccount, "name", "balance"), 8),
  // Spending without a total or categories becomes undefined, so `financeOf` can simply ask
  // whether it is there.
  spending(value) {
    const spending = readSpending(value);
    return spending.total || spending.categories.length > 0 ? spending : undefined;
  },
  transactions: many(needing(readTransaction, "name", "amount"), 12),
  note: upTo(200),
});

/**
 * `needing` asks for all the fields it is given, but here one of accounts, transactions or
 * spending is enough, so the check is written out.
 */
function financeOf(input: Raw) {
  const card = readFinance(input);
  const { title, accounts, spending, transactions } = card;
  return title && (spending || accounts.length + transactions.length > 0) ? card : undefined;
}

const readTicket = shape({
  name: upTo(100),
  /** YYYY-MM-DD. */
  date: day,
  /** The last day of a ticket for several days, or empty. */
  until: day,
  time: upTo(12),
  venue: upTo(80),
  quantity: whole,
  total: upTo(30),
  status: ticketStatus,
  seat: upTo(80),
  code: upTo(60),
  order: upTo(60),
  url: webAddress,
  image: secureAddress,
});

export type Ticket = ReturnType<typeof readTicket>;

const readTickets = shape({
  title: (value) => text(value, 60) || "我的门票",
  source: upTo(40),
  items: many(needing(readTicket, "name", "date"), 40),
  note: upTo(200),
});

/**
 * `ticketStatus` knows nothing of the date and says "done" when no word fits. This step turns
 * "done" into "upcoming" while the last day is today or later; closed and refunded tickets stay as
 * they are.
 */
function ticketsOf(input: Raw, now: number) {
  const today = dayKey(now);
  const card = readTickets(input);
  const items = card.items.map((ticket): Ticket => {
    // Days in the form YYYY-MM-DD sort as text in the order of time, so `dayKey` has to give that
    // form too. On 2026-11-28 a ticket of the 27th with `until` 2026-11-29 is still ahead; without
    // `until` it is done.
    const ahead = ticket.status === "done" && (ticket.until || ticket.date) >= today;
    return ahead ? { ...ticket, status: "upcoming" } : ticket;
  });
  return items.length > 0 ? { ...card, items } : undefined;
}

const readHolding = shape({
  symbol: upTo(16),
  name: upTo(60),
  type: (value) => text(value, 10) || "stock",
  quantity: upTo(30),
  value: upTo(30),
  today: upTo(30),
  total: upTo(30),
  cost: upTo(30),
});

const readOption = shape({
  symbol: upTo(16),
  right: oneOf("call", "put"),
  strike: upTo(20),
  expires: upTo(20),
  contracts: whole,
  sold: flag,
  value: upTo(30),
});

const readPortfolio = shape({
  title: (value) => text(value, 60) || "持仓",
  broker: upTo(60),
  asOf: upTo(40),
  value: upTo(30),
  today: upTo(40),
  total: upTo(40),
  // A symbol or a name will do, which `needing` can't express, so a filter after the cut to 15
  // checks it.
  holdings: (value) =>
    many(needing(readHolding, "value"), 15)(value).filter(({ symbol, name }) => symbol || name),
  options: many(needing(readOption, "symbol", "strike"), 10),
  note: upTo(200),
});

/**
 * The title has a default and so proves nothing; the lists alone decide.
 */
function portfolioOf(input: Raw) {
  const card = readPortfolio(input);
  return card.holdings.length + card.options.length > 0 ? card : undefined;
}

/** An index or a stock. */
const readQuote = shape({
  name: upTo(40),
  symbol: upTo(16),
  logo: secureAddress,
  price: figure,
  open: figure,
  /** The market cap. */
  cap: figure,
  /** In per cent. */
  change: percent,
});

/**
 * Gives undefined unless there is a price, a change and a name or symbol. `readQuotes` relies on
 * that to drop incomplete entries, and a group left without items goes as well. A change of 0 is a
 * value and passes.
 */
export function stockQuoteOf(value: unknown) {
  const quote = needing(readQuote, "price", "change")(value);
  return quote?.name || quote?.symbol ? quote : undefined;
}

export type StockQuote = NonNullable<ReturnType<typeof stockQuoteOf>>;

const readQuotes = shape({
  title: upTo(60),
  market: upTo(20),
  asOf: upTo(40),
  currency: upTo(12),
  capUnit: upTo(12),
  source: upTo(60),
  indices: many(stockQuoteOf, 6),
  groups: many(needing(shape({ title: upTo(30), items: many(stockQuoteOf, 30) }), "items"), 4),
  note: upTo(200),
});

/** Markets where green stands for rising prices. */
const greenUp = /美股|港股|美国|香港|恒生|纳斯达克|道琼斯|标普|NYSE|NASDAQ|(?<![a-z\d])(?:US|HK)(?![a-z\d])/i;

function quotesOf(input: Raw) {
  const card = readQuotes(input);
  // A written "green" settles it; any other value of `up` leaves it to the market's name.
  // `greenUp` must stay without the g flag, or `test` would carry its position over to the next
  // call.
  const green = text(input.up) === "green" || greenUp.test(text(input.market));
  /** The colour of rising prices. */
  const up = green ? ("green" as const) : ("red" as const);
  return card.title && card.indices.length + card.groups.length > 0 ? { ...card, up } : undefined;
}

const readPost = shape({
  author: upTo(60),
  // The @ counts towards the 40 characters, as the cut comes first.
  handle: (value) => text(value, 40).replace(/^@/, ""),
  avatar: secureAddress,
  text: upTo(600),
  time: upTo(40),
  url: webAddress,
  image: secureAddress,
  likes: count,
  reposts: count,
  replies: count,
});

export type Post = ReturnType<typeof readPost>;

const readPosts = shape({
  title: upTo(80),
  source: upTo(40),
  items: (value) =>
    many(needing(readPost, "text"), 8)(value).filter(({ author, handle }) => author || handle),
});

/** The kinds of cards that show the result of a Bot's work; each needs something to show. */
const readers = {
  chart: chartOf,
  shipment: needing(readShipment, "stage", "title"),
  order: needing(readOrder, "title", "items"),
  reservation: needing(readReservation, "title", "when"),
  event: needing(readEvent, "title", "when"),
  finance: financeOf,
  tickets: ticketsOf,
  portfolio: portfolioOf,
  quotes: quotesOf,
  posts: needing(readPosts, "items"),
};

type Kind = keyof typeof readers;
/**
 * Puts the kind in front of what the reader gives and takes undefined out of its type, so the card
 * types follow the readers by themselves.
 */
type Result<K extends Kind> = { kind: K } & NonNullable<ReturnType<(typeof readers)[K]>>;

/**
 * Builds one type for each kind and joins them, so that a check of `kind` narrows the card to its
 * own fields. `Result<Kind>` would not tie the two together.
 */
export type ResultCard = { [K in Kind]: Result<K> }[Kind];
export type ChartCard = Result<"chart">;
export type ShipmentCard = Result<"shipment">;
export type EventCard = Result<"event">;
export type FinanceCard = Result<"finance">;
export type PortfolioCard = Result<"portfolio">;
export type QuotesCard = Result<"quotes">;

/**
 * Gives undefined both for an unknown kind and for input with too little in it. `now` matters to
 * the tickets, which compare their days with it.
 */
export function resultCardOf(kind: string, input: Raw, now = Date.now()): ResultCard | undefined {
  // An `in` check would also accept inherited names such as "toString".
  if (!Object.hasOwn(readers, kind)) return undefined;
  const card = readers[kind as Kind](input, now);
  return card && ({ kind, ...card } as ResultCard);
}

/**
 * An empty string stands for no day, so `needing` treats a date like "2026/11/28" as missing.
 * `ticketsOf` relies on this one form to compare days.
 */
function day(value: unknown): string {
  const written = text(value);
  return /^\d{4}-\d{2}-\d{2}$/.test(written) ? written : "";
}

/**
 * Unreadable or negative input gives 0, never undefined: "两张" is 0, "2" is 2.
 */
function whole(value: unknown): number {
  return Math.max(0, Math.round(numeric(value) ?? 0));
}

/**
 * The keys are in lower case because `count` lowers the unit before looking it up. A new unit has
 * to go into the pattern in `count` too.
 */
const scales: Record<string, number> = { 万: 1e4, w: 1e4, 千: 1e3, k: 1e3, m: 1e6, 亿: 1e8 };

/** A count as people write it: 3,456 or 1.2万. */
function count(value: unknown): number | undefined {
  if (typeof value === "number") return number(Math.round(value));
  // Commas go first, then the first run of digits and dots is taken with a unit, if one follows.
  // "1.2万" gives "1.2" and 万, so 12000. With no digits, or with "1.2.3", `Number` gives NaN, which
  // ends as undefined.
  const [, digits, scale = ""] = /([\d.]+)\s*([万w千km亿])?/i.exec(worded(value).replaceAll(",", "")) ?? [];
  return number(Math.round(Number(digits) * (scales[scale.toLowerCase()] ?? 1)));
}

/** An empty sum is none; whatever lies below zero was not spent. */
function spent(value: unknown): number | undefined {
  // What can't be read becomes -1, so the check below drops it together with real negative
  // amounts.
  const sum = value === null || value === "" ? 0 : (numeric(value) ?? -1);
  return sum >= 0 ? sum : undefined;
}

/**
 * A plain status is taken at its word. Otherwise refunds are looked for before closed orders,
 * since "已退票，订单关闭" has words of both. The "done" at the end is provisional: `ticketsOf` may still
 * change it.
 */
function ticketStatus(value: unknown) {
  const status = text(value).toLowerCase();
  const plain = oneOf(undefined, "upcoming", "done", "closed", "refunded")(status);
  if (plain) return plain;
  if (/退款|退票|refund/.test(status)) return "refunded";
  return /关闭|取消|未付|失败|超时|closed|cancel/.test(status) ? "closed" : "done";
}

/** A price as it was written. */
function figure(value: unknown): string {
  return number(value) === undefined ? text(value, 20) : String(value);
}

/** A change in per cent, to hundredths. */
function percent(value: unknown): number | undefined {
  // Spaces and commas go and the typographic minus signs become a hyphen, so "− 0.8 %" is read as
  // "-0.8%".
  const written = worded(value)
    .replace(/[\s,]+/g, "")
    .replace(/[−–—]/g, "-");
  // The whole text has to fit, because `parseFloat` would take 1.5 from "1.5.2".
  const read = typeof value === "number" || /^[+-]?\d+(?:\.\d+)?%?$/.test(written);
  // Adding 0 turns -0 into 0: -0.001 times 100 rounds to -0, which could otherwise be shown with a
  // minus sign.
  return read ? number(Math.round(Number.parseFloat(written) * 100) / 100 + 0) : undefined;
}
