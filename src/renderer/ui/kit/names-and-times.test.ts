/*
 * Checks which letters stand for a computer's name, and how a time's age and date are worded.
 */
import { expect, test } from "vitest";
import { initials } from "./initials.ts";
import { ago, when } from "./times.ts";

// Latin letters win wherever they stand; without them the first character after trimming counts,
// an emoji whole.
test.each([
  ["Studio Mac", "SM"],
  ["mac-mini", "MM"],
  ["工作室 MacBook", "M"],
  [" 工作室", "工"],
  ["😀 1", "😀"],
  ["  ", "我"],
  [undefined, "我"],
])("%s stands as %s", (name, letters) => {
  expect(initials(name)).toBe(letters);
});

test("a single word gives two letters where there is room for them", () => {
  expect(["MacBook", "MacBook Pro", "工作室"].map((name) => initials(name, true))).toEqual([
    "MA",
    "MP",
    "工",
  ]);
});

test("a time's age is told in its nearest unit", () => {
  const minute = 60_000;
  // Ages in minutes, halves rounding up: 90 gives 2 hours; -5 lies ahead.
  const told = [-5, 0.3, 0.5, 59.4, 59 + 2 / 3, 90, 23.4 * 60, 36 * 60].map((age) => ago(0, age * minute));
  expect(told).toEqual([
    "刚刚",
    "刚刚",
    "1 分钟前",
    "59 分钟前",
    "1 小时前",
    "2 小时前",
    "23 小时前",
    "2 天前",
  ]);
  expect(when(new Date(2026, 2, 5, 9, 7).getTime())).toBe("3月5日 09:07");
});
