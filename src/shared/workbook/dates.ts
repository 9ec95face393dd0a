import { two } from "../times.ts";
import { attributeOf } from "./markup.ts";
import type { Part } from "./parts.ts";

/** What of a moment a number format shows. */
interface Shows {
  day: boolean;
  time: boolean;
}

/** By the number of a cell's style what it shows in place of its number; nothing where that is the number itself. */
export type Formats = readonly (((value: string) => string) | undefined)[];

/** Formats that every table program knows by these numbers, without any code in the file. */
const known = new Map<number, Shows>();
const know = (shows: Shows, ranges: readonly [first: number, last: number][]) => {
  for (const [first, last] of ranges) for (let id = first; id <= last; id++) known.set(id, shows);
};
know({ day: true, time: false }, [
  [14, 17],
  [27, 31],
  [36, 36],
  [50, 54],
  [57, 58],
]);
know({ day: false, time: true }, [
  [18, 21],
  [32, 35],
  [55, 56],
]);
know({ day: true, time: true }, [[22, 22]]);

/** Words, signs and colours within a code; not the hours of a span, which are no time of day. */
const noLetters = /"[^"]*"|[\\_*].|\[(?![hms]+\])[^\]]*\]/gi;

function showsOf(code: string): Shows | undefined {
  const [letters = ""] = code.replace(noLetters, "").split(";");
  if (letters.includes("[")) return undefined;
  const time = /[hs]/i.test(letters);
  const day = /[yd]/i.test(letters) || (!time && /m/i.test(letters));
  return day || time ? { day, time } : undefined;
}

/** The part of a workbook that says how cells look. */
export class Styles implements Part {
  enough = false;
  readonly formats: Formats[number][] = [];
  readonly #own = new Map<number, Shows | undefined>();
  #ofCells = false;

  /** Some workbooks count their days from 1904. */
  constructor(readonly since1904: boolean) {}

  open(name: string, attributes: string): void {
    if (name === "cellXfs") this.#ofCells = true;
    if (name !== "numFmt" && !(name === "xf" && this.#ofCells)) return;
    const id = Number(attributeOf(attributes, "numFmtId"));
    if (name === "numFmt") this.#own.set(id, showsOf(attributeOf(attributes, "formatCode") ?? ""));
    else {
      const shows = this.#own.has(id) ? this.#own.get(id) : known.get(id);
      this.formats.push(shows && ((value) => momentText(value, shows, this.since1904)));
    }
  }
  close(name: string): void {
    if (name === "cellXfs") this.enough = true;
  }
}

const dayMs = 86_400_000;
/** Days are counted from here, as if 1900 had had a 29th of February. */
const beginning = Date.UTC(1899, 11, 30);
const until1904 = 1462;
const lastDay = 2_958_465;

/** A day or time that a cell holds as a number, as in 2025/1/1 9:05; the number itself where it names none. */
function momentText(value: string, { day, time }: Shows, since1904: boolean): string {
  const days = Number(value) + (since1904 && day ? until1904 : 0);
  if (!value || !(days >= (day ? 1 : 0) && days < lastDay + 1)) return value;
  const early = day && days < 60 ? 1 : 0;
  const at = new Date(beginning + Math.round((days + early) * (dayMs / 1000)) * 1000);
  const seconds = at.getUTCSeconds();
  const clock = `${at.getUTCHours()}:${two(at.getUTCMinutes())}${seconds ? `:${two(seconds)}` : ""}`;
  const date = `${at.getUTCFullYear()}/${at.getUTCMonth() + 1}/${at.getUTCDate()}`;
  return [day && date, time && clock].filter(Boolean).join(" ");
}
