import { classes } from "../kit/classes.ts";
import { modifierSign } from "./hold.ts";
import styles from "./Marks.module.css";
import type { Signs } from "./signs.ts";

interface KeycapProps {
  slot: number;
  /** At the corner of a face instead of within a row. */
  over?: boolean;
}

/** The keys that open an entry. */
export function Keycap({ slot, over }: KeycapProps) {
  return (
    <kbd className={classes(styles.keycap, over && styles.over)}>
      {modifierSign}
      {slot}
    </kbd>
  );
}

const stuckWords = { unsent: "有消息没发出去", missed: "有件事没等到你批准", failed: "有件事没做完" };

/** What is new in a chat, that it waits for an answer, or that something there got stuck. */
export function Badge({
  waits,
  stuck,
  unread,
  over,
}: Pick<Signs, "waits" | "stuck" | "unread"> & { over?: boolean }) {
  const place = over && styles.over;
  if (waits) return <span className={classes(styles.dot, place)} role="img" aria-label="等你回答" />;
  if (stuck) {
    const dot = classes(styles.dot, styles.stuck, place);
    return <span className={dot} role="img" aria-label={stuckWords[stuck]} />;
  }
  if (unread === 0) return null;
  return (
    <span className={classes(styles.count, place)} role="img" aria-label={`${unread} 条新消息`}>
      {unread > 9 ? "9+" : unread}
    </span>
  );
}

/** Marks the primary Bot. */
export function Crown() {
  return (
    <svg className={styles.crown} viewBox="0 0 12 12" role="img" aria-label="主 Bot">
      <path d="M1.6 3.4 4 5.3 6 2l2 3.3 2.4-1.9-.9 5.6a.6.6 0 0 1-.6.5H3.1a.6.6 0 0 1-.6-.5Z" />
    </svg>
  );
}
