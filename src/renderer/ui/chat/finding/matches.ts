import type { ChatLine } from "../../../app/model/lines.ts";
import { isMessage } from "../message-text.ts";

const lowered = new WeakMap<ChatLine, string>();

function lower(line: ChatLine & { text: string }): string {
  let text = lowered.get(line);
  if (text === undefined) {
    text = line.text.toLowerCase();
    lowered.set(line, text);
  }
  return text;
}

/** The ids of the messages that hold these words, oldest first. */
export function matchesIn(
  lines: readonly ChatLine[],
  hidden: readonly string[] | undefined,
  words: string,
): string[] {
  const query = words.trim().toLowerCase();
  if (query === "") return [];
  const away = new Set(hidden);
  return lines.flatMap((line) =>
    isMessage(line) && lower(line).includes(query) && !away.has(line.id) ? line.id : [],
  );
}

/** Where the words stand in an element, as it shows them. */
export function rangesOf(element: Element, words: string): Range[] {
  const query = words.trim().toLowerCase();
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const ranges: Range[] = [];
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const text = (node as Text).data.toLowerCase();
    for (let at = text.indexOf(query); at >= 0; at = text.indexOf(query, at + query.length)) {
      const range = document.createRange();
      // Some capitals are longer than their small letters.
      const end = Math.min(at + query.length, (node as Text).length);
      range.setStart(node, Math.min(at, end));
      range.setEnd(node, end);
      ranges.push(range);
    }
  }
  return ranges;
}
