/*
 * Turns raw forecast values into what the weather card shows: labels, pictures, colours, day names
 * and a strip of hours. Nothing here keeps state. `hoursFor` brings the pieces together, taking
 * its pictures from `sky` and its texts from `degrees`. Missing values are expected throughout and
 * give a dash, a default or an empty list instead of an error.
 */
import type { Weather } from "../../../app/model/listings.ts";
import type { PictureName } from "./pictures.ts";
import type { Unit } from "./unit.ts";

type Measured = number | null | undefined;

interface Sky {
  label: string;
  picture: PictureName;
}

/**
 * The night picture is given only where it differs from the one by day.
 */
type Row = [codes: number[], label: string, day: PictureName, night?: PictureName];

/**
 * Has a name because it also serves as the answer for codes that no row lists.
 */
const cloudy: Row = [[2], "局部多云", "partly-cloudy-day", "partly-cloudy-night"];

const rows: Row[] = [
  [[0], "晴", "clear-day", "clear-night"],
  [[1], "大致晴朗", "partly-cloudy-day", "partly-cloudy-night"],
  cloudy,
  [[3], "阴", "overcast"],
  [[45, 48], "雾", "fog"],
  [[51, 53, 55, 56, 57], "毛毛雨", "drizzle"],
  [[80, 81], "阵雨", "partly-cloudy-day-rain", "partly-cloudy-night-rain"],
  [[61, 63, 66], "雨", "rain"],
  [[65, 67, 82], "大雨", "rain"],
  [[71, 73, 77, 85], "雪", "snow"],
  [[75, 86], "大雪", "snow"],
  [[95], "雷雨", "thunderstorms-rain"],
  [[96, 99], "雷暴", "thunderstorms"],
];

/** What the sky looks like at a WMO weather code. */
export function sky(code: Measured, day: Measured = 1): Sky {
  // A missing code becomes -1, which is in no row. Without a night picture the one by day is used,
  // so code 3 looks the same at any hour.
  const [, label, byDay, atNight = byDay] = rows.find(([codes]) => codes.includes(code ?? -1)) ?? cloudy;
  return { label, picture: day === 0 ? atNight : byDay };
}

export function degrees(value: Measured, unit: Unit): string {
  if (value === null || value === undefined) return "–";
  // Converts before rounding: 8.5 °C is 47.3 °F and shows 47, while rounding first would give 48.
  return `${Math.round(unit === "f" ? value * 1.8 + 32 : value)}°`;
}

const weekdays = ["日", "一", "二", "三", "四", "五", "六"];

export function dayName(date: string | undefined, index: number, long = false): string {
  if (index === 0 && !long) return "今天";
  // Noon in UTC, read in UTC, gives the same weekday on a machine in any zone. An unreadable date
  // finds no weekday and yields an empty name.
  const weekday = weekdays[new Date(`${date}T12:00:00Z`).getUTCDay()];
  return weekday === undefined ? "" : `${long ? "星期" : "周"}${weekday}`;
}

/**
 * Must stay in rising order, since `tempColor` takes the first stop that is not below the value.
 */
const stops: [celsius: number, ...colour: number[]][] = [
  [-10, 94, 92, 230],
  [0, 64, 156, 255],
  [8, 48, 176, 199],
  [15, 76, 191, 120],
  [22, 214, 196, 52],
  [30, 255, 149, 0],
  [38, 255, 59, 48],
];

export function tempColor(celsius: number): string {
  // Is -1 above the hottest stop, and `at(-1)` then takes the last one. There, as at or below the
  // coldest, both neighbours are the same stop, and `part` is set to 1 instead of dividing by
  // zero.
  const above = stops.findIndex(([stop]) => stop >= celsius);
  const [high, ...warm] = stops.at(above)!;
  const [low, ...cold] = stops[Math.max(0, above < 0 ? stops.length - 1 : above - 1)]!;
  // For 4 °C between 0 and 8 this is 0.5, so red goes from 64 halfway to 48 and becomes 56.
  const part = high === low ? 1 : (celsius - low) / (high - low);
  return `rgb(${warm.map((channel, index) => Math.round(cold[index]! + (channel - cold[index]!) * part)).join(",")})`;
}

interface Hour {
  label: string;
  picture: PictureName;
  /** A temperature, or what the sun does. */
  text: string;
  /** The chance of rain or snow in per cent, where it is worth a word. */
  pop?: number;
  /**
   * Set on risings and settings only, whose `text` is a word instead of a temperature.
   */
  sun?: true;
}

const hourMs = 3_600_000;

/** The place's own times are counted as if they were UTC, so that no zone ever moves them. */
const timeOf = (written: string): number => Date.parse(`${written.slice(0, 16)}:00Z`);

const likely = (pop: Measured): number | undefined => (pop && pop >= 10 ? pop : undefined);

/** A day's hours: those of the selected day, or the next ones. The sun's rising and setting stand among them. */
export function hoursFor({ hours, days, local }: Weather, unit: Unit, selected?: number): Hour[] {
  // These lists run in parallel, one entry per hour counted from `start`. The length of `temp`
  // decides how far the strip can go.
  const { start, temp = [], code = [], day = [], pop = [] } = hours;
  const base = timeOf(start ?? "");
  // Cut to the full hour, so that it equals the time of one entry and that one can be labelled as
  // now. Without a local time the first hour counts as now.
  const now = local ? timeOf(`${local.slice(0, 13)}:00`) : base;
  // A selected index without a day gives an unreadable time, and the check below returns an empty
  // list.
  const from = selected === undefined ? now : timeOf(`${days[selected]?.date}T00:00`);
  if (Number.isNaN(base) || Number.isNaN(from)) return [];
  const end = from + 24 * hourMs;
  // Taken from all days, because the next 24 hours usually run past midnight.
  const sun = days.flatMap(({ date, rise, set }) => [
    { time: timeOf(`${date}T${rise}`), written: rise, text: "日出", picture: "sunrise" as const },
    { time: timeOf(`${date}T${set}`), written: set, text: "日落", picture: "sunset" as const },
  ]);
  const strip: Hour[] = [];
  // Skips the hours before the window: from 05:00 with data since midnight, it begins at index 5.
  // If the window opens before the data does, it begins at 0.
  for (let index = Math.max(0, Math.ceil((from - base) / hourMs)); index < temp.length; index++) {
    const time = base + index * hourMs;
    if (time >= end) break;
    strip.push({
      label: selected === undefined && time === now ? "现在" : `${new Date(time).getUTCHours()}时`,
      picture: sky(code[index] ?? 0, day[index]).picture,
      text: degrees(temp[index], unit),
      pop: likely(pop[index]),
    });
    const event = sun.find((event) => event.time > time && event.time < Math.min(end, time + hourMs));
    // A day may lack its rising or setting, and then there is nothing to write.
    if (event?.written) {
      const { written, text, picture } = event;
      // Follows directly on the hour it falls in, so 06:29 stands after 6时 as "6:29".
      strip.push({ label: written.replace(/^0/, ""), picture, text, sun: true });
    }
  }
  return strip;
}

/** The clock time of a moment at the place. */
export function clockOf(at: number, timeZone?: string): string {
  const form = { hour: "numeric", minute: "2-digit" } as const;
  try {
    // An unknown zone name throws here, and the time is then given in the machine's own zone. An
    // empty name goes there directly.
    return new Date(at).toLocaleTimeString("zh-CN", { ...form, timeZone: timeZone || undefined });
  } catch {
    return new Date(at).toLocaleTimeString("zh-CN", form);
  }
}
