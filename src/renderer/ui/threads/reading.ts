import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { type KeptPlace, keepPlace } from "../message/list/scroll-place.ts";

export interface Reading {
  scroller: RefObject<HTMLDivElement | null>;
  /** Holds the lines. */
  book: RefObject<HTMLDivElement | null>;
  /** The last line that stood there when the reader left the end; nothing while they are there. */
  since?: string;
  /** Goes to the end, and stays there. */
  follow(): void;
  /** Brings a line, or a part of it, into the middle, and stays there. */
  show(line: HTMLElement, part?: Element | Range): void;
}

interface Followed {
  /** How many lines there are; nothing before they are read. */
  count?: number;
  /** Names the last of them. */
  last?: string;
  /** The reader comes to the top. */
  onTop(): void;
}

/** Follows what the reader does with a thread, from its end on. */
export function useReading({ count, last = "", onTop }: Followed): Reading {
  const scroller = useRef<HTMLDivElement>(null);
  const book = useRef<HTMLDivElement>(null);
  const place = useRef<KeptPlace>(undefined);
  const now = useRef({ last, onTop });
  now.current = { last, onTop };
  const [since, setSince] = useState<string>();
  const there = count !== undefined;
  useLayoutEffect(() => {
    if (!there) return;
    const keeping = keepPlace(scroller.current!, book.current!, {
      onLook() {},
      onFollow: (following) => setSince(following ? undefined : now.current.last),
      onTop: () => now.current.onTop(),
    });
    place.current = keeping;
    return keeping.end;
  }, [there]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what doesn't fill the list can't be scrolled
  useEffect(() => {
    const { scrollHeight, clientHeight } = scroller.current!;
    if (there && scrollHeight <= clientHeight) now.current.onTop();
  }, [count]);
  return {
    scroller,
    book,
    since,
    follow: () => place.current?.follow(),
    show(line, part = line) {
      const [row, wanted] = [line.getBoundingClientRect(), part.getBoundingClientRect()];
      const middle = (scroller.current!.clientHeight - wanted.height) / 2;
      place.current?.go({ key: line.dataset.row!, top: middle - (wanted.top - row.top) });
    },
  };
}
