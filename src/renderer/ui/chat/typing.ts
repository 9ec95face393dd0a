import { useEffect, useRef } from "react";
import { writes } from "../kit/keyboard.ts";
import { meansDraft } from "../kit/writing.ts";
import type { View } from "./view.ts";

const controls = "a, button, [role^=menuitem]";

/** They go by keys from one control to the next, and find the focus where they left it. */
let walks = false;

/** Neither a field nor anything in a layer above the page; buttons, links and what is only read have no use for letters. */
const idle = (focused: Element | null): boolean =>
  !focused ||
  focused === document.body ||
  focused.matches(":is(div, li)[tabindex='-1']:not([role])") ||
  (focused.matches("a, button:not([aria-haspopup][aria-expanded=true])") &&
    !focused.closest("[role=dialog], [role=alertdialog]"));

const isThread = (target: EventTarget): boolean =>
  target instanceof Element && target.matches("aside:has([data-answer])");

/** The draft, or the field of a thread that lies over it: nobody writes in what they don't see. */
function fieldIn(screen: Element | null): HTMLElement | null | undefined {
  const draft = screen?.querySelector<HTMLElement>("[role=textbox]");
  if (!draft) return undefined;
  const { left, top, width, height } = draft.getBoundingClientRect();
  // A chat that is just coming in is not there yet.
  const there = document.elementFromPoint(left + width / 2, top + height / 2);
  return there === null || draft.contains(there)
    ? draft
    : there.closest("aside")?.querySelector<HTMLElement>("[data-answer]");
}

/**
 * Brings the keys back to the draft when a press has left them with nothing that takes text: nobody looks where the
 * focus is before they write on. An input method needs it there before the first letter, hence at the press. From
 * the draft, the keys for whole pages still move the list.
 */
export function useTyping(view: View | undefined) {
  const screen = useRef<HTMLElement>(null);
  useEffect(() => {
    const write = () => {
      if (!meansDraft() || !idle(document.activeElement)) return;
      const field = fieldIn(screen.current);
      if (!field) return;
      field.focus({ preventScroll: true });
      // A narrow window may show the list alone, and hides the draft.
      if (document.activeElement !== field) return;
      // Nobody remembers that they had chosen something there: it must not be written over.
      getSelection()?.collapseToEnd();
    };
    const onClick = (event: MouseEvent) => {
      const pressed = event.target as Element;
      const byMouse = event instanceof PointerEvent && event.pointerType === "mouse";
      // What closed a layer has gone with it, or is fading out. What has gone from a thread was answered there.
      const gone = !pressed.isConnected && !event.composedPath().some(isThread);
      const here = screen.current?.contains(pressed) || gone || pressed.closest("[inert]");
      const inside = byMouse && here && getSelection()?.isCollapsed;
      // Whoever opens the chat that is open wants to write there, as in any other.
      if (inside || pressed.closest("[data-list] [aria-current]")) write();
      // A press by the space bar comes behind its key.
      else if (event.detail === 0) setTimeout(back);
    };
    const onPointerDown = () => {
      walks = false;
    };
    /** Hears also of keys that go no further. */
    const onAnyKey = (event: KeyboardEvent) => {
      const { key, target } = event;
      if (key !== "Escape" && (target as Element).matches(controls)) walks = true;
      // The next letter may come before this key is let go. One that is spent writes nothing in the draft.
      if (key === "Enter" || key === "Escape") setTimeout(() => event.defaultPrevented && back());
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (writes(event)) return write();
      if (event.key !== "PageUp" && event.key !== "PageDown") return;
      const field = event.target as Element;
      if (!field.matches("[role=textbox]") || field.scrollHeight > field.clientHeight) return;
      event.preventDefault();
      view?.list?.turn(event.key === "PageDown");
    };
    // A key may close what had the focus. What was opened by a press leaves it on a button, where nobody looks for it.
    const back = () => {
      const focused = document.activeElement;
      const nowhere = focused === document.body || (!walks && focused?.matches(controls));
      if (nowhere && getSelection()?.isCollapsed) write();
    };
    // Tab leads past the last control, and on to the first.
    const onKeyUp = ({ key }: KeyboardEvent) => {
      if (key !== "Tab" && key !== "Shift") back();
    };
    const ending = new AbortController();
    const early = { capture: true, signal: ending.signal };
    window.addEventListener("pointerdown", onPointerDown, early);
    window.addEventListener("keydown", onAnyKey, early);
    window.addEventListener("click", onClick, { signal: ending.signal });
    window.addEventListener("keydown", onKeyDown, { signal: ending.signal });
    window.addEventListener("keyup", onKeyUp, { signal: ending.signal });
    return () => ending.abort();
  }, [view]);
  return screen;
}
