import { expect, test } from "vitest";
import { plainHeadline } from "./headline.ts";

test.each([
  ["## **行程** `草稿`\n> 三天", "行程 草稿 三天"],
  ["[[react:👍]] 好的", "好的"],
  ["长".repeat(100), "长".repeat(80)],
  ["NO_REPLY", "（最后一条没有正文）"],
  ["[[pass]]", "（最后一条没有正文）"],
  ["", "（最后一条没有正文）"],
])("a version that ends in %j is called %j", (text, words) => {
  expect(plainHeadline(text)).toBe(words);
});
