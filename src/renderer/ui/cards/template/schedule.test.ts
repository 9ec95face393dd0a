/*
 * Runs schedules through `plainSchedule` as JSON text, the form a template carries them in.
 */
import { expect, test } from "vitest";
import { plainSchedule } from "./schedule.ts";

// An expected string need only occur in the result. 90,000 ms is no whole number of minutes, so it
// is told in seconds. Schedules with an unknown member are quoted, not interpreted.
test.each([
  [{ kind: "every", everyMs: 1000 }, "每 1 秒"],
  [{ kind: "every", everyMs: 90_000 }, "每 90 秒"],
  [{ kind: "every", everyMs: 7_200_000, anchorMs: 1 }, "每 2 小时"],
  [{ kind: "cron", expr: "0 9 * * 1-5", tz: "Asia/Shanghai" }, "工作日 · 9:00左右"],
  [{ kind: "cron", expr: "* * * * *" }, "每 1 分钟"],
  [{ kind: "cron", expr: "*/2 * * * * *" }, /^一分钟里好几次/],
  [{ kind: "every", everyMs: "1000" }, /everyMs.*1000/],
  [{ kind: "every", every: "1s", expr: "0 9 * * *" }, /1s/],
  [{ kind: "cron", of: "x".repeat(400), expr: "* * * * *" }, /\* \* \* \* \*/],
])("a stranger's routine with %j tells how often it runs: %s", (schedule, words) =>
  expect(plainSchedule(JSON.stringify(schedule))).toMatch(words),
);
