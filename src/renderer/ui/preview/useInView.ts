import { type RefObject, useLayoutEffect, useState } from "react";

export const rowHeight = 28;
/** Rows, and columns, that come and go together: most steps of a scrolling draw nothing. */
const [rowGroup, columnGroup] = [4, 6];
/** Rows that stand ready above and below; of columns, one is enough. */
const ready = 8;

/** Further down, browsers draw beside the place that is meant, and soon nothing at all. */
const tallest = 2 ** 24;

export const groundHeight = (count: number): number => Math.min(count * rowHeight, tallest);

/** The rows of a table that is taller than its ground pass by so much faster. */
export const paceOf = (count: number, seen: number): number =>
  Math.max(1, (count * rowHeight - seen) / (tallest - seen));

/** The first of what is drawn, and the first behind it. */
interface InView {
  top: number;
  bottom: number;
  left: number;
  right: number;
  /** How far the rows are ahead of the ground. */
  ahead: number;
}

/** The cells of a table that can be seen in a place, of `count` rows and columns that begin at `starts`. */
export function useInView(
  place: RefObject<HTMLElement | null>,
  count: number,
  starts: readonly number[],
): InView {
  const [view, setView] = useState<InView>({ top: 0, bottom: 0, left: 0, right: 0, ahead: 0 });
  useLayoutEffect(() => {
    const scroller = place.current!;
    const look = () => {
      const { scrollTop, scrollLeft, clientHeight, clientWidth } = scroller;
      const above = scrollTop * paceOf(count, clientHeight);
      const at = (start: number) => starts.findLastIndex((other) => other <= start);
      const next: InView = {
        top: Math.max(0, down(above / rowHeight - ready, rowGroup)),
        bottom: down((above + clientHeight) / rowHeight + ready, rowGroup) + rowGroup,
        left: Math.max(0, down(at(scrollLeft) - 1, columnGroup)),
        right: down(at(scrollLeft + clientWidth) + 1, columnGroup) + columnGroup,
        ahead: Math.round(above - scrollTop),
      };
      setView((now) => (isSame(now, next) ? now : next));
    };
    look();
    const resized = new ResizeObserver(look);
    resized.observe(scroller);
    scroller.addEventListener("scroll", look, { passive: true });
    return () => {
      resized.disconnect();
      scroller.removeEventListener("scroll", look);
    };
  }, [place, count, starts]);
  // Another sheet of the workbook may be smaller.
  return {
    ...view,
    bottom: Math.min(view.bottom, count),
    right: Math.min(view.right, starts.length),
  };
}

const down = (value: number, step: number): number => Math.floor(value / step) * step;

const isSame = (one: InView, other: InView): boolean =>
  one.top === other.top &&
  one.bottom === other.bottom &&
  one.left === other.left &&
  one.right === other.right &&
  one.ahead === other.ahead;
