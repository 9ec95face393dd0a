import { expect, test } from "vitest";
import type { Approval } from "../../../shared/records.ts";
import type { ChatLine } from "./lines.ts";
import { awaiting, summaryOf, unread } from "./status.ts";

const lines: ChatLine[] = [
  { id: "1", role: "user", text: "", files: [] },
  { id: "2", role: "bot", text: "", files: [] },
  { id: "3", role: "steps", steps: [] },
  {
    id: "4",
    role: "ask",
    ask: { question: "哪天？", options: [], multi: false, allowCustom: true },
  },
];

test.each([
  [undefined, 0],
  ["start", 2],
  ["1", 2],
  ["2", 1],
  ["4", 0],
  ["gone", 0],
])("with %s seen last, %i lines are new", (seen, count) => {
  expect(unread(lines, seen)).toBe(count);
});

test("an approval is waited for before a question", () => {
  expect(awaiting(lines)).toBe("哪天？");
  expect(awaiting(lines, [{ title: "运行 ls" } as Approval])).toBe("运行 ls");
  expect(awaiting(lines.slice(0, 2))).toBeUndefined();
});

const sentence = "这个方案更省钱，也更稳，因为它不用每个月都去续费和维护。";

test.each([
  [`| 价格 | 1 |\n\n${sentence}`, sentence],
  [`好的\n\n${sentence}`, sentence],
  ["```\ncode, code, code, code, code\n```\n## 结果", "结果"],
  ["```\ncode\n```", undefined],
])("%j is summed up as %j", (text, summary) => {
  expect(summaryOf(text)).toBe(summary);
});
