import { type RefObject, useEffect, useRef } from "react";
import { noteMove } from "./settled.ts";

/**
 * Of a card that is taller than the window a chat shows the end: its buttons, and not what they allow. Whoever agrees
 * before its beginning was in sight is led there instead, as the function beside the card's `ref` tells.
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
    const top = () => card.current!.getBoundingClientRect().top;
    const before = top();
    card.current!.scrollIntoView({ block: "start", behavior: "instant" });
    const moved = Math.abs(top() - before) > 1;
    if (moved) noteMove();
    return moved;
  };
  return [card, leads];
}
