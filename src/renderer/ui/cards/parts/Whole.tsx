/*
 * Holds content in a scrolling box and keeps it noted as unread under its name until its end has
 * been in view. Content that grows later can make it unread again.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { useSize } from "../../kit/size.ts";
import { noteUnread } from "../unread.ts";
import styles from "./Whole.module.css";

interface WholeProps {
  /** By which `unfold` finds it. */
  name: string;
  className?: string;
  children: ReactNode;
}

/** Scrolls, however much is in it: what lies further down has to be seen before anybody agrees to it. */
export function Whole({ name, className, children }: WholeProps) {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const size = useSize(content);
  // The furthest scroll position so far, so scrolling back up doesn't undo the reading.
  const [seen, setSeen] = useState(0);
  const more =
    size !== undefined && box.current !== null && seen + box.current.clientHeight < size.height - 2;
  // The function given to `noteUnread` scrolls one box height less 40 pixels, so the last lines
  // stay in sight; a box of 300 moves by 260.
  useLayoutEffect(() => {
    if (!more) return undefined;
    return noteUnread(name, () => {
      const { clientHeight } = box.current!;
      box.current!.scrollBy({ top: clientHeight - 40, behavior: "smooth" });
    });
  }, [more, name]);
  return (
    <div
      ref={box}
      className={classes(styles.whole, className)}
      data-more={more || undefined}
      onScroll={({ currentTarget }) => setSeen(Math.max(seen, currentTarget.scrollTop))}
    >
      <div ref={content}>{children}</div>
    </div>
  );
}
