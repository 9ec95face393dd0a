/*
 * Draws cards with awkward contents one after another, to show how their views cope with them.
 * Overlong text, text without a place to break, empty strings and bots that go by "nobody" are
 * spread over the kinds of cards.
 */
import type { Card } from "../../../app/model/cards.ts";
import { Shown } from "./Shown.tsx";

/**
 * Chinese text may wrap between nearly any two characters, whereas the address below has no spaces
 * and tests overflow.
 */
const long = "把上个季度三个城市十二家门店的销售额和退货率按周汇总成一张表再发给财务和运营两边确认";
const unbroken = "https://averyveryverylongsubdomainthatnobodywouldeverchoose.example.com";
const site = unbroken.slice(8);

/**
 * Among the fields of the secure card, "toString" is a name that plain objects inherit, so a bare
 * lookup by key finds a function instead of nothing.
 */
const cards: Card[] = [
  { kind: "publish", title: long, summary: "", published: false, bot: "nobody" },
  { kind: "connect", app: "unknown", name: unbroken, reason: "" },
  { kind: "bot", bot: "nobody", note: "" },
  { kind: "routine", name: long, when: "", note: unbroken },
  { kind: "suggest", name: long, when: long, note: "" },
  { kind: "skill", name: unbroken, note: long },
  {
    kind: "task",
    title: long,
    items: [
      { text: long, done: true },
      { text: unbroken, done: false },
    ],
  },
  { kind: "task", title: "空的", items: [] },
  { kind: "takeover", step: "sign_in", site, reason: "" },
  { kind: "draft", text: `${long}\n`.repeat(30), to: "", via: "", subject: "" },
  { kind: "draft", text: unbroken, to: unbroken, via: "", subject: long, send: "slack" },
  { kind: "page", page: "demopage0000000000zz", title: long, note: "" },
  {
    kind: "secure",
    bot: "",
    site,
    entry: "contact",
    fields: ["address", "toString"],
    refs: {},
    reason: long,
  },
  {
    kind: "buy",
    bot: "",
    item: long,
    url: unbroken,
    site,
    price: "",
    maxTotal: 12_345_678.9,
    currency: "积分",
    until: 0,
    routine: "r1",
    routineName: long,
  },
  // Its view fails.
  { kind: "task", title: "坏的" } as Card,
  { kind: "link", url: unbroken, title: unbroken, site },
];

/** Long names, missing members and what is not there any more. */
export const Extremes = () => cards.map((card, index) => <Shown key={index} card={card} />);
