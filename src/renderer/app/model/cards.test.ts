import { expect, test } from "vitest";
import { buyCardOf, cardOf, mcpCardOf, mcpSlug, secretCardOf, secureCardOf, vaultCardOf } from "./cards.ts";

const long = "长".repeat(5000);
const page = "abcdefghij0123456789";

test.each([
  [{ kind: "publish", summary: "x" }, undefined],
  [{ kind: "Publish", title: "x" }, undefined],
  [{ kind: "constructor", title: "x" }, undefined],
  [{ kind: "listing", items: [{ name: "x" }] }, undefined],
  [
    { kind: "publish", title: long, published: "true", url: " x " },
    { kind: "publish", title: long.slice(0, 60), summary: "", published: false, url: "x" },
  ],
  [
    { kind: "connect", app: "gmail", name: 3 },
    { kind: "connect", app: "gmail", name: "gmail", reason: "" },
  ],
  [
    { kind: "bot", bot: "b", note: null },
    { kind: "bot", bot: "b", note: "" },
  ],
  [
    { kind: "routine", name: "早报", when: "每天", note: " " },
    { kind: "routine", name: "早报", when: "每天" },
  ],
  [
    { kind: "suggest", name: "早报" },
    { kind: "suggest", name: "早报", when: "", note: "" },
  ],
  [
    { kind: "skill", name: long },
    { kind: "skill", name: long.slice(0, 64), note: "" },
  ],
  [{ kind: "task", title: "x", items: "a" }, undefined],
  [
    { kind: "task", title: "x", items: [1, 2, null] },
    { kind: "task", title: "x", items: [] },
  ],
  [
    { kind: " task ", title: "x", items: ["a", { text: "b", done: true }, { text: "c", done: 1 }, {}] },
    {
      kind: "task",
      title: "x",
      items: [
        { text: "a", done: false },
        { text: "b", done: true },
        { text: "c", done: false },
      ],
    },
  ],
  [{ kind: "link", url: "HTTPS://a.example" }, undefined],
  [{ kind: "link", url: "https://[" }, undefined],
  [
    { kind: "link", url: "http://a.example:81/b" },
    { kind: "link", url: "http://a.example:81/b", title: "http://a.example:81/b", site: "a.example:81" },
  ],
  [{ kind: "takeover", step: "login", site: "a.example" }, undefined],
  [{ kind: "takeover", step: "verify", site: "https:///x" }, undefined],
  [
    { kind: "takeover", step: "sign_in", site: "https://a.example/login?x" },
    { kind: "takeover", step: "sign_in", site: "a.example", reason: "" },
  ],
  [
    { kind: "takeover", step: "sign_in", site: "ісbс.com.cn" },
    { kind: "takeover", step: "sign_in", site: "xn--b-6tbb5f.com.cn", reason: "" },
  ],
  [{ kind: "page", page: `${page}0` }, undefined],
  [{ kind: "page", page: page.toUpperCase() }, undefined],
  [
    { kind: "page", page },
    { kind: "page", page, title: "网页", note: "" },
  ],
  [
    { kind: "draft", text: long, send: "outlook" },
    { kind: "draft", text: long, to: "", via: "", subject: "" },
  ],
  [
    { kind: "draft", text: "x", send: "gmail" },
    { kind: "draft", text: "x", to: "", via: "", subject: "", send: "gmail" },
  ],
])("the card of %j", (input, card) => {
  expect(cardOf(input)).toStrictEqual(card);
});

test("a checklist keeps the first 12 entries", () => {
  const items = Array.from({ length: 15 }, (_, index) => `${index}`);
  expect(cardOf({ kind: "task", title: "x", items })).toMatchObject({ items: { length: 12 } });
});

test("an MCP server is asked for over https alone", () => {
  expect(mcpCardOf({ url: "http://mcp.acme.example" })).toBeUndefined();
  expect(mcpCardOf({ url: "https:mcp.acme.example" })).toBeUndefined();
  expect(mcpCardOf({ url: "https://a b" })).toBeUndefined();
  expect(mcpCardOf({ url: "https://known.example@elsewhere.example" })).toBeUndefined();
  expect(mcpCardOf({ url: "https://www.acme.example:8443/mcp" })).toMatchObject({ name: "www.acme.example" });
});

test.each([
  ["Linear", "https://x.example", "mcp-linear"],
  ["My Server!  ", "https://x.example", "mcp-my-server"],
  ["x".repeat(40), "https://x.example", `mcp-${"x".repeat(30)}`],
  ["智能助手", "https://mcp.acme.example", "mcp-acme"],
  ["智能助手", "no address", "mcp-server"],
])("the server %s at %s is written as %s", (name, url, slug) => {
  expect(mcpSlug(name, url)).toBe(slug);
});

test("a secure form names the fields to fill", () => {
  const input = { from: "b", site: "https://a.example/x", kind: "login" };
  expect(secureCardOf({ ...input, refs: ["e1"] })).toBeUndefined();
  expect(secureCardOf({ ...input, refs: { user: "", password: 4 } })).toBeUndefined();
  expect(secureCardOf({ ...input, kind: "secret", refs: { user: "e1" } })).toBeUndefined();
  const refs = JSON.parse(`{"user":"e1","password":"${"e".repeat(50)}","__proto__":"e3"}`);
  const card = secureCardOf({ ...input, refs });
  expect(card).toMatchObject({
    site: "a.example",
    entry: "login",
    fields: ["user", "password", "__proto__"],
  });
  expect(Object.values(card!.refs)).toEqual(["e1", "e".repeat(40), "e3"]);
});

test.each([
  ["https://Bank.com:81/in", "Bank.com:81"],
  ["b\u0430nk.com", "xn--bnk-6cd.com"],
  ["bank.com@evil.example", "evil.example"],
  ["bank.com?.evil.example", "bank.com"],
])("a password for %s goes to %s before the person's eyes", (site, shown) => {
  expect(secureCardOf({ site, kind: "login", refs: { password: "e1" } })?.site).toBe(shown);
});

test("a secret gets a plain name", () => {
  expect(secretCardOf({ name: "My Weather Service" })).toMatchObject({
    name: "my-weather-service",
    label: "my-weather-service",
  });
  expect(secretCardOf({ name: "--_.x_1.y!!" })).toMatchObject({ name: "x_1.y" });
  expect(secretCardOf({ name: "！？" })).toBeUndefined();
});

const purchase = {
  from: "b",
  item: "耳机",
  url: "https://www.shop.example/1",
  maxTotal: "99.5",
  currency: "jpy",
  until: "2026-11-28",
  routine: "r1",
};

test("a purchase is allowed up to a sum and a day", () => {
  expect(buyCardOf(purchase)).toMatchObject({
    site: "shop.example",
    maxTotal: 99.5,
    currency: "JPY",
    until: new Date(2026, 10, 28, 23, 59, 59).getTime(),
  });
  expect(buyCardOf({ ...purchase, until: "2026-11-28T18:00:00+08:00" })).toMatchObject({
    until: Date.UTC(2026, 10, 28, 10),
  });
});

test.each([
  { maxTotal: 0 },
  { maxTotal: -1 },
  { maxTotal: "1e999" },
  { maxTotal: true },
  { until: "2026-02-30" },
  { until: "2026-13-01" },
  { until: "next year 2027" },
  { until: 1_800_000_000_000 },
  { url: "ftp://shop.example" },
  { url: "https://[" },
  { item: "" },
  { routine: null },
])("no purchase with %j", (change) => {
  expect(buyCardOf({ ...purchase, ...change })).toBeUndefined();
});

test("vault tools make their cards, others none", () => {
  expect(vaultCardOf("ui__secret", { name: "x" })).toMatchObject({ kind: "secret" });
  expect(vaultCardOf("ui__card", { kind: "bot", bot: "b" })).toBeUndefined();
});

test("wrong types never fail", () => {
  const members =
    "title name app bot items url site step page text labels series stage events accounts spending transactions " +
    "holdings options indices groups refs maxTotal until when routine item change price symbol";
  const wrong = [
    null,
    7,
    true,
    "x",
    "\ud800",
    [null, 1, "x", [], { name: "x", values: 1 }],
    { categories: 1 },
  ];
  const kinds =
    "publish connect bot routine suggest skill task link takeover page draft chart shipment order reservation " +
    "event finance tickets portfolio quotes posts";
  for (const value of wrong) {
    const input = Object.fromEntries(members.split(" ").map((member) => [member, value]));
    for (const kind of kinds.split(" ")) expect(() => cardOf({ ...input, kind })).not.toThrow();
    for (const build of [mcpCardOf, secureCardOf, secretCardOf, buyCardOf]) {
      expect(() => build({ ...input, kind: "login" })).not.toThrow();
    }
  }
});
