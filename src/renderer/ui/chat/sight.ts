import { startTransition } from "react";
import { flushSync } from "react-dom";
import { setFar } from "../message/markdown/near.ts";

/**
 * Decides what of a long list is drawn, and what of it costs a frame anything. What is out of sight is drawn when the
 * page has nothing else to do, the last first; once it has been laid out, it rests until it comes near.
 */
export interface Sight {
  /** `draw` runs once. Answers what to call when it has taken effect, or is no longer wanted. */
  add(section: HTMLElement, draw: () => void): () => void;
  /** Draws a section now, if it still waits. */
  bring(section: HTMLElement): void;
  /** Finds out anew what is near. */
  look(): void;
  end(): void;
}

/** Lets sections that have been laid out cost nothing while they are out of sight; they keep their height. */
function rest(sections: readonly HTMLElement[]): void {
  const heights = sections.map((section) => `${section.getBoundingClientRect().height}px`);
  for (const [index, section] of sections.entries()) {
    section.style.containIntrinsicHeight = heights[index]!;
    section.setAttribute("data-rests", "");
  }
}

/** In heights of the list, beyond each of its edges. */
const nearby = 1.5;

export function keepSight(scroller: HTMLElement, sections: HTMLElement): Sight {
  const waiting = new Map<HTMLElement, () => void>();
  let near = new Set<HTMLElement>();
  /** Drawn, and laid out in a frame since. */
  let settled: HTMLElement[] = [];
  /** One section at a time, so that none grows into a long task. */
  let underway: HTMLElement | undefined;
  let idle: number | undefined;

  const work = () => {
    idle = undefined;
    rest(settled);
    settled = [];
    const next = [...waiting].at(-1);
    if (!next || underway) return;
    underway = next[0];
    startTransition(next[1]);
  };
  const soon = () => {
    idle ??= requestIdleCallback(work, { timeout: 1000 });
  };

  const bring = (section: HTMLElement) => {
    const draw = waiting.get(section);
    if (draw) flushSync(draw);
  };

  return {
    bring,

    add(section, draw) {
      waiting.set(section, draw);
      soon();
      return () => {
        waiting.delete(section);
        if (underway === section) underway = undefined;
        requestAnimationFrame(() => settled.push(section));
        soon();
      };
    },

    look() {
      const all = sections.children as HTMLCollectionOf<HTMLElement>;
      const { top, bottom, height } = scroller.getBoundingClientRect();
      const now = new Set<HTMLElement>();
      const seen: HTMLElement[] = [];
      for (let at = firstBelow(all, top - nearby * height); at < all.length; at++) {
        const section = all[at]!;
        const box = section.getBoundingClientRect();
        if (box.top > bottom + nearby * height) break;
        now.add(section);
        if (box.bottom > top && box.top < bottom) seen.push(section);
      }
      const gone = [...near].filter((section) => !now.has(section) && !waiting.has(section));
      rest(gone);
      for (const section of gone) setFar(section, true);
      for (const section of now) if (!near.has(section)) setFar(section, false);
      near = now;
      for (const section of seen) bring(section);
    },

    end() {
      if (idle !== undefined) cancelIdleCallback(idle);
      waiting.clear();
    },
  };
}

/** The first of the elements, which stand one below the other, that ends below this height. */
function firstBelow(elements: HTMLCollection, height: number): number {
  let [from, to] = [0, elements.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (elements[middle]!.getBoundingClientRect().bottom < height) from = middle + 1;
    else to = middle;
  }
  return from;
}
