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

/**
 * Of a card that is taller than the window a chat shows the end: its buttons, and not what they allow. Whoever agrees
 * before its beginning was in sight is led there instead, as the function beside the card's `ref` tells. Not for what one
 * chooses from: another choice would slide under the pointer, and a second press take that.
 */
export function useBeginning(asked?: unknown): [card: RefObject<HTMLElement | null>, leads: () => boolean] {
  const card = useRef<HTMLElement>(null);
  const seen = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is asked for anew has to be seen anew
  useEffect(() => {
    seen.current = false;
    const observer = new IntersectionObserver(
      (sights) => {
        seen.current ||= sights.some(({ isIntersecting }) => isIntersecting);
      },
      { threshold: 0.9 },
    );
    observer.observe(card.current!.firstElementChild!);
    return () => observer.disconnect();
  }, [asked]);
  const leads = () => {
    if (seen.current) return false;
    seen.current = true;
    return bring(card.current!, "start");
  };
  return [card, leads];
}
