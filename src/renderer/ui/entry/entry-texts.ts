import { cut } from "../../../shared/read.ts";
import { dayText, weekdayText } from "../../../shared/times.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { previewOf } from "../../app/model/roles.ts";
import { clockOf, daysAhead } from "../../app/model/time.ts";

/** Entry ids to entries. */
type Names = ReadonlyMap<string, { name: string }>;

/** More than two lines of a hover card hold. */
const longest = 200;

/** What lines say on one day: tomorrow their "明天" is another. */
let told = new WeakMap<ChatLine, string>();
let toldOn = 0;

function wordsOf(line: ChatLine): string {
  const today = new Date().setHours(0, 0, 0, 0);
  if (today !== toldOn) told = new WeakMap();
  toldOn = today;
  const text = told.get(line) ?? cut(previewOf(line), longest);
  told.set(line, text);
  return text;
}

function toldBy(line: ChatLine, text: string, names: Names): string {
  const speaker = line.role === "bot" && line.speaker && names.get(line.speaker)?.name;
  return speaker ? `${speaker}：${text}` : text;
}

/** A chat's latest words on one line. */
export function preview(lines: readonly ChatLine[] | undefined, names: Names): string {
  const line = lines?.findLast((line) => wordsOf(line) !== "");
  return line ? toldBy(line, wordsOf(line), names) : "";
}

const isFile = (line: ChatLine) => line.role === "bot" && line.text === "" && line.files.length > 0;

/** The same, or the names of the files where a Bot has answered with nothing else since. */
export function latest(lines: readonly ChatLine[] | undefined, names: Names): string {
  const line = lines?.findLast((line) => isFile(line) || wordsOf(line) !== "");
  return line?.role === "bot" && isFile(line)
    ? toldBy(line, cut(line.files.join("、"), longest), names)
    : preview(lines, names);
}

/** When a chat last heard something, as short as can be. */
export function stamp(at: number, now = Date.now()): string {
  const days = -daysAhead(at, now);
  if (days <= 0) return clockOf(at);
  if (days === 1) return "昨天";
  return days < 7 ? weekdayText(at) : dayText(at);
}
