import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from "react";

const nearEnd = 80;

export interface Pinned {
  scroller: RefObject<HTMLDivElement | null>;
  /** What the list follows as it grows. */
  content: RefObject<HTMLDivElement | null>;
  /** Goes to the end, and stays there. */
  pin(): void;
}

/** Keeps a list at its end until the reader leaves that. */
export function usePinned(count: number | undefined): Pinned {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const pinned = useRef(true);
  const follow = useCallback(() => {
    const list = scroller.current;
    if (list && pinned.current) list.scrollTop = list.scrollHeight;
  }, []);
  useEffect(() => {
    const list = scroller.current!;
    const look = () => {
      pinned.current = list.scrollHeight - list.scrollTop - list.clientHeight < nearEnd;
    };
    list.addEventListener("scroll", look, { passive: true });
    return () => list.removeEventListener("scroll", look);
  }, []);
  const there = count !== undefined;
  useEffect(() => {
    if (!there) return;
    const observer = new ResizeObserver(follow);
    observer.observe(content.current!);
    observer.observe(scroller.current!);
    return () => observer.disconnect();
  }, [there, follow]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a line more is a reason to follow
  useLayoutEffect(follow, [count]);
  return {
    scroller,
    content,
    pin() {
      pinned.current = true;
      follow();
    },
  };
}
