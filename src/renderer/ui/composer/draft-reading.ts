import type { Attachment } from "../../app/model/attachments.ts";
import { slashOf } from "./commands.ts";
import { type Hint, hintFor } from "./hints.ts";

/** What a draft means for the controls around it. */
interface DraftReading {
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
/** No letter is narrower, and hardly any wider. */
const narrowest = 2;
const widest = 32;

export function read(
  draft: string,
  files: readonly Attachment[],
  room: boolean,
  width: number,
  isWider: (text: string, width: number) => boolean,
): DraftReading {
  const blank = !/\S/.test(draft);
  return {
    blank: blank && files.length === 0,
    slash: room ? undefined : slashOf(draft),
    hint: room ? undefined : hintFor(draft, files),
    long: !blank && isLong(draft, width - beside, isWider),
  };
}

function isLong(draft: string, width: number, isWider: (text: string, width: number) => boolean): boolean {
  const [text = "", ...rest] = draft.split("\n", 2);
  if (rest.length > 0 && /[^\n]/.test(draft.slice(text.length))) return true;
  if (text.length * narrowest > width) return true;
  return isWider(text, width - chipWidth * (text.match(/@\S/g)?.length ?? 0));
}

let ruler: CanvasRenderingContext2D | undefined;

let measured = { text: "", width: 0 };

/** Whether a text in the page's own font takes more room. While it grows, few of its letters need to be measured. */
export function isWider(text: string, width: number): boolean {
  if (text.startsWith(measured.text)) {
    if (measured.width > width) return true;
    if (measured.width + (text.length - measured.text.length) * widest <= width) return false;
  }
  if (!ruler) {
    ruler = document.createElement("canvas").getContext("2d")!;
    ruler.font = getComputedStyle(document.body).font;
  }
  measured = { text, width: ruler.measureText(text).width };
  return measured.width > width;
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
