import type { Schedule } from "../../../shared/methods/bots.ts";
import { day } from "./seeds/names.ts";

/** Whether a cron expression's last field, such as "1-5" or "0,6", names that day of the week. */
const runsOn = (days: string, weekday: number): boolean =>
  days.split(",").some((part) => {
    const [from, to = from] = part.split("-").map(Number);
    return part === "*" || (from! % 7 <= weekday && weekday <= to!);
  });

/** The next time after `now` at which a schedule is due; before it, with a step of -1. */
export function due({ kind, expr = "", everyMs = day }: Schedule, now: number, step: 1 | -1 = 1): number {
  const [minute, hour, , , days = "*"] = expr.split(" ");
  const time = new Date(now);
  time.setHours(Number(hour), Number(minute), 0, 0);
  if (kind === "every" || Number.isNaN(time.getTime())) return now + step * everyMs;
  for (let left = 8; left > 0; left--) {
    if ((time.getTime() - now) * step > 0 && runsOn(days, time.getDay())) break;
    time.setDate(time.getDate() + step);
  }
  return time.getTime();
}
