/*
 * Checks the wording of a page's age, the end read from its address, and how sharing deals with
 * lost answers.
 */
import { expect, test } from "vitest";
import { unheard } from "../../../shared/unheard.ts";
import type { Cloud } from "./cloud.ts";
import { ageText, expiresAt, share } from "./pages.ts";

const minute = 60_000;

// Minutes are rounded before the unit is chosen: 59.5 becomes 60 and so an hour, 1439.5 becomes
// 1440 and so a date.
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

test("what came of sharing a page is told, or that nobody knows", async () => {
  // Fails the first `times` calls. `share` asks twice at most, so one loss is made good and two
  // end in its own error.
  const lost = (times: number) => {
    let left = times;
    const session = async () => {
      if (left-- > 0) throw new Error(`连不上云端：${unheard}`);
      return { page: { id: "a", shared: true } };
    };
    return { session } as unknown as Cloud;
  };
  expect(await share(lost(1), "a", true)).toMatchObject({ shared: true });
  await expect(share(lost(2), "a", true)).rejects.toThrow("还不知道分享了没有");
});
