import { useEffect, useReducer, useRef, useState } from "react";
import type { Face } from "../../app/model/live.ts";

const dwellMs = 800;

/** The face to show for the one that is wanted: a sentence stays long enough to be read. */
export function useSteady(want: Face): Face {
  const [{ text, since }, show] = useState(() => ({ text: want.text, since: Date.now() }));
  const wanted = useRef(want);
  const shown = useRef(want);
  wanted.current = want;
  if (want.text === text) shown.current = want;

  useEffect(() => {
    if (want.text === text) return;
    const change = () => show({ text: wanted.current.text, since: Date.now() });
    const timer = setTimeout(change, Math.max(0, since + dwellMs - Date.now()));
    return () => clearTimeout(timer);
  }, [want.text, text, since]);
  return shown.current;
}

/** Draws its component again just after the first of these times that is still to come. */
export function useClock(times: readonly (number | undefined)[]): void {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const now = Date.now();
  const next = Math.min(...times.filter((time): time is number => !!time && time > now));
  useEffect(() => {
    if (!Number.isFinite(next)) return;
    const timer = setTimeout(draw, next + 20 - Date.now());
    return () => clearTimeout(timer);
  }, [next]);
}
