import { expect, test } from "vitest";
import {
  artifactsOf,
  checkInExpr,
  checkInOf,
  describeSchedule,
  routinesOf,
  runsOf,
  sizeText,
  whenText,
} from "./routines.ts";

const minute = 60_000;

test.each([
  [{ kind: "every", everyMs: 90 * minute }, "每 90 分钟"],
  [{ kind: "every", everyMs: 120 * minute }, "每 2 小时"],
  [{ kind: "every", everyMs: 2880 * minute }, "每 2 天"],
  [{ kind: "every", everyMs: 10_000 }, "每 1 分钟"],
  [{ expr: "CRON_TZ=Asia/Shanghai 30 8 * * 1,3,5" }, "每周一、周三、周五 · 8:30左右"],
  [{ expr: "0 0 * * *" }, "每天 · 0:00左右"],
  [{ expr: " 5 9 * *  1-5 " }, "工作日 · 9:05左右"],
  [{ expr: "0 9 1 * *" }, "每月 1 号 · 9:00左右"],
  [{ expr: "0 9 1 * 1" }, "0 9 1 * 1"],
  [{ expr: "0 9 * 6 *" }, "0 9 * 6 *"],
  [{ expr: "*/5 * * * *" }, "*/5 * * * *"],
  [{ expr: "0 0 9 * * *" }, "0 0 9 * * *"],
  [{ kind: "at", at: 7 }, "按计划"],
  [undefined, "按计划"],
])("the schedule %j reads %s", (schedule, words) => {
  expect(describeSchedule(schedule)).toBe(words);
});

test("a Bot's jobs are its routines and one check-in", () => {
  const expr = checkInExpr("weekly", 18, 30);
  const checkIn = {
    id: 3,
    agentId: "a",
    declarationKey: "halvex:checkin:a",
    schedule: { expr },
    nextRunAtMs: 5,
  };
  const jobs = [
    {
      id: "1",
      agentId: "a",
      name: 7,
      payload: { message: "看看" },
      state: { lastStatus: "ok", nextRunAtMs: 9 },
    },
    { jobId: "2", sessionTarget: "session:agent:a:group-x", enabled: false },
    { agentId: "a", name: "没有编号" },
    { id: "4", agentId: "ab", sessionTarget: "agent:ab:main" },
    null,
    checkIn,
  ];
  const plain = { name: "例行任务", when: "按计划", failures: 0 };
  for (const answer of [{ jobs }, { items: jobs }, jobs]) {
    expect(routinesOf(answer, "a")).toEqual([
      { ...plain, id: "1", enabled: true, prompt: "看看", lastStatus: "ok", next: 9 },
      { ...plain, id: "2", enabled: false, prompt: "" },
    ]);
    expect(checkInOf(answer, "a")).toEqual({
      id: "3",
      enabled: true,
      cadence: "weekly",
      hour: 18,
      minute: 30,
      next: 5,
    });
  }
  expect(checkInOf([{ ...checkIn, enabled: false }], "a")).toMatchObject({
    cadence: "off",
    hour: 18,
    minute: 30,
  });
  expect(checkInOf([{ ...checkIn, schedule: null }], "a")).toMatchObject({ hour: 9, minute: 0 });
  expect([routinesOf("x", "a"), checkInOf(null, "a")]).toEqual([[], null]);
});

test("finished runs and documents come newest first", () => {
  const runs = [
    { ts: "1" },
    {
      runAtMs: 3,
      action: "finished",
      durationMs: 1600,
      usage: { total_tokens: 8 },
      error: "断了",
      status: "error",
    },
    { ts: 2, action: "started" },
  ];
  expect(runsOf({ runs })).toEqual([
    { at: 3, status: "error", summary: "", error: "断了", seconds: 2, tokens: 8 },
    { at: 1, status: "ok", summary: "" },
  ]);
  const artifacts = [
    { title: "", fileName: "a.pdf", sizeBytes: 5, messageSeq: 2, type: "document" },
    null,
    { artifactId: "x", messageSeq: 9, download: { mode: "unsupported" } },
  ];
  expect(artifactsOf({ artifacts })).toEqual([
    { id: "x", name: "文件", kind: "file", at: 9, saveable: false },
    { id: "0", name: "a.pdf", kind: "document", at: 2, size: 5, saveable: true },
  ]);
});

test.each([
  [9, 0, 5, "今天 0:05"],
  [8, 23, 5, "昨天 23:05"],
  [10, 7, 0, "明天 7:00"],
  [15, 7, 0, "周日 7:00"],
  [3, 7, 0, "周二 7:00"],
  [1, 7, 0, "3月1日 7:00"],
])("day %i at %i:%i reads %s", (day, hour, minutes, words) => {
  const now = new Date(2026, 2, 9, 12).getTime();
  expect(whenText(new Date(2026, 2, day, hour, minutes).getTime(), now)).toBe(words);
});

test.each([
  [undefined, ""],
  [1023, "1023 B"],
  [1536, "2 KB"],
  [1.5 * 1024 ** 2, "1.5 MB"],
])("%s bytes read %s", (bytes, words) => {
  expect(sizeText(bytes)).toBe(words);
});
