import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { quoted } from "./jumps.ts";

const lines = (
  [
    ["user", "价格呢？"],
    ["bot", "三家都有**免费版**：\n\n| 产品 | 起价 |\n| --- | --- |\n| 甲 | $10 |"],
    ["bot", "", "报价.xlsx"],
    ["user", "我看三家都有免费版"],
    ["bot", "对。"],
    ["user", "价格呢？"],
  ] as const
).map(([role, text, ...files], id) => ({ id: `${id}`, role, text, files }) as unknown as ChatLine);

test.each([
  ["the message before the answer, not a later one", "价格呢？", "0"],
  ["a message by its first words before one that has them inside", "三家都有免费版：", "1"],
  ["a part of a message", "产品起价甲", "1"],
  ["a file", "报价.xlsx", "2"],
  ["nothing", "没人说过", undefined],
])("a quote leads to %s", (_, words, id) => {
  expect(quoted(lines, "5", words)?.id).toBe(id);
});
