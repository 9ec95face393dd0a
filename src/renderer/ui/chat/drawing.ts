import { startTransition } from "react";
import { flushSync } from "react-dom";

/** Draws what is out of sight when the page has nothing else to do: the last added first, what comes near at once. */
export interface Drawing {
  /** `draw` runs once. Answers what to call when it has taken effect, or is no longer wanted. */
  add(key: number, element: Element, draw: () => void): () => void;
  /** Draws it now, if it still waits. */
  bring(key: number): void;
  end(): void;
}

export function drawWhenIdle(scroller: Element): Drawing {
  const waiting = new Map<number, { element: Element; draw: () => void }>();
  let idle: number | undefined;
  /** One piece at a time, so that none grows into a long task. */
  let underway: number | undefined;

  const next = () => {
    idle = undefined;
    const last = [...waiting.entries()].at(-1);
    if (!last || underway !== undefined) return;
    underway = last[0];
    startTransition(last[1].draw);
  };

  const soon = () => {
    if (waiting.size > 0 && underway === undefined) idle ??= requestIdleCallback(next, { timeout: 1000 });
  };

  const near = new IntersectionObserver(
    (entries) => {
      const seen = new Set(entries.filter((entry) => entry.isIntersecting).map(({ target }) => target));
      for (const { element, draw } of waiting.values()) if (seen.has(element)) draw();
    },
    { root: scroller, rootMargin: "100% 0px" },
  );

  return {
    add(key, element, draw) {
      waiting.set(key, { element, draw });
      near.observe(element);
      soon();
      return () => {
        waiting.delete(key);
        near.unobserve(element);
        if (underway === key) underway = undefined;
        soon();
      };
    },
    bring(key) {
      const found = waiting.get(key);
      if (found) flushSync(found.draw);
    },
    end() {
      near.disconnect();
      if (idle !== undefined) cancelIdleCallback(idle);
      waiting.clear();
    },
  };
}
