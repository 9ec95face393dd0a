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

/** One part of a message. */
export function Seg({ children, tools, badge, side = "bot", className }: SegProps) {
  const [met, setMet] = useState(false);
  return (
    <div
      className={classes(styles.seg, className)}
      data-seg={side}
      onPointerEnter={met || !tools ? undefined : () => setMet(true)}
    >
      {children}
      {badge}
      {tools && met && <div className={styles.side}>{tools()}</div>}
      {tools && !met && (
        <button
          type="button"
          className={styles.door}
          aria-label="这条消息的操作"
          onFocus={({ currentTarget: { parentElement } }) => {
            flushSync(() => setMet(true));
            parentElement?.querySelector<HTMLElement>(`.${styles.side} button`)?.focus();
          }}
        />
      )}
    </div>
  );
}
