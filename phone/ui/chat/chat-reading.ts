import { useLayoutEffect, useRef, useState } from "react";
import { createChapters } from "../../../src/renderer/ui/message/list/pieces.ts";
import { type KeptPlace, keepPlace } from "../../../src/renderer/ui/message/list/scroll-place.ts";
import { keepSight, type Sight } from "../../../src/renderer/ui/message/list/sight.ts";
import { rangesOf } from "../../../src/renderer/ui/message/matches.ts";
import type { Row } from "./rows.ts";

/** Follows what the reader does with a chat's lines, from their end on; near the first one asks for `earlier` ones. */
export function useReading(rows: readonly Row[], earlier: () => void) {
  const scroller = useRef<HTMLDivElement>(null);
  const book = useRef<HTMLDivElement>(null);
  const place = useRef<KeptPlace>(undefined);
  const sight = useRef<Sight>(undefined);
  const [away, setAway] = useState(false);
  const [chaptersOf] = useState(() => createChapters<Row>(innerHeight));
  const chapters = chaptersOf(rows);
  const latest = useRef(earlier);
  latest.current = earlier;

  useLayoutEffect(() => {
    const seeing = keepSight(scroller.current!, book.current!);
    const keeping = keepPlace(scroller.current!, book.current!, {
      onLook: seeing.look,
      onFollow: (following) => setAway(!following),
      onTop: () => latest.current(),
    });
    place.current = keeping;
    sight.current = seeing;
    return () => {
      seeing.end();
      keeping.end();
    };
  }, []);

  /** Whoever sends a message wants to see it. */
  const last = rows.at(-1)?.line;
  const sent = last?.role === "user" && last.id === last.nonce ? last.id : undefined;
  useLayoutEffect(() => {
    if (sent !== undefined) place.current?.follow();
  }, [sent]);

  return {
    scroller,
    book,
    sight,
    chapters,
    away,
    toEnd: () => place.current?.follow(true),
    /** Leads to a line, which comes to stand in the middle; of one that is higher than the screen, these words. */
    show(id: string, words = ""): void {
      const section = chapters
        .flatMap(({ items }) => items)
        .find(({ items }) => items.some(({ line }) => line.id === id));
      const list = scroller.current!;
      const part = list.querySelector<HTMLElement>(`[data-part="${section?.key}"]`);
      if (part) sight.current?.bring(part);
      const line = list.querySelector<HTMLElement>(`[data-line="${CSS.escape(id)}"]`);
      if (!line) return;
      const above = (list.clientHeight - line.offsetHeight) / 2;
      const found = above < 24 ? rangesOf(line, words)[0]?.getBoundingClientRect() : undefined;
      const top = found
        ? list.clientHeight / 2 - (found.top - line.getBoundingClientRect().top)
        : Math.max(24, above);
      place.current?.go({ key: line.dataset.row!, top }, true);
    },
  };
}
