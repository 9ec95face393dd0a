import type { PageKey } from "./elements.ts";
import type { Done } from "./steps.ts";

/** Keys that lead on, as they wait in the bar among the words. */
const signs = { Tab: "⇥", Enter: "⏎" } as const;
/** What is behind it belongs where the person has yet to press. */
const place = "⌖";

export type LeadingKey = keyof typeof signs;

const keyOf = (sign: string): LeadingKey | undefined =>
  sign === signs.Tab ? "Tab" : sign === signs.Enter ? "Enter" : undefined;

/** What did not arrive, as it goes back into the bar. Nobody knows whether the first did, and so where a key has led. */
export const asUnsent = (done: readonly Pick<Done, "kind" | "detail">[]): string =>
  done
    .reduce((words, { kind, detail }, index) => {
      if (kind === "type") return words + detail;
      if (kind === "click") return words + place;
      if (detail === "Backspace") return words.replace(/[^⇥⏎⌖]$/u, "");
      if (!Object.hasOwn(signs, detail)) return words;
      return words + (index === 0 ? place : signs[detail as LeadingKey]);
    }, "")
    .replace(/⌖+/g, place);

/** The words with a key behind them that has to wait, too. Where it alone would wait, it is left out: it may have led on. */
export function withKey(words: string, key: LeadingKey): string {
  if (key === "Enter" && !hasWords(words)) return place;
  return key === "Enter" && words.endsWith(signs.Enter) ? words : words + signs[key];
}

export const hasWords = (unsent: string): boolean => /[^⇥⏎⌖]/u.test(unsent);

export const wantsPlace = (unsent: string): boolean => unsent.startsWith(place);

/** After a press on the page. */
export const placed = (unsent: string): string => (wantsPlace(unsent) ? unsent.slice(1) : unsent);

interface Way {
  parts: ({ text: string } | { key: PageKey })[];
  /** What goes on waiting: for a press on the page, or for the page to which Enter leads. */
  rest: string;
}

/** How what stands in the bar gets to the page: with the key that was pressed behind it, else the words alone. */
export function wayOf(unsent: string, key?: LeadingKey): Way {
  const waiting = hasWords(unsent) ? unsent : placed(unsent);
  const [now = ""] = /^[^⏎⌖]*⏎?/u.exec(waiting) ?? [];
  const rest = waiting.slice(now.length);
  const parts = ((key ? now : now.replace(/[⇥⏎]+$/u, "")).match(/[⇥⏎]|[^⇥⏎]+/gu) ?? []).map((part) => {
    const waited = keyOf(part);
    return waited ? { key: waited } : { text: part };
  });
  const led = rest !== "" || keyOf(now.at(-1) ?? "") !== undefined;
  return { parts: key && !led ? [...parts, { key }] : parts, rest };
}
