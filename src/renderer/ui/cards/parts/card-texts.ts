import { dayText } from "../../../../shared/times.ts";

/** An amount as people write it; a currency that nobody knows stands before it as it is. */
export function moneyText(amount: number, currency: string): string {
  if (!currency) return String(amount);
  try {
    return new Intl.NumberFormat("zh-CN", {
      style: "currency",
      currency,
      currencyDisplay: "narrowSymbol",
      maximumFractionDigits: 2,
    }).format(amount);
  } catch {
    return `${currency} ${amount}`;
  }
}

/** The last day on which something holds: with its year, unless that is this one. */
export function lastDayText(ms: number, now = Date.now()): string {
  const year = new Date(ms).getFullYear();
  return `${year === new Date(now).getFullYear() ? "" : `${year}年`}${dayText(ms)}`;
}

const short = (value: number, decimals: number): string => String(Number(value.toFixed(decimals)));

function compact(size: number, more: number): string {
  if (size >= 1e8) return `${short(size / 1e8, 2 + more)}亿`;
  if (size >= 1e4) return `${short(size / 1e4, (size < 1e6 ? 1 : 0) + more)}万`;
  return short(size, (size < 1 ? 3 : 2) + more);
}

/** A number in few characters, such as ¥1.2万 or 3.5kg; `more` decimals where these are too few. */
export function tidy(value: number, unit = "", more = 0): string {
  if (value === 0) return "0";
  const size = compact(Math.abs(value), more);
  const text = value < 0 && size !== "0" ? `-${size}` : size;
  return /^[¥$€£₩]$/.test(unit) ? unit + text : text + unit;
}

/** The parts that are there, with a point between them. */
export const joined = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(" · ");
