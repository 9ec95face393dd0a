import type { ChatLine } from "../../../app/model/lines.ts";
import { isMessage, type Message, shownIn } from "../message-text.ts";

const lowered = new WeakMap<ChatLine, string>();

/** A message as it was written and, where that differs, as it reads. */
function lower(line: Message): string {
  let text = lowered.get(line);
  if (text === undefined) {
    text = [...new Set([line.text, shownIn(line)])].join("\0").toLowerCase();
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

/** Where the words stand in an element, as it shows them: they may be partly bold, or a link. */
export function rangesOf(element: Element, words: string): Range[] {
  const query = words.trim().toLowerCase();
  const nodes: { node: Text; from: number }[] = [];
  let text = "";
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
    nodes.push({ node, from: text.length });
    // Some capitals are longer than their small letters.
    text += node.data.toLowerCase().slice(0, node.length).padEnd(node.length);
  }
  const pointOf = (at: number, isEnd: boolean): [Text, number] => {
    const { node, from } = nodes.findLast(({ from }) => (isEnd ? from < at : from <= at))!;
    return [node, at - from];
  };
  const ranges: Range[] = [];
  for (let at = text.indexOf(query); query && at >= 0; at = text.indexOf(query, at + query.length)) {
    const range = document.createRange();
    range.setStart(...pointOf(at, false));
    range.setEnd(...pointOf(at + query.length, true));
    ranges.push(range);
  }
  return ranges;
}
