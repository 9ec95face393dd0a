/*
 * Seeds the routines of the demo and the log of their past runs. Both lists work out their times
 * from the same schedules and the same `now`, so they must be called with one `now` for a job's
 * last run to match its entry in the log.
 */
import type { JobRow, JobRunRow, Schedule } from "../../../../shared/methods/bots.ts";
import { due } from "../schedule.ts";
import { day, hour, minute, names, second } from "./names.ts";

/**
 * `ts` is when the run ended: its start plus its duration, as with 21 seconds and 21_000 below.
 */
export type JobRun = JobRunRow & { jobId: string; ts: number };

/**
 * Every day at 08:07.
 */
const daily: Schedule = { kind: "cron", expr: "7 8 * * *" };
/**
 * Mondays at 09:03.
 */
const mondays: Schedule = { kind: "cron", expr: "3 9 * * 1" };
/**
 * Shared by the job's state and its failed run, so both show the same error.
 */
const unreachable = "任务清单打不开：登录过期了";

/** When the digest came last: no two gateways wrote it in the same millisecond. */
export const digestAt = (now: number): number => due(daily, now - minute, -1) + (now % minute);

/**
 * The digest's last run keeps the seconds of `now`: at 12:00:30.250 it reads 08:07:30.250. Looking
 * back from a minute earlier keeps it in the past even with those seconds added. The paused job
 * has neither a next run nor a state.
 */
export const seedJobs = (now: number): JobRow[] => [
  {
    id: "r1",
    name: "每天早上的行业摘要",
    agentId: "digest",
    enabled: true,
    schedule: daily,
    nextRunAtMs: due(daily, now),
    payload: {
      kind: "agentTurn",
      message: "整理昨天到今天早上的行业新闻，挑三条最要紧的，每条一句话，附上出处。",
    },
    state: { lastRunAtMs: digestAt(now), lastRunStatus: "ok", consecutiveErrors: 0 },
  },
  {
    id: "r2",
    name: "周一列出没做完的事",
    agentId: "main",
    enabled: true,
    schedule: mondays,
    nextRunAtMs: due(mondays, now),
    payload: { kind: "agentTurn", message: "把上周没做完的事列出来，按截止日期排，逾期的标出来。" },
    state: {
      lastRunAtMs: due(mondays, now, -1),
      lastRunStatus: "error",
      lastError: unreachable,
      consecutiveErrors: 1,
    },
  },
  {
    id: "r3",
    name: "盯着两个网站有没有更新",
    agentId: "main",
    enabled: false,
    schedule: { kind: "every", everyMs: 6 * hour },
  },
];

export const seedRuns = (now: number): JobRun[] => [
  {
    jobId: "r1",
    action: "finished",
    ts: digestAt(now) + 21 * second,
    runAtMs: digestAt(now),
    status: "ok",
    durationMs: 21_000,
    summary: `**今早的行业摘要**已经发给你：竞品 A 涨价一成，竞品 B 上了离线模式，应用商店改了审核说明。${names.main}那边的评审提醒也写进去了。`,
    usage: { total_tokens: 18_400 },
  },
  {
    jobId: "r1",
    action: "finished",
    ts: digestAt(now) - day + 34 * second,
    runAtMs: digestAt(now) - day,
    status: "ok",
    durationMs: 34_000,
    summary: "三条新闻，都附了出处。",
    usage: { total_tokens: 21_100 },
  },
  {
    jobId: "r2",
    action: "finished",
    ts: due(mondays, now, -1) + 3 * second,
    runAtMs: due(mondays, now, -1),
    status: "error",
    durationMs: 3000,
    error: unreachable,
  },
];
