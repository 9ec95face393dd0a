import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { isDrawn } from "../../../app/model/roles.ts";
import { isMessage } from "../../../app/model/written.ts";
import { lies } from "../../kit/layers.ts";
import { isWriting } from "../../kit/writing.ts";
import { useView, useViewState, type View } from "../view.ts";

/** Puts a message among the chosen ones, or takes it away. */
function toggle({ chat, store, get, set }: View, id: string): void {
  const { selection } = get();
  if (!selection || !store.snapshot().lines[chat]?.some((line) => line.id === id && isMessage(line))) return;
  set({ selection: selection.includes(id) ? selection.filter((other) => other !== id) : [...selection, id] });
}

/** Chooses all messages from one to another. */
function extend({ chat, store, get, set }: View, from: string | undefined, to: string): void {
  const { lines, hiddenLines } = store.snapshot();
  const away = new Set(hiddenLines[chat]);
  const ids = (lines[chat] ?? []).flatMap((line) =>
    isMessage(line) && isDrawn(line) && !away.has(line.id) ? line.id : [],
  );
  const ends = [ids.indexOf(from ?? to), ids.indexOf(to)].filter((place) => place >= 0);
  const between = ids.slice(Math.min(...ends), Math.max(...ends) + 1);
  set({ selection: [...new Set([...(get().selection ?? []), ...between])] });
}

/** The arrows go on from there; a pointer needs no ring. */
function focus(line: HTMLElement, focusVisible = true): void {
  line.tabIndex = -1;
  line.focus({ focusVisible });
}

const elementOf = (list: HTMLElement, id = ""): HTMLElement | null =>
  list.querySelector(`[data-line="${CSS.escape(id)}"]`);

/** The message with the focus, or else the one that was chosen last. */
const current = (list: HTMLElement, { get }: View): HTMLElement | null =>
  document.activeElement?.closest<HTMLElement>("[data-line]") ?? elementOf(list, get().selection?.at(-1));

/** The message beside that one, or else the last one in view. */
function neighbour(list: HTMLElement, from: HTMLElement | null, down: boolean): HTMLElement | undefined {
  const lines = Array.from(list.querySelectorAll<HTMLElement>("[data-line]"));
  if (from) return lines[lines.indexOf(from) + (down ? 1 : -1)];
  const { bottom } = list.getBoundingClientRect();
  return lines.findLast((line) => line.getBoundingClientRect().top < bottom - 24);
}

/** While messages are being chosen: presses in the list choose, and reach nothing else; so do the arrows and Space. */
export function Chosen({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const view = useView();
  const selection = useViewState("selection");
  const choosing = selection !== undefined;
  /** The elements that look chosen, by their lines. */
  const marked = useRef(new Map<string, Element>());

  useLayoutEffect(() => {
    const list = scroller.current!;
    const now = new Set(selection);
    for (const [id, element] of marked.current) {
      if (now.has(id)) continue;
      element.removeAttribute("data-chosen");
      marked.current.delete(id);
    }
    const mark = () => {
      for (const id of now) {
        if (marked.current.has(id)) continue;
        const element = elementOf(list, id);
        element?.setAttribute("data-chosen", "");
        if (element) marked.current.set(id, element);
      }
    };
    mark();
    if (marked.current.size === now.size) return;
    // Some were chosen from afar, and are yet to be drawn.
    const drawing = new MutationObserver(mark);
    drawing.observe(list, { childList: true, subtree: true });
    return () => drawing.disconnect();
  }, [selection, scroller]);

  useEffect(() => {
    const list = scroller.current;
    if (!choosing || !list) return;
    const onClick = (event: MouseEvent) => {
      event.preventDefault();
      event.stopPropagation();
      const line = (event.target as Element).closest<HTMLElement>("[data-line]");
      if (!line) return;
      if (event.shiftKey) extend(view, current(list, view)?.dataset.line, line.dataset.line!);
      else toggle(view, line.dataset.line!);
      focus(line, false);
    };
    // A press with Shift, or a second one, would mark text all over the list.
    const onMouseDown = (event: MouseEvent) => {
      if ((event.target as Element).closest("[data-line]")) event.preventDefault();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      const { key } = event;
      const focused = document.activeElement as HTMLElement | null;
      if (event.defaultPrevented || view.get().over || isWriting() || lies("sheet", "question")) return;
      if (key === "ArrowUp" || key === "ArrowDown") {
        const from = current(list, view);
        const line = neighbour(list, from, key === "ArrowDown");
        if (line && event.shiftKey) extend(view, from?.dataset.line, line.dataset.line!);
        if (line) focus(line);
      } else if (key === "Tab" && !event.shiftKey && (focused === document.body || list.contains(focused))) {
        // What lies on the way can't be used now.
        document.querySelector<HTMLElement>("[data-choosing] :enabled")?.focus();
      } else if (key === " " && focused?.dataset.line) toggle(view, focused.dataset.line);
      else if (key === "Escape") view.set({ selection: undefined });
      else return;
      event.preventDefault();
    };
    list.addEventListener("click", onClick, true);
    list.addEventListener("mousedown", onMouseDown);
    addEventListener("keydown", onKeyDown);
    return () => {
      list.removeEventListener("click", onClick, true);
      list.removeEventListener("mousedown", onMouseDown);
      removeEventListener("keydown", onKeyDown);
    };
  }, [choosing, scroller, view]);
  return null;
}
