/*
 * Offers a small toolbar beside text selected in a quotable message and hands that text to
 * `onQuote`, by click or by shortcut. One effect turns pointer, key and selection events into
 * `shown`, with the running press and the dismissed range kept in its own variables so that
 * changing them draws nothing. A second effect places the toolbar from `shown` and drops it once
 * the page no longer holds that selection. While a press lasts, selection changes are ignored, so
 * the toolbar waits for the release.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { prepareQuote } from "../../../app/model/draft.ts";
import { composing } from "../../kit/keyboard.ts";
import { commands, onMac } from "../../kit/mac.ts";
import { copyOf } from "../copying.ts";
import styles from "./QuoteSelection.module.css";
import { rangeNow, type Selected, sameRange, selectedIn } from "./selected.ts";

interface QuoteSelectionProps {
  /** The part of the page whose messages are meant. */
  scope: RefObject<HTMLElement | null>;
  label: string;
  onQuote(text: string): void;
}

/** Lets the reader quote what they have selected of an answer. */
export function QuoteSelection({ scope, label, onQuote }: QuoteSelectionProps) {
  const [shown, setShown] = useState<Selected>();
  const toolbar = useRef<HTMLDivElement>(null);
  const add = useRef(() => {});
  const take = useRef(onQuote);
  // Renewed at each render, so the listeners call the latest `onQuote` though their effect depends
  // on `scope` alone.
  take.current = onQuote;

  useEffect(() => {
    let current: Selected | undefined;
    let press: { id: number; range?: Range } | undefined;
    /** The toolbar was closed for this one. */
    let dismissed: Range | undefined;
    // Passing `current` brings the same record back for an unchanged selection, so `setShown` then
    // causes no new placing.
    const now = () => selectedIn(scope.current, current);
    const offer = (next?: Selected) => {
      // Each key moves the caret.
      if (next || current) setShown(next);
      current = next;
    };
    const dismiss = (range?: Range) => {
      dismissed = range;
      offer();
    };
    const quote = (): boolean => {
      const selected = now();
      const text = selected && prepareQuote(copyOf(selected.words).text);
      // False leaves the shortcut to others: `onKeyDown` then returns before it stops the event.
      if (!text) return false;
      dismiss(selected.range);
      take.current(text);
      return true;
    };
    add.current = quote;

    const onDown = (event: PointerEvent) => {
      if (toolbar.current?.contains(event.target as Node)) return;
      const { isPrimary, button, pointerId: id } = event;
      // The range from before the press is kept, as `onUp` needs it to tell a new selection from
      // one that merely stayed.
      press = isPrimary && button === 0 ? { id, range: rangeNow() } : undefined;
      dismiss();
    };
    const onUp = ({ pointerId }: PointerEvent) => {
      if (press?.id !== pointerId) return;
      const { range } = press;
      press = undefined;
      const next = now();
      // A press that left the old selection as it was closes the toolbar and remembers that range;
      // otherwise a late `selectionchange` would open it again.
      if (next && sameRange(next.range, range)) dismiss(next.range);
      else offer(next);
    };
    const onCancel = ({ pointerId }: PointerEvent) => {
      if (press?.id !== pointerId) return;
      press = undefined;
      offer();
    };
    const onSelect = () => {
      if (press) return;
      const next = now();
      if (next && sameRange(next.range, dismissed)) return;
      dismissed = undefined;
      offer(next);
    };
    const onBlur = () => {
      // The release may never arrive once the window has lost focus, and a press left open would
      // make `onSelect` ignore everything.
      if (!press) return;
      press = undefined;
      offer(now());
    };
    const onKeyDown = (event: KeyboardEvent) => {
      const closes = event.key === "Escape" && current && !event.defaultPrevented && !composing(event);
      if (closes) dismiss(current!.range);
      else if (!commands(event, "l") || !quote()) return;
      event.preventDefault();
      event.stopPropagation();
    };

    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    addEventListener("pointerdown", onDown, options);
    addEventListener("pointerup", onUp, options);
    addEventListener("pointercancel", onCancel, options);
    addEventListener("keydown", onKeyDown, options);
    // Without `capture`, since `blur` does not bubble: this hears the window's own blur and not
    // that of each element in it.
    addEventListener("blur", onBlur, { signal: ending.signal });
    document.addEventListener("selectionchange", onSelect, options);
    offer(now());
    return () => {
      ending.abort();
      setShown(undefined);
    };
  }, [scope]);

  useLayoutEffect(() => {
    if (!shown) return;
    const place = () => placeBy(toolbar.current!, shown.words, scope.current!);
    let frame = 0;
    const placeSoon = () => {
      // Many scroll events share one frame; the callback sets `frame` back to 0 so that the next
      // event can ask again.
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        place();
      });
    };
    // A message that is drawn anew takes its selection along.
    const observer = new MutationObserver(() => {
      if (!selectedIn(scope.current, shown)) setShown(undefined);
    });
    observer.observe(document.body, { childList: true, subtree: true });
    // Scrolling of inner elements does not bubble, so it reaches the window only while capturing.
    addEventListener("scroll", placeSoon, true);
    addEventListener("resize", placeSoon);
    place();
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
      removeEventListener("scroll", placeSoon, true);
      removeEventListener("resize", placeSoon);
    };
  }, [shown, scope]);

  if (!shown) return null;
  return createPortal(
    <div
      ref={toolbar}
      className={styles.toolbar}
      role="toolbar"
      aria-label="选中的文字"
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
    >
      <button type="button" aria-keyshortcuts={onMac ? "Meta+L" : "Control+L"} onClick={() => add.current()}>
        {label}
        <kbd>{onMac ? "⌘L" : "Ctrl+L"}</kbd>
      </button>
    </div>,
    document.body,
  );
}

const apart = 8;

/** Above the selection, or else below; out of sight while the selection is. */
function placeBy(toolbar: HTMLElement, range: Range, scope: HTMLElement): void {
  const box = range.getBoundingClientRect();
  const around = scope.getBoundingClientRect();
  const top = scope.querySelector("header")?.getBoundingClientRect().bottom ?? around.top;
  const field = scope.querySelector("[role=textbox]")?.closest("[data-composer]");
  // With `||`, a missing field and one whose top is 0 both fall back to the lower edge of the
  // scope.
  const bottom = field?.getBoundingClientRect().top || around.bottom;
  const { offsetWidth: width, offsetHeight: height } = toolbar;
  const gone = (box.width === 0 && box.height === 0) || box.bottom <= top || box.top >= bottom;
  toolbar.style.visibility = gone ? "hidden" : "";
  const x = Math.max(around.left + apart, box.left + (box.width - width) / 2);
  // With a selection from 150 to 170, a toolbar 32 high and `top` at 120, this gives 150 - 8 - 32
  // = 110; that is less than 120, so the toolbar goes below, at 178.
  const above = box.top - apart - height;
  toolbar.style.left = `${Math.min(x, around.right - apart - width)}px`;
  toolbar.style.top = `${above >= top ? above : box.bottom + apart}px`;
}
