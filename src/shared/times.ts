export const two = (value: number): string => String(value).padStart(2, "0");

/** The local day, as in 3月5日. */
export function dayText(time: number | Date): string {
  const date = new Date(time);
  return `${date.getMonth() + 1}月${date.getDate()}日`;
}

/** The local day of the week, as in 周四. */
export const weekdayText = (time: number | Date): string => `周${"日一二三四五六"[new Date(time).getDay()]}`;

/** An ISO text that names a day and no time. */
export const isDay = (text: string): boolean => /^\d{4}-\d\d-\d\d$/.test(text);

/** The time that an ISO text names; a day without one begins where the person is. */
export const timeOf = (text: string): number => new Date(isDay(text) ? `${text}T00:00` : text).getTime();

const aYear = 366 * 24 * 3_600_000;

/** That time for people, and the day alone where it means no more; nothing where it names none. */
export function timeWords(text: string, wholeDay = isDay(text)): string {
  const time = timeOf(text);
  if (Number.isNaN(time)) return "";
  const year = Math.abs(time - Date.now()) > aYear ? `${new Date(time).getFullYear()}年` : "";
  return year + (wholeDay ? dayText(time) : when(time));
}

/** A day and minute in local time, as in 3月5日 09:07. */
export function when(time: number): string {
  const date = new Date(time);
  return `${dayText(date)} ${two(date.getHours())}:${two(date.getMinutes())}`;
}
