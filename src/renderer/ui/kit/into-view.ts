import { type RefObject, useEffect } from "react";

/** The `ref` of what is to be seen as soon as it stands there. */
export const intoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: "nearest" });

/** So much of what was in sight stays there. */
const lap = 40;

/**
 * Leads to what lies beyond the edge of its list, a window at a time, so that nothing on the way there is passed over.
 * Tells whether it lay there.
 */
export function approach(element: Element): boolean {
  let list = element.parentElement;
  while (list && !/auto|scroll/.test(getComputedStyle(list).overflowY)) list = list.parentElement;
  if (!list) return false;
  const { top, bottom } = element.getBoundingClientRect();
  const sight = list.getBoundingClientRect();
  if (top < sight.bottom && bottom > sight.top) return false;
  const { scrollTop, clientHeight } = list;
  list.scrollBy({ top: (top < sight.bottom ? -1 : 1) * (clientHeight - lap), behavior: "instant" });
  return list.scrollTop !== scrollTop;
}

const lookMs = 120;
const markedMs = 1800;

/** With any of these the person goes where they want. */
const ownWays = ["wheel", "pointerdown", "keydown"] as const;

/**
 * Leads to a group of settings as soon as it stands in the area, and marks it for a moment. What comes above it meanwhile
 * doesn't push it out of view.
 */
export function useGroupInView(area: RefObject<HTMLElement | null>, id: string | undefined): void {
  useEffect(() => {
    if (id === undefined) return;
    let group: HTMLElement | undefined;
    let place: number | undefined;
    const looking = setInterval(() => {
      const found = area.current?.querySelector<HTMLElement>(`[data-section="${CSS.escape(id)}"]`);
      if (!found || (found === group && found.offsetTop === place)) return;
      group?.removeAttribute("data-focused");
      found.setAttribute("data-focused", "");
      found.scrollIntoView({ block: "center", behavior: "smooth" });
      [group, place] = [found, found.offsetTop];
    }, lookMs);
    const stay = () => clearInterval(looking);
    for (const way of ownWays) addEventListener(way, stay, { capture: true, passive: true });
    const end = () => {
      stay();
      group?.removeAttribute("data-focused");
      for (const way of ownWays) removeEventListener(way, stay, { capture: true });
    };
    const rest = setTimeout(end, lookMs + markedMs);
    return () => {
      clearTimeout(rest);
      end();
    };
  }, [area, id]);
}
