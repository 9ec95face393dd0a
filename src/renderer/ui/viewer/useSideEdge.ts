import { useLayoutEffect, useState } from "react";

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
