import { completed, outsideCode } from "./unfinished.ts";

/** A stretch is at least so long. */
const shortest = 500;
/** In steps of so many letters an end is looked for, and given up behind the longest stretch. */
const step = 250;
const longest = 4000;
/** Where one may end: behind a sentence, else behind a word. */
const ends = [/[。！？](?=[\p{L}\d])|[.!?](?= \p{L})/u, /[\p{Lo}，；、：](?=\p{Lo})|[\p{L}\d,;](?= \p{L})/u];

const upToClosing = /^.*[^\s\\]_(?![\p{L}\p{N}_])/su;
const opening = /(?<![\p{L}\p{N}\\/_])_(?=[^\s_])/u;

/** Whether an underscore that begins emphasis still waits for its partner; `completed` leaves these alone. */
const isOpen = (text: string): boolean =>
  text.includes("_") && opening.test(outsideCode(text).replace(upToClosing, ""));

/** Where a stretch ends beyond which none of its marks reaches. */
function endOf(text: string, from: number): number {
  const last = Math.min(text.length, from + longest) - step;
  for (let near = from + shortest; near < last; near += step) {
    const window = text.slice(near, near + step);
    for (const end of ends) {
      const found = end.exec(window);
      if (!found) continue;
      const stretch = text.slice(from, near + found.index + found[0].length);
      if (completed(stretch) === stretch && !isOpen(stretch)) return from + stretch.length;
    }
  }
  return text.length;
}

/** The finished ones of the last long text: while a reply grows, it is the same one. */
let finished: readonly string[] = [];

/**
 * Cuts a long running text into stretches that can be read and laid out by themselves. While the text grows, all but
 * the last one stay as they are.
 */
export function stretchesOf(text: string): readonly string[] {
  if (text.length <= 2 * shortest) return [text];
  const stretches: string[] = [];
  let from = 0;
  while (from < text.length) {
    const before = finished[stretches.length];
    const stretch = before && text.startsWith(before, from) ? before : text.slice(from, endOf(text, from));
    stretches.push(stretch);
    from += stretch.length;
  }
  finished = stretches.slice(0, -1);
  return stretches;
}

/** `completed` for a text of any length: only its last stretch is open. */
export function completedEnd(text: string): string {
  const open = stretchesOf(text).at(-1)!;
  return text.slice(0, text.length - open.length) + completed(open);
}
