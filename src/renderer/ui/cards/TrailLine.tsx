import type { TrailEntry } from "../../../shared/records.ts";
import { trailText } from "./approvals.ts";
import styles from "./TrailLine.module.css";

/** One thing that was allowed or refused, between the lines of a chat. */
export const TrailLine = ({ outcome, title }: Pick<TrailEntry, "outcome" | "title">) => (
  <p className={styles.trail}>{trailText(outcome, title)}</p>
);
