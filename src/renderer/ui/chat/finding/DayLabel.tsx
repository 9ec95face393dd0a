import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import { dayWords } from "../../../app/model/time.ts";
import { within } from "../../message/list/sight.ts";
import { useView, useViewState } from "../view.ts";
import styles from "./DayLabel.module.css";

const shownMs = 1500;
/** Below the list's upper edge: the day is that of the line that stands there. */
const height = 72;

interface DayLabelProps {
  scroller: RefObject<HTMLElement | null>;
  book: RefObject<HTMLElement | null>;
}

/** The time of the line that reaches below this height, or of the last one before it that has a time. */
function timeAt(book: HTMLElement, edge: number): number | undefined {
  const [chapter] = within(book, edge, edge);
  const [section] = chapter ? within(chapter, edge, edge) : [];
  let time: number | undefined;
  for (const line of section?.querySelectorAll<HTMLElement>("[data-at]") ?? []) {
    time = Number(line.dataset.at);
    if (line.getBoundingClientRect().bottom >= edge) break;
  }
  return time;
}

/** Says which day is in view while the reader moves away from the end, and leads to others. */
export function DayLabel({ scroller, book }: DayLabelProps) {
  const view = useView();
  const finding = useViewState("finding");
  const [day, setDay] = useState<string>();
  const at = useRef<number>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stay = () => clearTimeout(timer.current);
  const hideSoon = useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setDay(undefined), shownMs);
  }, []);

  useEffect(() => {
    const list = scroller.current!;
    const onScroll = () => {
      if (list.scrollHeight - list.scrollTop - list.clientHeight < 80) return;
      const time = timeAt(book.current!, list.getBoundingClientRect().top + height);
      if (time === undefined) return;
      at.current = time;
      requestAnimationFrame(() => {
        // The room below may only have changed.
        if (!view.list || view.list.following) return;
        setDay(dayWords(time));
        hideSoon();
      });
    };
    // Before anybody has changed the page: what it asks for has been laid out.
    list.addEventListener("scroll", onScroll, { passive: true, capture: true });
    return () => {
      clearTimeout(timer.current);
      list.removeEventListener("scroll", onScroll, true);
    };
  }, [scroller, book, view, hideSoon]);

  if (day === undefined || finding) return null;
  return (
    <button
      type="button"
      className={styles.label}
      title="跳到某一天"
      onPointerEnter={stay}
      onPointerLeave={hideSoon}
      onClick={() => {
        stay();
        setDay(undefined);
        view.set({ over: { kind: "days", near: at.current } });
      }}
    >
      {day}
    </button>
  );
}
