import { useLayoutEffect, useRef } from "react";
import type { Arrangement } from "./arrange.ts";
import { type Places, play } from "./flip.ts";

/** Lets entries glide when one was pinned or unpinned here; the answer takes where they stood before. */
export function useMoves(list: { current: HTMLElement | null }, { pins }: Arrangement) {
  const before = useRef<Places>(undefined);
  const pinned = pins.join("|");
  // biome-ignore lint/correctness/useExhaustiveDependencies: it plays when the pins have changed
  useLayoutEffect(() => {
    const places = before.current;
    before.current = undefined;
    if (places) play(list.current, places);
  }, [pinned]);
  return before;
}
