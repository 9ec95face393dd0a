import type { ReactNode } from "react";
import styles from "./SessionMark.module.css";

interface MarkProps {
  tone: "waiting" | "running" | "done" | "error";
  children?: ReactNode;
}

/** How a coding session is; one that runs shows a beating point. */
export const Mark = ({ tone, children }: MarkProps) => (
  <span className={styles.mark} data-tone={tone} aria-hidden="true">
    {children || <span className={styles.point} />}
  </span>
);
