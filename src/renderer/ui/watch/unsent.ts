import type { PageKey } from "./elements.ts";
import type { Done } from "./steps.ts";

/**
 * Keys that lead on, as they wait in the bar among the words. What can't be seen behind each tells it from the same sign
 * in what the person writes or pastes, and is deleted with it.
 */
const signs = { Tab: "⇥\uFE00", Enter: "⏎\uFE00" } as const;
/** What is behind it belongs where the person has yet to press. */
const place = "⌖\uFE00";

/** Words and signs by turns. */
const piecesOf = (unsent: string): string[] => unsent.split(/([⇥⏎⌖]\uFE00)/u).filter(Boolean);
const isSign = (piece = ""): boolean => /[⇥⏎⌖]\uFE00$/u.test(piece);

export type LeadingKey = keyof typeof signs;

const keyOf = (sign: string): LeadingKey | undefined =>
  sign === signs.Tab ? "Tab" : sign === signs.Enter ? "Enter" : undefined;

/** What did not arrive, as it goes back into the bar. Nobody knows whether the first did, and so where a key has led. */
export const asUnsent = (done: readonly Pick<Done, "kind" | "detail">[]): string =>
  done
    .reduce((words, { kind, detail }, index) => {
      if (kind === "type") return words + detail;
      if (kind === "click") return words + place;
      if (detail === "Backspace") return isSign(words) ? words : words.replace(/.$/su, "");
      if (!Object.hasOwn(signs, detail)) return words;
      return words + (index === 0 ? place : signs[detail as LeadingKey]);
    }, "")
    .replace(/(?:⌖\uFE00)+/gu, place);

/** The words with a key behind them that has to wait, too. Where it alone would wait, it is left out: it may have led on. */
export function withKey(words: string, key: LeadingKey): string {
  if (key === "Enter" && !hasWords(words)) return place;
  return key === "Enter" && words.endsWith(signs.Enter) ? words : words + signs[key];
}

export const hasWords = (unsent: string): boolean => piecesOf(unsent).some((piece) => !isSign(piece));

export const wantsPlace = (unsent: string): boolean => unsent.startsWith(place);

/** After a press on the page. */
export const placed = (unsent: string): string => (wantsPlace(unsent) ? unsent.slice(place.length) : unsent);

interface Way {
  parts: ({ text: string } | { key: PageKey })[];
  /** What goes on waiting: for a press on the page, or for the page to which Enter leads. */
  rest: string;
}

/** How what stands in the bar gets to the page: with the key that was pressed behind it, else the words alone. */
export function wayOf(unsent: string, key?: LeadingKey): Way {
  const waiting = hasWords(unsent) ? unsent : placed(unsent);
  const pieces = piecesOf(waiting);
  const stop = pieces.findIndex((piece) => piece === place || piece === signs.Enter);
  const end = stop < 0 ? pieces.length : pieces[stop] === place ? stop : stop + 1;
  const now = pieces.slice(0, end);
  const rest = pieces.slice(end).join("");
  const led = rest !== "" || keyOf(now.at(-1) ?? "") !== undefined;
  if (!key) now.splice(now.findLastIndex((piece) => !isSign(piece)) + 1);
  const parts = now.map((piece) => {
    const waited = keyOf(piece);
    return waited ? { key: waited } : { text: piece };
  });
  return { parts: key && !led ? [...parts, { key }] : parts, rest };
}
