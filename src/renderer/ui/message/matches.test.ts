/*
 * Runs queries over four fixed lines, where the expected ids show that queries are trimmed, marks
 * and accent forms don't matter, and lines that are no message or have no text never match.
 */
import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { matchesIn } from "./matches.ts";

const lines: ChatLine[] = [
  { id: "a", role: "user", text: "报价单", files: [] },
  { id: "b", role: "ask", text: "报价", options: [] } as unknown as ChatLine,
  { id: "c", role: "bot", text: "最后说到**重要**通知，见 cafe\u0301.pdf", files: [] },
  { id: "d", role: "user", text: "", files: ["报价.png"] },
];

test.each([
  ["", []],
  [" 报价 ", ["a"]],
  ["重要通知", ["c"]],
  ["CAF\u00c9", ["c"]],
  ["没有", []],
])("%j is found in %j", (query, found) => {
  expect(matchesIn(lines, undefined, query)).toEqual(found);
});
