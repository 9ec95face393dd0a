import { dayText, weekdayText } from "../../../shared/times.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { wordsOf } from "../../app/model/telling.ts";
import { clockOf, daysAhead } from "../../app/model/time.ts";

/** Entry ids to entries. */
type Names = ReadonlyMap<string, { name: string }>;

/** What lines say on one day: tomorrow their "明天" is another. */
let told = new WeakMap<ChatLine, string>();
let toldOn = 0;

function wordsToday(line: ChatLine): string {
  const today = new Date().setHours(0, 0, 0, 0);
  if (today !== toldOn) told = new WeakMap();
  toldOn = today;
  const text = told.get(line) ?? wordsOf(line);
  told.set(line, text);
  return text;
}

/** A chat's latest words on one line. */
export function preview(lines: readonly ChatLine[] | undefined, names: Names): string {
  const line = lines?.findLast((line) => wordsToday(line) !== "");
  if (!line) return "";
  const speaker = line.role === "bot" && line.speaker && names.get(line.speaker)?.name;
  return speaker ? `${speaker}：${wordsToday(line)}` : wordsToday(line);
}

/** When a chat last heard something, as short as can be. */
export function stamp(at: number, now = Date.now()): string {
  const days = -daysAhead(at, now);
  if (days <= 0) return clockOf(at);
  if (days === 1) return "昨天";
  return days < 7 ? weekdayText(at) : dayText(at);
}
