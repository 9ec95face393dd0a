import { expect, test } from "vitest";
import { ageText, expiresAt } from "./pages.ts";

const minute = 60_000;

test.each([
  [-minute, "刚刚更新"],
  [0.49 * minute, "刚刚更新"],
  [1.5 * minute, "2 分钟前更新"],
  [59.5 * minute, "1 小时前更新"],
  [1439.5 * minute, "11月28日更新"],
])("a page that changed %d ms ago", (before, text) => {
  const changed = new Date(2026, 10, 28, 9).getTime();
  expect(ageText(changed, changed + before)).toBe(text);
});

test("a private address says when it ends", () => {
  expect(expiresAt("https://a.example/p/demopage0000000000ab/1790000000.x1/")).toBe(1_790_000_000_000);
  expect(expiresAt("https://a.example/s/demopage/")).toBe(0);
});
