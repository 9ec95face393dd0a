/*
 * Feeds loose, partly broken input to `resultCardOf` and `stockQuoteOf` and checks what is kept,
 * what is cut and when no card comes out. The `card` helper passes a fixed time, so the ticket
 * cases give the same result on whatever day the tests run. Much of the input mixes good and bad
 * entries in one list, which shows both the filtering and whether dropped entries use up a list's
 * limit.
 */
import { expect, test } from "vitest";
import { resultCardOf, stockQuoteOf } from "./results.ts";

/**
 * Months count from zero, so this is 28 November 2026, half past eleven at night in local time.
 */
const now = new Date(2026, 10, 28, 23, 30).getTime();
const card = (kind: string, input: Record<string, unknown>) => resultCardOf(kind, input, now);
const many = (length: number) => Array.from({ length }, (_, index) => `${index}`);

test("a chart keeps one value per label", () => {
  // Five labels meet six values, so the 9 falls away. An empty label keeps its place, since values
  // are matched to labels by position.
  const chart = {
    title: "销量",
    labels: ["a", 2, true, {}, ""],
    series: [{ values: [1, "2", null, "", "x", 9] }],
  };
  expect(card("chart", { ...chart, chart: "area" })).toMatchObject({
    chart: "line",
    labels: ["a", "2", "true", "", ""],
    series: [{ name: "", values: [1, 2, null, null, null] }],
  });
  // One label is too few for a chart, and so is a list of series in which no value is a number.
  expect(card("chart", { ...chart, labels: ["a"] })).toBeUndefined();
  expect(card("chart", { ...chart, series: [{ values: ["x"] }, { values: 1 }] })).toBeUndefined();

  // Each series has one value for 70 labels; the missing ones are filled with null up to the
  // number of labels kept.
  const series = many(6).map((name) => ({ name, values: [1] }));
  const sizes = (drawn: string) => {
    const made = card("chart", { title: "x", chart: drawn, labels: many(70), series });
    return made?.kind === "chart" && [made.labels.length, made.series.length, made.series[0]!.values.length];
  };
  expect(sizes("pie")).toEqual([8, 1, 8]);
  expect(sizes("bar")).toEqual([60, 4, 60]);
});

test("a shipment has a known stage, a real day and named things", () => {
  // The blank and the bare 3 give no name and are dropped before the cut to six, so "线" is
  // followed by five of the nine numbered ones.
  const parcel = {
    stage: "delivered",
    title: "耳机",
    eta: "2026/11/28",
    items: ["", { name: "线" }, 3, ...many(9)],
  };
  expect(card("shipment", { ...parcel, stage: "shipped" })).toBeUndefined();
  expect(
    card("shipment", { ...parcel, events: [{ time: "早上", text: "签收" }, { time: "x" }, 4] }),
  ).toMatchObject({
    eta: "",
    items: ["线", "0", "1", "2", "3", "4"],
    events: [{ time: "早上", text: "签收" }],
  });
});

test("an order counts its things", () => {
  expect(card("order", { title: "x", items: [{ price: "1" }] })).toBeUndefined();
  // A bare string serves as the name, a quantity of 0 counts as none, and "2件" is read as 2.
  const items = ["线", { name: "a", qty: 0 }, { name: "b", qty: "2件", price: "¥3" }];
  expect(card("order", { title: "x", items })).toHaveProperty("items", [
    { name: "线", price: "" },
    { name: "a", price: "" },
    { name: "b", qty: 2, price: "¥3" },
  ]);
});

test("reservations and events need a time", () => {
  expect(card("reservation", { title: "x" })).toBeUndefined();
  expect(card("reservation", { title: "x", when: "今晚", url: "ftp://x" })).toMatchObject({
    category: "other",
    url: "",
  });
  // The blank and the null go first, then twelve are kept: "7" and eleven of the fifteen numbered
  // guests.
  const guests = ["", 7, null, ...many(15)];
  expect(card("event", { title: "x", when: "今晚", status: "deleted", guests })).toMatchObject({
    status: "created",
    guests: ["7", ...many(11)],
  });
});

test("finance needs something to show", () => {
  // A period alone says nothing of the spending, so no card is made even though there is a title.
  expect(card("finance", { title: "x", spending: { period: "本月" } })).toBeUndefined();
  expect(card("finance", { title: "x", currency: "usd", spending: { total: "1" } })).toMatchObject({
    currency: "USD",
    accounts: [],
    transactions: [],
    spending: { total: "1", categories: [] },
  });
  // The names are the indexes, so the result tells which amounts passed: null and "" count as 0,
  // while -5, "x" and undefined drop their category.
  const amounts = [-5, "12.5", null, "", "x", undefined, 3];
  const categories = amounts.map((amount, index) => ({ name: `${index}`, amount }));
  expect(card("finance", { title: "x", spending: { categories } })).toHaveProperty("spending.categories", [
    { name: "1", amount: 12.5 },
    { name: "2", amount: 0 },
    { name: "3", amount: 0 },
    { name: "6", amount: 3 },
  ]);
  const accounts = [{ name: "a", balance: "1", type: "cash" }, { name: "b" }];
  expect(card("finance", { title: "x", accounts })).toHaveProperty("accounts.length", 1);
});

// The first case has words for both a refund and a closed order, and the refund wins. "已出票"
// matches no known word, so its day decides. The last case keeps its plain "UPCOMING" although the
// day is long past.
test.each([
  [{ status: "已退票，订单关闭" }, "refunded"],
  [{ status: "已取消" }, "closed"],
  [{ status: "Cancelled" }, "closed"],
  [{ status: "已出票" }, "upcoming"],
  [{ date: "2026-11-27" }, "done"],
  [{ date: "2026-11-27", until: "2026-11-29" }, "upcoming"],
  [{ date: "2020-01-01", status: "UPCOMING" }, "upcoming"],
])("a ticket with %j is %s on its day", (change, status) => {
  const item = { name: "音乐会", date: "2026-11-28", quantity: "2", ...change };
  // The second item lacks a date and the third a name, so one ticket is left.
  const made = card("tickets", { items: [item, { name: "无日期" }, { date: "2026-11-28" }] });
  expect(made).toMatchObject({ title: "我的门票", items: [{ status, quantity: 2 }] });
  expect(made).toHaveProperty("items.length", 1);
});

test("a portfolio holds what has a value", () => {
  expect(card("portfolio", { holdings: [{ symbol: "A" }, { value: "1" }] })).toBeUndefined();
  const options = [{ symbol: "A", strike: "10", right: "PUT", contracts: "两张", sold: "yes" }];
  expect(card("portfolio", { holdings: [{ symbol: "A", value: "1" }], options })).toMatchObject({
    title: "持仓",
    holdings: [{ type: "stock" }],
    options: [{ right: "call", contracts: 0, sold: false }],
  });
});

// "Russell, HKD" holds the letters of US and HK, but not as words of their own, so it must not
// count as a green market.
test.each([
  ["美股", undefined, "green"],
  ["A股", undefined, "red"],
  ["A股", "green", "green"],
  ["US tech", undefined, "green"],
  ["Russell, HKD", undefined, "red"],
])("rising prices in %s (%s) are %s", (market, up, colour) => {
  const quotes = {
    title: "x",
    market,
    up,
    indices: [
      { name: "i", price: 1, change: 1 },
      { name: "j", price: 1 },
    ],
  };
  const groups = [{ title: "空", items: [{ name: "x", change: 1 }] }];
  expect(card("quotes", { ...quotes, groups })).toMatchObject({
    up: colour,
    indices: { length: 1 },
    groups: [],
  });
});

// `toBe` tells -0 from 0, so the case of -0.001 also checks that no negative zero gets out. A
// change that can't be read leaves no quote at all, hence undefined.
test.each([
  ["+1.5%", 1.5],
  ["− 0.8 %", -0.8],
  ["1,234.567", 1234.57],
  [-0.001, 0],
  ["1.5.2", undefined],
  ["涨 1%", undefined],
  ["", undefined],
])("a change of %j is %j", (change, expected) => {
  expect(stockQuoteOf({ symbol: "A", price: 1.5, change })?.change).toBe(expected);
});

test("a quote needs a name and a price", () => {
  expect(stockQuoteOf({ price: 1, change: 1 })).toBeUndefined();
  expect(stockQuoteOf({ name: "A", change: 1 })).toBeUndefined();
  expect(stockQuoteOf(null)).toBeUndefined();
});

test.each([
  ["1.2万", 12000],
  ["3,456", 3456],
  ["12k", 12000],
  ["2 亿", 200000000],
  [2.5, 3],
  ["-", undefined],
  ["1.2.3", undefined],
  [null, undefined],
])("%j likes are %j", (likes, expected) => {
  // The second post has neither author nor handle and the third has no text, so one is left. One @
  // is taken off the handle, not both.
  const items = [{ text: "好", handle: "@@abc", likes }, { text: "无名" }, { author: "a", text: "" }];
  const made = card("posts", { items });
  expect(made).toHaveProperty("items.length", 1);
  expect(made).toHaveProperty("items.0.handle", "@abc");
  expect(made?.kind === "posts" && made.items[0]!.likes).toBe(expected);
});
