import type { Point } from "../kit/Menu.tsx";

const longMs = 450;
/** A finger that moves further, in pixels, presses nothing. */
const slack = 8;

/** Has the system's menu, or needs none; its pictures, its files and the buttons beside it are parts of a message. */
const apart = (target: Element): boolean =>
  target.closest("a, input, textarea, button:not([data-media], [data-file] *, [role=toolbar] *)") !== null;

/** The pressed one of a message's pictures, counted from 0. */
function pictureAt(target: Element): number | undefined {
  const picture = target.closest("[data-media]:not(:has(video))");
  const all = picture?.closest("[data-line]")?.querySelectorAll("[data-media]:not(:has(video))");
  return all && Array.from(all).indexOf(picture!);
}

/**
 * Hears where a message's menu is asked for: by a right click, by the menu key on one of its buttons, or by a finger
 * that rests on it.
 */
export function hearPresses(
  scroller: HTMLElement,
  open: (at: Point, line: string, picture?: number) => void,
): () => void {
  let resting: { at: Point; timer: ReturnType<typeof setTimeout> } | undefined;
  const lineOf = (target: EventTarget | null): string | undefined =>
    (target as Element).closest<HTMLElement>("[data-line]")?.dataset.line;

  const onMenu = (event: MouseEvent) => {
    const line = lineOf(event.target);
    if (line === undefined || apart(event.target as Element)) return;
    event.preventDefault();
    open({ x: event.clientX, y: event.clientY }, line, pictureAt(event.target as Element));
  };
  const letGo = () => {
    clearTimeout(resting?.timer);
    resting = undefined;
  };
  const onDown = ({ pointerType, clientX: x, clientY: y, target }: PointerEvent) => {
    const line = pointerType === "touch" ? lineOf(target) : undefined;
    letGo();
    if (line === undefined) return;
    const at = { x, y };
    const picture = pictureAt(target as Element);
    const timer = setTimeout(() => {
      resting = undefined;
      open(at, line, picture);
    }, longMs);
    resting = { at, timer };
  };
  const onMove = ({ clientX, clientY }: PointerEvent) => {
    if (resting && Math.hypot(clientX - resting.at.x, clientY - resting.at.y) > slack) letGo();
  };

  const ending = new AbortController();
  const options = { passive: true, signal: ending.signal };
  scroller.addEventListener("contextmenu", onMenu, { signal: ending.signal });
  scroller.addEventListener("pointerdown", onDown, options);
  scroller.addEventListener("pointermove", onMove, options);
  scroller.addEventListener("pointerup", letGo, options);
  scroller.addEventListener("pointercancel", letGo, options);
  return () => {
    letGo();
    ending.abort();
  };
}
