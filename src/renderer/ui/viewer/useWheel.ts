import { type RefObject, useEffect, useRef } from "react";
import type { View } from "./useView.ts";

const speed = 0.0015;
/** A pinch on a trackpad comes as a wheel with Ctrl. */
const pinch = 6 * speed;
const line = 16;
/** How far a swipe goes until it moves one item, and the rest that ends it. */
const swipes = 60;
const rests = 220;

interface Wheel {
  view: View;
  several: boolean;
  onStep(step: 1 | -1): void;
}

/** The wheel zooms a picture, moves an enlarged one aside, and otherwise swipes from item to item. */
export function useWheel(root: RefObject<HTMLElement | null>, wheel: Wheel): void {
  const latest = useRef(wheel);
  latest.current = wheel;
  useEffect(() => {
    const place = root.current!;
    let sum = 0;
    let locked = false;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const swipe = (by: number) => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        sum = 0;
        locked = false;
      }, rests);
      if (locked) return;
      sum += by;
      locked = Math.abs(sum) > swipes;
      if (locked) latest.current.onStep(sum > 0 ? 1 : -1);
    };

    const turn = (event: WheelEvent) => {
      const { view, several } = latest.current;
      const unit = event.deltaMode === 1 ? line : event.deltaMode === 2 ? place.clientHeight : 1;
      const [x, y] = [event.deltaX * unit, event.deltaY * unit];
      const strip = event.target instanceof Element && event.target.closest("[data-strip]");
      if (event.target instanceof Element && event.target.closest("textarea, [data-waiting]")) return;
      event.preventDefault();
      if (strip) strip.scrollLeft += Math.abs(x) > Math.abs(y) ? x : y;
      else if (Math.abs(x) <= Math.abs(y) || event.ctrlKey)
        view.zoomAt(
          view.state.scale * Math.exp(-y * (event.ctrlKey ? pinch : speed)),
          event.clientX,
          event.clientY,
        );
      else if (view.state.scale > 1) view.pan(-x, 0);
      else if (several) swipe(x);
    };
    place.addEventListener("wheel", turn, { passive: false });
    return () => {
      place.removeEventListener("wheel", turn);
      clearTimeout(timer);
    };
  }, [root]);
}
