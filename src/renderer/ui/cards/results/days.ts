import { dayText, weekdayText } from "../../../../shared/times.ts";

/** A day written as 2026-03-05, as people name it from today. */
export function dayOf(written: string, now = new Date()): string {
  const [year, month, date] = written.split("-").map(Number);
  const day = new Date(year!, month! - 1, date);
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const away = Math.round((day.getTime() - today.getTime()) / 86_400_000);
  if (away === 0) return "今天";
  if (away === 1) return "明天";
  return `${dayText(day)} ${weekdayText(day)}`;
}

/** The day or days of a ticket; no year stands in it. */
export function ticketDay(date: string, until: string): string {
  const [, month, day] = date.split("-").map(Number);
  const first = `${month}月${day}日`;
  if (!until || until === date) return first;
  const [, lastMonth, lastDay] = until.split("-").map(Number);
  return lastMonth === month ? `${first}–${lastDay}日` : `${first}–${lastMonth}月${lastDay}日`;
}
