/*
 * Pins down the text helpers of the search: how a query is split, where an excerpt starts, which
 * stretches are marked and how ages are rounded.
 */
import { expect, test } from "vitest";
import { ago, excerpt, marks, wordsOf } from "./text.ts";

test.each([
  ["  周会  Report ", ["周会", "report"]],
  ["“周会 报表”", ["周会", "报表"]],
  ['""', []],
])("%j is searched for word by word", (text, words) => {
  expect(wordsOf(text)).toEqual(words);
});

test("an excerpt begins shortly before the first word that is found", () => {
  // 周会 stands at 29, past the room of 18, so the cut falls at 11. 开头 at 13 leaves the text whole.
  const text = "这是一段很长很长很长很长的开头，说了很多别的事，最后才讲到周会的时间";
  expect(excerpt(text, ["没有", "周会"])).toBe("…长的开头，说了很多别的事，最后才讲到周会的时间");
  expect(excerpt(text, ["开头"])).toBe(text);
  expect(excerpt(text, ["没有"])).toBe(text);
});

test("words are marked where they stand, also together and after letters that grow in lower case", () => {
  const shown = (text: string, ...words: string[]) =>
    marks(text, words)
      .map(({ text, hit }) => (hit ? `[${text}]` : text))
      .join("");
  expect(shown("周会报表 Report 周会", "周会", "报表", "report")).toBe("[周会报表] [Report] [周会]");
  expect(shown("İİ Report", "report")).toBe("İİ [Report]");
  expect(shown("")).toBe("");
});

// Each step rounds the one before: 89 minutes are 1.48 hours and read 1, 36 hours are 1.5 days and
// read 2.
test.each([
  [4 * 60 + 29, "4 分钟前"],
  [89 * 60, "1 小时前"],
  [36 * 3600, "2 天前"],
  [45 * 86_400, "2 个月前"],
  [-60, "1 分钟前"],
])("%i seconds ago reads %s", (seconds, words) => {
  const now = Date.UTC(2026, 5, 1);
  expect(ago(now - seconds * 1000, now)).toBe(words);
  expect(ago(0, now)).toBe("");
});
