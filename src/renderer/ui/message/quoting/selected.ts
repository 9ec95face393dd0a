import { copyOf } from "../copying.ts";

/** Text that the reader has selected in one message of a Bot. */
export interface Selected {
  text: string;
  /** As it was selected; three clicks end it where the next text begins. */
  range: Range;
  /** The part of it in the message. */
  words: Range;
}

export const sameRange = (one?: Range, other?: Range): boolean =>
  one !== undefined &&
  other !== undefined &&
  one.startContainer === other.startContainer &&
  one.startOffset === other.startOffset &&
  one.endContainer === other.endContainer &&
  one.endOffset === other.endOffset;

const controls = "button, input, textarea, select, [contenteditable=true], [contenteditable=plaintext-only]";

const elementOf = (node: Node | null): Element | null =>
  node instanceof Element ? node : (node?.parentElement ?? null);

/** The range that is selected in the page now. */
export function rangeNow(): Range | undefined {
  const selection = getSelection();
  return selection && selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : undefined;
}

/** The range as far as the message goes; nothing where it holds words of others. */
function within(message: Element, range: Range): Range | undefined {
  if (message.contains(range.endContainer)) return range;
  const words = range.cloneRange();
  words.setEnd(message, message.childNodes.length);
  const longer = String(getSelection()).trim().length > (message.textContent?.length ?? 0);
  return longer || copyOf(words).text.trim() !== copyOf(range).text.trim() ? undefined : words;
}

/** What can be quoted of the page now; the same record as before for the same selection. */
export function selectedIn(scope: Element | null, before?: Selected): Selected | undefined {
  const selection = getSelection();
  if (!scope || !selection || selection.isCollapsed) return undefined;
  const range = rangeNow()!;
  const message = elementOf(range.startContainer)?.closest("[data-quotable]");
  const words = message && scope.contains(message) && within(message, range);
  if (!words) return undefined;
  const ends = [words.startContainer, words.endContainer];
  if (ends.some((end) => elementOf(end)?.closest(controls))) return undefined;
  const text = String(selection).trim();
  if (text === "") return undefined;
  return before?.text === text && sameRange(before.range, range) ? before : { text, range, words };
}
