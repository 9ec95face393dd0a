import { type RefObject, useLayoutEffect, useState } from "react";
import type { Size } from "./zoom.ts";

/** How large an element is, once it has been measured. */
export function useSize(element: RefObject<HTMLElement | null>): Size | undefined {
  const [size, setSize] = useState<Size>();
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const measure = () => setSize({ width: current.clientWidth, height: current.clientHeight });
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}

/** Where the list beside the chat ends; 0 where there is none, or it takes turns with the chat. */
export function useSideEdge(): number {
  const [edge, setEdge] = useState(sideEdge);
  useLayoutEffect(() => {
    const list = document.querySelector("[data-list]");
    if (!list) return;
    const measure = () => setEdge(sideEdge());
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    return () => observer.disconnect();
  }, []);
  return edge;
}

function sideEdge(): number {
  const list = document.querySelector("[data-list]");
  if (!list || list.closest("[data-view]")) return 0;
  return Math.max(0, Math.round(list.getBoundingClientRect().right));
}
