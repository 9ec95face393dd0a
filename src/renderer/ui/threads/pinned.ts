import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";

const nearEnd = 80;
const nearTop = 200;

export interface Pinned {
  scroller: RefObject<HTMLDivElement | null>;
  /** What the list follows as it grows. */
  content: RefObject<HTMLDivElement | null>;
  /** The last line that stood there when the reader left the end; nothing while they are there. */
  since?: string;
  /** Goes to the end, and stays there. */
  pin(): void;
  /** Brings a line, or a part of it, into the middle, and stays there. */
  show(line: Element | Range): void;
}

interface Followed {
  /** How many lines there are; nothing before they are read. */
  count?: number;
  /** Name the first and the last of them. */
  first?: string;
  last?: string;
  /** The reader comes to the top. */
  onTop(): void;
}

/** Keeps a list at its end until the reader leaves that, and then where the reader is. */
export function usePinned({ count, first, last, onTop }: Followed): Pinned {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const pinned = useRef(true);
  /** Where the reader was before anything changed. */
  const before = useRef({ top: 0, height: 0, room: 0 });
  const now = useRef({ last, onTop });
  now.current = { last, onTop };
  const [since, setSince] = useState<string>();
  const look = useCallback(() => {
    const { scrollTop: top, scrollHeight: height, clientHeight: room } = scroller.current!;
    before.current = { top, height, room };
  }, []);
  const follow = useCallback(() => {
    const list = scroller.current;
    if (!list || !pinned.current) return;
    list.scrollTop = list.scrollHeight;
    look();
    setSince(undefined);
  }, [look]);
  useEffect(() => {
    const list = scroller.current!;
    const hear = () => {
      const { top, height, room } = before.current;
      look();
      // What goes just before a card comes draws the list up a little.
      const grown = list.scrollHeight > height && list.scrollTop > top - nearEnd;
      // A window that becomes smaller moves the list by itself, and so does a card that comes in its full height.
      if (pinned.current && (grown || list.clientHeight !== room)) return follow();
      pinned.current = list.scrollHeight - list.scrollTop - list.clientHeight < nearEnd;
      setSince((since) => (pinned.current ? undefined : (since ?? now.current.last)));
      if (list.scrollTop < nearTop) now.current.onTop();
    };
    list.addEventListener("scroll", hear, { passive: true });
    return () => list.removeEventListener("scroll", hear);
  }, [look, follow]);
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: older lines stand above now
  useLayoutEffect(() => {
    const list = scroller.current!;
    // Further down the browser itself keeps the place.
    if (!pinned.current && before.current.top === 0)
      list.scrollTop = list.scrollHeight - before.current.height;
    look();
  }, [first]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what doesn't fill the list can't be scrolled
  useEffect(() => {
    const { scrollHeight, clientHeight } = scroller.current!;
    if (there && scrollHeight <= clientHeight) now.current.onTop();
  }, [count, first]);
  return {
    scroller,
    content,
    since,
    pin() {
      pinned.current = true;
      follow();
    },
    show(line) {
      pinned.current = false;
      const list = scroller.current!;
      const [part, room] = [line.getBoundingClientRect(), list.getBoundingClientRect()];
      list.scrollTop += part.top - room.top - (room.height - part.height) / 2;
    },
  };
}
