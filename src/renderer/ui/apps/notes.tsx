import type { Acting } from "../kit/acting.ts";
import styles from "./Detail.module.css";

interface SaidProps {
  /** What came of the last thing that the person did. */
  note: string;
  /** Why it failed. */
  problem?: string;
}

export const Said = ({ note, problem = "" }: SaidProps) =>
  (problem || note) && (
    <p className={styles.note} data-tone={problem ? "error" : undefined} role="status">
      {problem || note}
    </p>
  );

/** What was done to an account is told there: what the page said before is no longer so. */
export const saysAnything = ({ busy, problem, note }: Acting): boolean => busy + problem + note !== "";
