/** Text that the reader has selected in one message of a Bot. */
export interface Selected {
  text: string;
  range: Range;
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

/** What can be quoted of the page now; the same record as before for the same selection. */
export function selectedIn(scope: Element | null, before?: Selected): Selected | undefined {
  const selection = getSelection();
  if (!scope || !selection || selection.isCollapsed) return undefined;
  const message = elementOf(selection.anchorNode)?.closest("[data-quotable]");
  if (!message?.contains(elementOf(selection.focusNode)) || !scope.contains(message)) return undefined;
  const range = rangeNow()!;
  const ends = [range.startContainer, range.endContainer];
  if (ends.some((end) => elementOf(end)?.closest(controls))) return undefined;
  const text = String(selection).trim();
  if (text === "") return undefined;
  return before?.text === text && sameRange(before.range, range) ? before : { text, range };
}
