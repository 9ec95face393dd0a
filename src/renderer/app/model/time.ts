const dayMs = 86_400_000;

const midnight = (ms: number): number => new Date(ms).setHours(0, 0, 0, 0);

/** By how many local calendar days a moment lies after now. */
export const daysAhead = (ms: number, now: number): number =>
  Math.round((midnight(ms) - midnight(now)) / dayMs);

const padded = (value: number): string => String(value).padStart(2, "0");

/** The local date of a moment, as in 2026-03-09. */
export function dayKey(ms: number): string {
  const date = new Date(ms);
  return `${String(date.getFullYear()).padStart(4, "0")}-${padded(date.getMonth() + 1)}-${padded(date.getDate())}`;
}

/** The local time of day, as in 9:05. */
export function clockText(ms: number): string {
  const date = new Date(ms);
  return `${date.getHours()}:${padded(date.getMinutes())}`;
}

/** The same for what stands below one another, as in 09:05. */
export const clockOf = (ms: number): string => clockText(ms).padStart(5, "0");

/** "昨天", "今天", "明天"; nothing for any other day. */
export const nearDay = (ms: number, now: number): string | undefined =>
  ["昨天", "今天", "明天"][daysAhead(ms, now) + 1];

const dateText = (year: number, month: number, day: number, now: number): string =>
  `${year === new Date(now).getFullYear() ? "" : `${year}年`}${month}月${day}日`;

/** The date of a moment, with its year where that is another one. */
export function dateWords(ms: number, now = Date.now()): string {
  const date = new Date(ms);
  return dateText(date.getFullYear(), date.getMonth() + 1, date.getDate(), now);
}

/** The day of a moment, as in "昨天" and "3月2日". */
export const dayWords = (ms: number, now = Date.now()): string => nearDay(ms, now) ?? dateWords(ms, now);

/** The words of one time marker. */
function localTime(day: string, clock?: string, zone = "", now = Date.now()): string {
  const [year = 0, month = 0, date = 0] = day.split("-").map(Number);
  if (!clock) return dateText(year, month, date, now);
  const offset = zone.replace(/^([+-]\d\d)(\d\d)$/, "$1:$2");
  const ms = Date.parse(`${day}T${clock.padStart(5, "0")}:00${offset}`);
  if (Number.isNaN(ms)) return `${day} ${clock}`;
  return `${dayWords(ms, now)} ${clockText(ms)}`;
}

const marker = /\[\[time:(\d{4}-\d{2}-\d{2})(?:[T ](\d{1,2}:\d{2})(?::\d{2})?(Z|[+-]\d{2}:?\d{2})?)?\]\]/g;

export const hasTimes = (text: string): boolean => text.includes("[[time:");

/** A Bot's text with its time markers in local words. */
export const localTimes = (text: string, now?: number): string =>
  hasTimes(text)
    ? text.replace(marker, (_, day: string, clock?: string, zone?: string) =>
        localTime(day, clock, zone, now),
      )
    : text;
