import { startTransition } from "react";
import { flushSync } from "react-dom";
import { isWriting } from "../../kit/writing.ts";
import { setFar } from "../markdown/near.ts";

/**
 * Decides what of a long list is drawn, and what of it costs a frame anything. A section is drawn once its chapter comes
 * near, or the person marks it, in a moment in which the page has nothing else to do; a chapter out of sight rests.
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

/** In heights of the list, beyond each of its edges. */
const nearby = 1.5;
/** A chapter is empty in the frame in which it wakes: it does so before a fast drag gets there. */
const wakes = 6;
/** Whoever writes has the page to themselves for so long after each change, with or without keys. */
const afterWritingMs = 500;
const writing = ["keydown", "beforeinput", "input", "paste"];

/** Lets chapters cost nothing while they are out of sight; they keep their height. */
function rest(chapters: readonly HTMLElement[]): void {
  // Ends what can be scrolled in them, which takes effect as they are measured: later the browser passes them over.
  for (const chapter of chapters) chapter.dataset.rests = "soon";
  const heights = chapters.map((chapter) => `${chapter.getBoundingClientRect().height}px`);
  for (const [index, chapter] of chapters.entries()) {
    chapter.style.containIntrinsicHeight = heights[index]!;
    chapter.dataset.rests = "now";
  }
}

export function keepSight(scroller: HTMLElement, chapters: HTMLElement): Sight {
  const waiting = new Map<HTMLElement, () => void>();
  let near = new Set<HTMLElement>();
  let awake = new Set<HTMLElement>();
  /** Chapters in which something was drawn, and laid out in a frame since, or went out of sight. */
  let settled = new Set<HTMLElement>();
  /** One section at a time, so that none grows into a long task. */
  let underway: HTMLElement | undefined;
  let idle: number | undefined;
  let pause: ReturnType<typeof setTimeout> | undefined;
  /** When the person last wrote. */
  let wrote = 0;

  const mayRest = (chapter: HTMLElement) =>
    !awake.has(chapter) && Array.from(chapter.children).every((section) => section.hasAttribute("data-far"));

  /** What waits in the part that the person has marked, and may copy. */
  const marked = () => {
    const selection = getSelection();
    if (selection?.isCollapsed !== false) return [];
    const range = selection.getRangeAt(0);
    return [...waiting.keys()].filter((section) => range.intersectsNode(section));
  };

  const due = () => {
    const near = [...awake].flatMap((chapter) => Array.from(chapter.children as Iterable<HTMLElement>));
    return near.findLast((section) => waiting.has(section)) ?? marked().at(-1);
  };

  const work = () => {
    idle = undefined;
    rest([...settled].filter(mayRest));
    settled = new Set();
    if (underway) return;
    underway = due();
    if (underway) startTransition(waiting.get(underway)!);
  };
  const soon = () => {
    if (pause === undefined) idle ??= requestIdleCallback(work, { timeout: 1000 });
  };
  const stop = () => {
    clearTimeout(pause);
    if (idle !== undefined) cancelIdleCallback(idle);
    idle = undefined;
  };
  const goOn = () => {
    const rest = wrote + afterWritingMs - performance.now();
    pause = rest > 0 ? setTimeout(goOn, rest) : undefined;
    soon();
  };
  const giveWay = ({ timeStamp }: Event) => {
    // Other keys lead through the list, which is to be there before them.
    if (!isWriting()) return;
    wrote = timeStamp;
    if (pause !== undefined) return;
    stop();
    pause = setTimeout(goOn, afterWritingMs);
  };
  const ending = new AbortController();
  const capture = { capture: true, signal: ending.signal };
  for (const name of writing) addEventListener(name, giveWay, capture);

  document.addEventListener("selectionchange", () => getSelection()?.isCollapsed || soon(), capture);
  document.addEventListener(
    "copy",
    () => {
      const draws = marked().map((section) => waiting.get(section)!);
      if (draws.length > 0) flushSync(() => draws.forEach((draw) => void draw()));
    },
    capture,
  );

  const restSoon = ({ parentElement }: HTMLElement) => {
    if (parentElement) settled.add(parentElement);
    soon();
  };

  const bring = (section: HTMLElement) => {
    const draw = waiting.get(section);
    if (draw) flushSync(draw);
  };

  /** Keys go on from what has the focus: however fast they come, nothing is missing beside it. */
  const onFocus = ({ target }: FocusEvent) => {
    const section = (target as Element).closest<HTMLElement>("[data-part]");
    if (!section) return;
    const waits = beside(section).filter((one) => waiting.has(one));
    // The focus may have moved while something is being drawn.
    if (waits.length > 0) queueMicrotask(() => waits.forEach(bring));
  };
  chapters.addEventListener("focusin", onFocus, { signal: ending.signal });

  return {
    bring,

    add(section, draw) {
      waiting.set(section, draw);
      soon();
      return () => {
        waiting.delete(section);
        // The next one waits for the frame that lays this one out.
        requestAnimationFrame(() => {
          if (underway === section) underway = undefined;
          restSoon(section);
        });
      };
    },

    look() {
      const { top, bottom, height } = scroller.getBoundingClientRect();
      const awakeNow = new Set(within(chapters, top - wakes * height, bottom + wakes * height));
      for (const chapter of awake) {
        if (awakeNow.has(chapter)) continue;
        settled.add(chapter);
        soon();
      }
      for (const chapter of awakeNow) chapter.removeAttribute("data-rests");
      awake = awakeNow;
      soon();
      const [from, to] = [top - nearby * height, bottom + nearby * height];
      const now = new Set(within(chapters, from, to).flatMap((chapter) => within(chapter, from, to)));

      for (const section of near) {
        if (now.has(section)) continue;
        setFar(section, true);
        restSoon(section);
      }
      for (const section of now) {
        if (section.hasAttribute("data-far")) setFar(section, false);
      }
      near = now;
      for (const section of now) {
        const box = section.getBoundingClientRect();
        if (box.bottom > top && box.top < bottom) bring(section);
      }
    },

    end() {
      ending.abort();
      stop();
      waiting.clear();
    },
  };
}

/** The sections before and behind one, also in the chapters around. */
function beside({ previousElementSibling, nextElementSibling, parentElement }: HTMLElement): HTMLElement[] {
  const before = previousElementSibling ?? parentElement?.previousElementSibling?.lastElementChild;
  const behind = nextElementSibling ?? parentElement?.nextElementSibling?.firstElementChild;
  return [before, behind].filter((section) => section instanceof HTMLElement);
}

/** The children of a box, which stand one below the other, that reach into this range of heights. */
export function within(box: HTMLElement, from: number, to: number): HTMLElement[] {
  const all = box.children as HTMLCollectionOf<HTMLElement>;
  const ends = (index: number) => all[index]!.getBoundingClientRect().bottom;
  let [low, high] = [0, all.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ends(middle) < from) low = middle + 1;
    else high = middle;
  }
  const found: HTMLElement[] = [];
  for (let index = low; index < all.length && (index === 0 || ends(index - 1) < to); index++) {
    found.push(all[index]!);
  }
  return found;
}
