import { type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { classes } from "../kit/classes.ts";
import styles from "./Seg.module.css";

export interface SegProps {
  children: ReactNode;
  /** The tray beside the part; made when the part is first pointed at or reached by keyboard. */
  tools?(): ReactNode;
  /** Sits on the part's corner. */
  badge?: ReactNode;
  side?: "bot" | "user";
  className?: string;
}

/** What a tray needs beside its part; with less room it lies over the part's corner. */
const trayWidth = 100;

const placeIn = (part: HTMLElement): "beside" | "over" =>
  part.parentElement!.clientWidth - part.offsetWidth < trayWidth ? "over" : "beside";

/** One part of a message. */
export function Seg({ children, tools, badge, side = "bot", className }: SegProps) {
  const [place, setPlace] = useState<"beside" | "over">();
  return (
    <div
      className={classes(styles.seg, className)}
      data-seg={side}
      onPointerEnter={tools && (({ currentTarget }) => setPlace(placeIn(currentTarget)))}
    >
      {children}
      {badge}
      {tools && place && (
        <div className={styles.side} data-place={place}>
          {tools()}
        </div>
      )}
      {tools && !place && (
        <button
          type="button"
          className={styles.door}
          aria-label="这条消息的操作"
          onFocus={({ currentTarget }) => {
            const part = currentTarget.parentElement!;
            flushSync(() => setPlace(placeIn(part)));
            part.querySelector<HTMLElement>(`.${styles.side} button`)?.focus();
          }}
        />
      )}
    </div>
  );
}
