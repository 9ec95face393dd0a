import { isRecord, list, number, numeric, type Raw, record, worded, written } from "../../../shared/read.ts";
import { withoutKeys } from "../../../shared/scrub.ts";
import { dayText, weekdayText } from "../../../shared/times.ts";
import { clockText, daysAhead, nearDay } from "./time.ts";

/** A scheduled run of a Bot. */
export interface Routine {
  id: string;
  name: string;
  enabled: boolean;
  /** The schedule in words. */
  when: string;
  next?: number;
  prompt: string;
  lastAt?: number;
  lastStatus?: string;
  lastError?: string;
  /** Failed runs in a row. */
  failures: number;
}

/** A scheduled report of a Bot on what it is doing. */
export interface CheckIn {
  id: string;
  enabled: boolean;
  cadence: "off" | "weekdays" | "daily" | "weekly";
  hour: number;
  minute: number;
  next?: number;
}

export interface RoutineRun {
  at: number;
  status: string;
  summary: string;
  error?: string;
  seconds?: number;
  tokens?: number;
}

/** A document that a Bot made. */
export interface Artifact {
  id: string;
  name: string;
  kind: string;
  /** In bytes. */
  size?: number;
  /** Its place in the order of making; no time. */
  at: number;
  saveable: boolean;
}

export const checkInKey = "halvex:checkin:";
export const checkInName = "主动汇报";
export const checkInPrompt = `Time for your scheduled update to the user. First check tasks__task_list, then what you and any Bots you handed work to are doing. Tell the user in at most five lines:
1. What got done since the last update (with the result or a link to what you made).
2. What is waiting on the user: say exactly what they need to decide or provide.
3. What is stuck, and where.
Count results other Bots handed back to you. If nothing changed, reply with a single line saying there's no new progress; don't pad it out. Always reply to the user in the user's language (Chinese unless they write otherwise).`;

export const weekdays = ["周日", "周一", "周二", "周三", "周四", "周五", "周六"] as const;

/** The first of the values that is a list. */
const firstList = (...values: unknown[]): readonly unknown[] => list(values.find(Array.isArray));

/** All that runs by itself for a Bot, from the answer to "cron.list". */
export function jobsOf(answer: unknown, botId: string): Raw[] {
  const { jobs, items } = record(answer);
  return firstList(jobs, items, answer)
    .filter(isRecord)
    .filter(
      ({ agentId, sessionTarget }) =>
        agentId === botId || written(sessionTarget)?.includes(`agent:${botId}:`) === true,
    );
}

const isCheckIn = ({ declarationKey }: Raw): boolean =>
  written(declarationKey)?.startsWith(checkInKey) === true;

export const idOf = (job: Raw): string => worded(job.id) || worded(job.jobId);

function nextOf(job: Raw): { next?: number } {
  const next = number(job.nextRunAtMs) ?? number(record(job.state).nextRunAtMs);
  return next === undefined ? {} : { next };
}

/** A Bot's routines, from the answer to "cron.list". */
export const routinesOf = (answer: unknown, botId: string): Routine[] =>
  jobsOf(answer, botId)
    .filter((job) => !isCheckIn(job))
    .map(routineOf)
    .filter(({ id }) => id !== "");

function routineOf(job: Raw): Routine {
  const state = record(job.state);
  const lastAt = number(state.lastRunAtMs);
  const lastStatus = written(state.lastRunStatus) ?? written(state.lastStatus);
  const lastError = written(state.lastError);
  return {
    id: idOf(job),
    name: written(job.name) || "例行任务",
    enabled: job.enabled !== false,
    when: describeSchedule(job.schedule),
    prompt: written(record(job.payload).message) ?? "",
    failures: number(state.consecutiveErrors) ?? 0,
    ...nextOf(job),
    ...(lastAt !== undefined && { lastAt }),
    ...(lastStatus !== undefined && { lastStatus }),
    ...(lastError !== undefined && { lastError: withoutKeys(lastError) }),
  };
}

/** A Bot's check-in, from the answer to "cron.list". */
export function checkInOf(answer: unknown, botId: string): CheckIn | null {
  const job = jobsOf(answer, botId).find(isCheckIn);
  if (!job) return null;
  const { fields } = cronOf(job.schedule);
  const [minute, hour] = fields.length === 5 ? fields : [];
  const enabled = job.enabled !== false;
  return {
    id: idOf(job),
    enabled,
    cadence: enabled ? cadenceOf(fields[4]) : "off",
    hour: numeric(hour) ?? 9,
    minute: numeric(minute) ?? 0,
    ...nextOf(job),
  };
}

const cadenceOf = (days?: string): CheckIn["cadence"] =>
  days === "1-5" ? "weekdays" : days === "*" ? "daily" : "weekly";

const daysOf: Partial<Record<CheckIn["cadence"], string>> = { weekdays: "1-5", weekly: "1" };

export const checkInExpr = (cadence: CheckIn["cadence"], hour: number, minute: number): string =>
  `${minute} ${hour} * * ${daysOf[cadence] ?? "*"}`;

/** A routine's finished runs, newest first, from the answer to "cron.runs". */
export function runsOf(answer: unknown): RoutineRun[] {
  const { entries, runs } = record(answer);
  return firstList(entries, runs)
    .filter(isRecord)
    .filter(({ action }) => !action || action === "finished")
    .map(runOf)
    .sort((one, other) => other.at - one.at);
}

function runOf(entry: Raw): RoutineRun {
  const error = written(entry.error);
  const duration = number(entry.durationMs);
  const tokens = number(record(entry.usage).total_tokens);
  return {
    at: numeric(entry.runAtMs) ?? numeric(entry.ts) ?? 0,
    status: written(entry.status) ?? "ok",
    summary: written(entry.summary) ?? "",
    ...(error !== undefined && { error }),
    ...(duration !== undefined && { seconds: Math.round(duration / 1000) }),
    ...(tokens !== undefined && { tokens }),
  };
}

/** What a Bot made, newest first, from the answer to "artifacts.list". */
export function artifactsOf(answer: unknown): Artifact[] {
  const { artifacts, items } = record(answer);
  return firstList(artifacts, items)
    .flatMap((entry, place) => (isRecord(entry) ? artifactOf(entry, place) : []))
    .sort((one, other) => other.at - one.at);
}

function artifactOf(raw: Raw, place: number): Artifact {
  const size = number(raw.sizeBytes);
  return {
    id: worded(raw.id) || worded(raw.artifactId) || String(place),
    name: [raw.title, raw.fileName, raw.filename, raw.name].map(written).find(Boolean) ?? "文件",
    kind: written(raw.type) ?? "file",
    at: number(raw.messageSeq) ?? place,
    saveable: record(raw.download).mode !== "unsupported",
    ...(size !== undefined && { size }),
  };
}

function cronOf(schedule: unknown): { expr: string; fields: string[] } {
  const expr = (written(record(schedule).expr) ?? "").replace(/^\s*CRON_TZ=\S+\s*/, "").trim();
  return { expr, fields: expr.split(/\s+/) };
}

/** A gateway's schedule in words; an unusual one stays as it is written. */
export function describeSchedule(schedule: unknown): string {
  const { kind, everyMs } = record(schedule);
  const every = number(everyMs);
  if (kind === "every" && every !== undefined) return everyText(Math.max(1, Math.round(every / 60_000)));
  const { expr, fields } = cronOf(schedule);
  const [minute = "", hour = "", date = "", month, days = ""] = fields;
  if (fields.length !== 5 || !/^\d+ \d+$/.test(`${minute} ${hour}`) || month !== "*") return expr || "按计划";
  const runs = runDays(date, days);
  return runs ? `${runs} · ${Number(hour)}:${minute.padStart(2, "0")}左右` : expr;
}

function everyText(minutes: number): string {
  if (minutes % 1440 === 0) return `每 ${minutes / 1440} 天`;
  return minutes % 60 === 0 ? `每 ${minutes / 60} 小时` : `每 ${minutes} 分钟`;
}

function runDays(date: string, days: string): string | undefined {
  if (days === "*") {
    if (date === "*") return "每天";
    return /^\d+$/.test(date) ? `每月 ${date} 号` : undefined;
  }
  if (date !== "*") return undefined;
  if (days === "1-5") return "工作日";
  return /^[0-6](?:,[0-6])*$/.test(days)
    ? `每${days
        .split(",")
        .map((day) => weekdays[Number(day)])
        .join("、")}`
    : undefined;
}

export function whenText(ms: number, now = Date.now()): string {
  const day = nearDay(ms, now) ?? (Math.abs(daysAhead(ms, now)) < 7 ? weekdayText(ms) : dayText(ms));
  return `${day} ${clockText(ms)}`;
}

export function sizeText(bytes?: number): string {
  if (bytes === undefined) return "";
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(0)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}
