import { jsonRecord, number, string } from "../../../../shared/read.ts";
import { quotable, visible } from "../../../../shared/visible.ts";
import { describeSchedule, whenText } from "../../../app/model/routines.ts";

const minute = 60_000;

/** What may stand in one schedule of each kind: with more in it a gateway could go by something else than is told. */
const members: Readonly<Record<string, readonly string[]>> = {
  every: ["everyMs", "anchorMs"],
  at: ["at", "atMs"],
  cron: ["expr", "tz", "staggerMs"],
};

/** When a stranger's routine runs, never more seldom than it does; to the letter where no words are sure. */
export function plainSchedule(written: string): string {
  const schedule = jsonRecord(written);
  // It won't be set up.
  if (!schedule) return "时间读不出来";
  const { kind, everyMs, at, atMs, expr } = schedule;
  const letter = `按「${quotable(visible(written))}」`;
  const known = Object.hasOwn(members, string(kind)) ? members[string(kind)]! : [];
  if (!Object.keys(schedule).every((key) => key === "kind" || known.includes(key))) return letter;
  const every = number(everyMs);
  if (kind === "every" && every !== undefined && every > 0)
    return every % minute === 0 ? describeSchedule(schedule) : `每 ${every / 1000} 秒`;
  const once = number(atMs) ?? (typeof at === "string" ? Date.parse(at) : number(at));
  if (kind === "at" && once) return `只在${whenText(once)}`;
  if (kind !== "cron" || !string(expr).trim()) return letter;
  const fields = string(expr).trim().split(/\s+/);
  if (fields.length === 6 && !/^\d+$/.test(fields[0]!)) return `一分钟里好几次，${letter}`;
  return fields.join(" ") === "* * * * *" ? "每 1 分钟" : describeSchedule(schedule);
}
