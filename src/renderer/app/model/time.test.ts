import { expect, test } from "vitest";
import { dayKey, localTimes } from "./time.ts";

const now = new Date(2026, 2, 9, 12, 0).getTime();

/** A moment's hour and minute in this machine's zone, and in words. */
const local = (iso: string) => {
  const date = new Date(iso);
  return `${date.getMonth() + 1}月${date.getDate()}日 ${date.getHours()}:${String(date.getMinutes()).padStart(2, "0")}`;
};

test.each([
  ["2026-03-09", "3月9日"],
  ["2025-12-31", "2025年12月31日"],
  ["2026-03-09T9:05", "今天 9:05"],
  ["2026-03-10 00:00:59", "明天 0:00"],
  ["2026-03-08T23:30", "昨天 23:30"],
  ["2026-03-07T23:30", "3月7日 23:30"],
  ["2025-03-09T08:00", "2025年3月9日 8:00"],
  ["2026-07-01T08:00+0800", local("2026-07-01T00:00:00Z")],
  ["2026-07-01T08:00-03:30", local("2026-07-01T11:30:00Z")],
  ["2026-07-01T08:00:00Z", local("2026-07-01T08:00:00Z")],
  ["2026-13-01T08:00", "2026-13-01 08:00"],
  ["2026-03-0x", undefined],
  ["2026-03-09Z", undefined],
])("the time mark %s reads %s", (mark, words = `[[time:${mark}]]`) => {
  expect(localTimes(`在 [[time:${mark}]]，[[time:2026-03-09]]`, now)).toBe(`在 ${words}，3月9日`);
});

test("a day's key is padded", () => {
  expect(dayKey(new Date(2026, 0, 2, 23, 59).getTime())).toBe("2026-01-02");
});
