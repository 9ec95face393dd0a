import { type RefObject, useEffect, useRef } from "react";
import { noteMove } from "./settled.ts";

/** Brings it before the person's eyes, and tells whether it was out of them. */
export function bring(element: Element, block: ScrollLogicalPosition = "nearest"): boolean {
  const { top } = element.getBoundingClientRect();
  element.scrollIntoView({ block, behavior: "instant" });
  const moved = Math.abs(element.getBoundingClientRect().top - top) > 1;
  if (moved) noteMove();
  return moved;
}

const hundredths = Array.from({ length: 100 }, (_, at) => at / 100);

/** Nearly all of it is in sight; what is taller than the window never is, so its first lines count. */
function isSeen({ boundingClientRect: { top, height }, intersectionRect: part }: IntersectionObserverEntry) {
  const first = Math.min(height, 200);
  return Math.min(part.bottom, top + first) - part.top > 0.89 * first;
}

/**
 * Of a card that is taller than the window a chat shows the end: its buttons, and not what they allow. Whoever agrees
 * before that was in sight is led there instead, as the function beside the card's `ref` tells. It is what is chosen in the
 * card, or its beginning.
 */
export function useBeginning(asked?: unknown): [card: RefObject<HTMLElement | null>, leads: () => boolean] {
  const card = useRef<HTMLElement>(null);
  const chosen = () => card.current!.querySelector("[data-selected]");
  const seen = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is asked for anew has to be seen anew
  useEffect(() => {
    seen.current = false;
    const observer = new IntersectionObserver(
      (sights) => {
        seen.current ||= sights.some(isSeen);
      },
      { threshold: hundredths },
    );
    observer.observe(chosen() ?? card.current!.firstElementChild!);
    return () => observer.disconnect();
  }, [asked]);
  const leads = () => {
    if (seen.current) return false;
    seen.current = true;
    const row = chosen();
    return row ? bring(row, "center") : bring(card.current!, "start");
  };
  return [card, leads];
}
