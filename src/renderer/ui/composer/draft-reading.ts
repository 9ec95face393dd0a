import type { Attachment } from "../../app/model/attachments.ts";
import { slashOf } from "./commands.ts";
import { type Hint, hintFor } from "./hints.ts";

/** What a draft means for the controls around it. */
export interface DraftReading {
  /** There is nothing to send. */
  blank: boolean;
  /** A command that is being typed. */
  slash?: string;
  hint?: Hint;
  /** It takes more than one row. */
  long: boolean;
}

/** What stands beside the draft while all is in one row, but for the buttons at its end. */
const beside = 80;
/** What a name takes beyond its text. */
const chipWidth = 24;
/** No letter is narrower. */
const narrowest = 2;

export function read(
  draft: string,
  files: readonly Attachment[],
  room: boolean,
  width: number,
  widthOf: (text: string) => number,
): DraftReading {
  const blank = !/\S/.test(draft);
  return {
    blank: blank && files.length === 0,
    slash: room ? undefined : slashOf(draft),
    hint: room ? undefined : hintFor(draft, files),
    long: !blank && isLong(draft, width - beside, widthOf),
  };
}

function isLong(draft: string, width: number, widthOf: (text: string) => number): boolean {
  const [text = "", ...rest] = draft.split("\n", 2);
  if (rest.length > 0 && /[^\n]/.test(draft.slice(text.length))) return true;
  if (text.length * narrowest > width) return true;
  return widthOf(text) + chipWidth * (text.match(/@\S/g)?.length ?? 0) > width;
}

let ruler: CanvasRenderingContext2D | undefined;

/** The width of a text in the page's own font. */
export function widthOf(text: string): number {
  if (!ruler) {
    ruler = document.createElement("canvas").getContext("2d")!;
    ruler.font = getComputedStyle(document.body).font;
  }
  return ruler.measureText(text).width;
}

/** Works out anew only what is asked about something else than the last time. */
export function remembered<A extends unknown[], T>(work: (...about: A) => T): (...about: A) => T {
  let last: { about: A; answer: T } | undefined;
  return (...about) => {
    if (!last || about.some((one, index) => one !== last!.about[index]))
      last = { about, answer: work(...about) };
    return last.answer;
  };
}
