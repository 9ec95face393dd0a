import { useEffect, useRef } from "react";
import type { View } from "./view.ts";

/** Letters, and what is pasted. */
const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1 && key !== " " && !altKey;

/**
 * Brings the keys back to the draft when a press on the conversation has left them with nothing: nobody looks where
 * the focus is before they write on. An input method needs it there before the first letter, hence at the press. From
 * the draft, the keys for whole pages still move the list.
 */
export function useTyping(view: View | undefined) {
  const screen = useRef<HTMLElement>(null);
  useEffect(() => {
    const draft = () => screen.current?.querySelector<HTMLElement>("[role=textbox]");
    const write = () => {
      if (document.activeElement !== document.body) return;
      draft()?.focus({ preventScroll: true });
      getSelection()?.modify("move", "forward", "documentboundary");
    };
    const onClick = (event: MouseEvent) => {
      const byMouse = event instanceof PointerEvent && event.pointerType === "mouse";
      if (byMouse && screen.current?.contains(event.target as Node) && getSelection()?.isCollapsed) write();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (writes(event)) return write();
      const field = draft();
      const pages = event.key === "PageUp" || event.key === "PageDown";
      if (!pages || !field || event.target !== field || field.scrollHeight > field.clientHeight) return;
      event.preventDefault();
      view?.list?.turn(event.key === "PageDown");
    };
    const ending = new AbortController();
    window.addEventListener("click", onClick, { signal: ending.signal });
    window.addEventListener("keydown", onKeyDown, { signal: ending.signal });
    return () => ending.abort();
  }, [view]);
  return screen;
}
