import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { flash } from "../kit/flash.ts";
import type { Chapter } from "../message/list/pieces.ts";
import { type Anchor, type KeptPlace, keepPlace } from "../message/list/scroll-place.ts";
import { keepSight, type Sight } from "../message/list/sight.ts";
import type { Row } from "./rows.ts";
import { stepIntoSight } from "./stepping.ts";
import { useView } from "./view.ts";

interface ChatReading {
  scroller: RefObject<HTMLDivElement | null>;
  /** Holds the chapters. */
  book: RefObject<HTMLDivElement | null>;
  sight: RefObject<Sight | undefined>;
  /** The last row when the reader left the end; nothing while they follow it. */
  since: string | undefined;
  /** Leads to the end, but first back to where a jump began. */
  toEnd(): void;
}

/** How far below the list's edge a line comes to stand: in the middle, or so that the wanted part is in view. */
function topFor(line: HTMLElement, room: number, wanted?: Range): number {
  const top = Math.max(24, (room - line.offsetHeight) / 2);
  if (!wanted) return top;
  const part = wanted.getBoundingClientRect();
  const [from, to] = [part.top, part.bottom].map((edge) => edge - line.getBoundingClientRect().top);
  return top + to! > room - 24 ? (room - from! - to!) / 2 : top;
}

/** Brings a part of a wide table or of code from beyond its side edge. */
function pullIn(part: Range, line: HTMLElement): void {
  for (let box = part.startContainer.parentElement; box && box !== line; box = box.parentElement) {
    if (box.scrollWidth <= box.clientWidth) continue;
    const [{ left, right, width }, edge] = [part.getBoundingClientRect(), box.getBoundingClientRect()];
    if (left < edge.left || right > edge.right) box.scrollLeft += left - edge.left - (edge.width - width) / 2;
  }
}

/** Follows what the reader does with a list, from `start` or else from its end on. */
export function useReading(
  rows: readonly Row[],
  chapters: readonly Chapter[],
  { start, onLeave }: { start?: Anchor; onLeave(at?: Anchor): void },
): ChatReading {
  const view = useView();
  const [since, setSince] = useState<string>();
  const scroller = useRef<HTMLDivElement>(null);
  const book = useRef<HTMLDivElement>(null);
  const place = useRef<KeptPlace>(undefined);
  const sight = useRef<Sight>(undefined);
  /** Where the reader was when they followed a quote. */
  const back = useRef<Anchor>(undefined);
  const latest = useRef({ rows, chapters, onLeave });
  latest.current = { rows, chapters, onLeave };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list belongs to one visit
  useLayoutEffect(() => {
    const { chat, store } = view;
    const list = scroller.current!;
    let fetching = false;
    const earlier = async () => {
      if (fetching || !store.hasEarlier(chat)) return;
      fetching = true;
      await store.loadEarlier(chat);
      fetching = false;
    };
    const seeing = keepSight(list, book.current!);
    const keeping = keepPlace(list, book.current!, {
      start,
      onLook: seeing.look,
      onTop: earlier,
      onFollow: (following) => setSince(following ? undefined : (latest.current.rows.at(-1)?.key ?? "")),
    });
    const endSteps = stepIntoSight(list, book.current!);
    place.current = keeping;
    sight.current = seeing;
    view.list = {
      get following() {
        return keeping.following;
      },
      follow: keeping.follow,
      turn: keeping.turn,
      show(line, { smooth = false, back: leadsBack = false, quiet = false, part } = {}) {
        const sections = latest.current.chapters.flatMap(({ items }) => items);
        const key = sections.find(({ items }) => items.some((row) => row.line.id === line))?.key;
        const section = list.querySelector<HTMLElement>(`[data-part="${key}"]`);
        if (section) seeing.bring(section);
        const element = list.querySelector<HTMLElement>(`[data-line="${CSS.escape(line)}"]`);
        if (!element) return undefined;
        // Nobody sees the line beneath a hotel's page.
        view.set({ page: undefined });
        if (leadsBack) back.current = keeping.reads;
        const wanted = part?.(element);
        if (wanted) pullIn(wanted, element);
        keeping.go({ key: element.dataset.row!, top: topFor(element, list.clientHeight, wanted) }, smooth);
        if (!quiet) flash(element);
        return element;
      },
    };
    return () => {
      latest.current.onLeave(keeping.reads);
      place.current = undefined;
      view.list = undefined;
      endSteps();
      seeing.end();
      keeping.end();
    };
  }, []);

  /** Whoever sends a message wants to see it. */
  const last = rows.at(-1);
  const sent = last?.line.role === "user" && last.line.send ? last.key : undefined;
  const sentBefore = useRef(sent);
  useLayoutEffect(() => {
    if (sent !== undefined && sent !== sentBefore.current) place.current?.follow();
    sentBefore.current = sent;
  }, [sent]);

  const toEnd = () => {
    const [list, point] = [place.current!, back.current];
    back.current = undefined;
    if (point && Math.abs(list.distance(point)) > 40) list.go(point, true);
    else list.follow(true);
  };

  return { scroller, book, sight, since, toEnd };
}
