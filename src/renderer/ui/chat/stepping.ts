import { within } from "../message/list/sight.ts";

const controls = "a, button, input, textarea, select, [tabindex]";

const takesTab = (control: HTMLElement): boolean =>
  control.tabIndex >= 0 &&
  !control.matches(":disabled") &&
  control.checkVisibility({ visibilityProperty: true });

/**
 * Lets Tab step into a list at what the reader sees: the first message, or from below the last one, may be years away,
 * and so would be the reader.
 */
export function stepIntoSight(list: HTMLElement, chapters: HTMLElement): () => void {
  /** Tab was pressed outside the list, which was scrolled so far then. */
  let step: { back: boolean; from: number } | undefined;

  const onKeyDown = ({ key, shiftKey, target }: KeyboardEvent) => {
    const outside = key === "Tab" && !list.contains(target as Node);
    step = outside ? { back: shiftKey, from: list.scrollTop } : undefined;
  };
  const onFocus = (event: FocusEvent) => {
    const taken = step;
    step = undefined;
    if (!taken || !chapters.contains(event.target as Node)) return;
    // The browser has brought the far one into view.
    list.scrollTop = taken.from;
    const { top, bottom } = list.getBoundingClientRect();
    const near = within(chapters, top, bottom)
      .flatMap((chapter) => within(chapter, top, bottom))
      .flatMap((section) => Array.from(section.querySelectorAll<HTMLElement>(controls)))
      .filter(takesTab);
    const stop = taken.back
      ? near.findLast((control) => control.getBoundingClientRect().top < bottom)
      : near.find((control) => control.getBoundingClientRect().bottom > top);
    if (!stop || stop === event.target) return;
    event.stopPropagation();
    stop.focus();
  };

  const ending = new AbortController();
  addEventListener("keydown", onKeyDown, { capture: true, signal: ending.signal });
  list.addEventListener("focusin", onFocus, { capture: true, signal: ending.signal });
  return () => ending.abort();
}
