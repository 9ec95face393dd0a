import type { ChatLine } from "../../app/model/lines.ts";
import { isMessage, type Message, shownIn } from "../../app/model/written.ts";

const lowered = new WeakMap<ChatLine, string>();

/** A message as it was written and, where that differs, as it reads; files alone say nothing. */
function lower(line: Message): string {
  let text = lowered.get(line);
  if (text === undefined) {
    text = line.text && [...new Set([line.text, shownIn(line)])].join("\0").toLowerCase();
    lowered.set(line, text);
  }
  return text;
}

/** What is looked for: a Mac writes the accents in a file's name as signs of their own. */
function formsOf(words: string): string[] {
  const query = words.trim().toLowerCase();
  return query === "" ? [] : [...new Set([query.normalize("NFC"), query.normalize("NFD")])];
}

/** The ids of the messages that hold these words, oldest first. */
export function matchesIn(
  lines: readonly ChatLine[],
  hidden: readonly string[] | undefined,
  words: string,
): string[] {
  const forms = formsOf(words);
  if (forms.length === 0) return [];
  const away = new Set(hidden);
  const holds = (line: Message) => forms.some((form) => lower(line).includes(form));
  return lines.flatMap((line) => (isMessage(line) && holds(line) && !away.has(line.id) ? line.id : []));
}

/** Where the words stand in an element, as it shows them: they may be partly bold, or a link. */
export function rangesOf(element: Element, words: string): Range[] {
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
  return formsOf(words).flatMap((form) => {
    const ranges: Range[] = [];
    for (let at = text.indexOf(form); at >= 0; at = text.indexOf(form, at + form.length)) {
      const range = document.createRange();
      range.setStart(...pointOf(at, false));
      range.setEnd(...pointOf(at + form.length, true));
      ranges.push(range);
    }
    return ranges;
  });
}
