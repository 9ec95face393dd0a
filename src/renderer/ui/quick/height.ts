/*
 * Watches an element with one ResizeObserver and passes its border-box height to the newest
 * callback.
 */
import { type RefCallback, useLayoutEffect, useMemo, useRef } from "react";

/** Tells an element's height at first and whenever it changes. */
export function useHeight(tell: (height: number) => void): RefCallback<HTMLElement> {
  const latest = useRef(tell);
  useLayoutEffect(() => {
    latest.current = tell;
  });
  // The ref has to stay the same function between renders; React would otherwise detach and
  // observe the element anew each time.
  return useMemo(() => {
    const observer = new ResizeObserver(([entry]) => {
      const [box] = entry?.borderBoxSize ?? [];
      if (box) latest.current(box.blockSize);
    });
    return (element) => {
      if (!element) return undefined;
      observer.observe(element);
      return () => observer.unobserve(element);
    };
  }, []);
}
