import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";

/** Whoever is so near to the end reads the end. */
const near = 80;

/** Keeps the list at its end until the reader leaves it; another chat begins there. */
export function useEnd(list: RefObject<HTMLDivElement | null>, chat: string | undefined) {
  const pinned = useRef(true);
  const last = useRef(0);
  const [away, setAway] = useState(false);

  const toEnd = useCallback(() => {
    const box = list.current;
    if (pinned.current && box) box.scrollTop = box.scrollHeight;
  }, [list]);

  useLayoutEffect(() => {
    const box = list.current;
    if (!box || chat === undefined) return;
    pinned.current = true;
    setAway(false);
    toEnd();
    // Whatever grows: the lines, a reply, the composer, the keyboard.
    const observer = new ResizeObserver(toEnd);
    observer.observe(box);
    observer.observe(box.firstElementChild!);
    return () => observer.disconnect();
  }, [list, chat, toEnd]);

  return {
    away,
    onScroll() {
      const { scrollHeight, scrollTop, clientHeight } = list.current!;
      // What grows below the reader takes them nowhere: only going up leaves the end.
      if (scrollHeight - scrollTop - clientHeight < near) pinned.current = true;
      else if (scrollTop < last.current) pinned.current = false;
      last.current = scrollTop;
      setAway(!pinned.current);
    },
    /** The reader goes somewhere else. */
    leave() {
      pinned.current = false;
    },
    back: () => list.current?.scrollTo({ top: list.current.scrollHeight, behavior: "smooth" }),
  };
}
