import { expect, test } from "vitest";
import { answerTo, saidNow } from "./answers.ts";
import type { Card } from "./cards.ts";
import { parseTurn } from "./fences.ts";
import type { ChatLine } from "./lines.ts";

const suggest: Card = { kind: "suggest", name: "晨报", when: "每天 8:00", note: "" };
const signIn: Card = { kind: "takeover", step: "sign_in", site: "shop.example", reason: "" };
const buy = { kind: "buy", item: "雨衣" } as Card;

test.each([
  [
    "the first of a card's own choices",
    suggest,
    ["「晨报」先不要设成例行", "设成例行：「晨报」（每天 8:00）"],
    1,
  ],
  ["the sentence of a page that is passed", signIn, ["好", "shop.example 登录好了，接着做吧"], 1],
  [
    "the earliest decision on a purchase",
    buy,
    ["允许例行买「雨衣」", "先不让例行直接买「雨衣」", "允许买「伞」"],
    1,
  ],
  ["nothing else", buy, ["「雨衣」太贵了", "允许买「伞」"], undefined],
])("a card is answered by %s", (_, card, said, at) => {
  expect(answerTo(card, new Set(said))).toBe(at === undefined ? undefined : said[at]);
});

test("an approval counts for what was read: a session that has gone on is looked at first", () => {
  const note = (tag: string, kind = "perm") =>
    ({ role: "turn", note: parseTurn(JSON.stringify({ tag, kind })) }) as ChatLine;
  const said = (text: string) => ({ role: "user", text }) as ChatLine;
  const [asked, done] = [note("b7c1"), note("b7c1", "done")];
  const after = (...later: ChatLine[]) => saidNow("b7c1 批准", asked, [done, asked, ...later]);
  expect(after(note("3f2a"), said("好"))).toBe("b7c1 批准");
  expect([after(note("b7c1")), after(said("b7c1 批准"))]).toEqual(["列表", "列表"]);
  expect(saidNow("b7c1 拒绝", asked, [asked, note("b7c1")])).toBe("b7c1 拒绝");
  expect(saidNow("b7c1 提交", done, [done, asked])).toBe("b7c1 提交");
});
