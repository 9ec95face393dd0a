import { useEffect } from "react";
import { WordButton } from "../kit/Button.tsx";
import styles from "./Removed.module.css";

/** What was taken off the screen. */
export interface Removal {
  /** In messages. */
  count: number;
  /** Nobody has got any of them. */
  unsent?: boolean;
  /** Another version of the chat has them. */
  kept?: boolean;
  /** Shows them again, or where they are. */
  bring(): void;
}

const undoMs = 6000;
/** Whoever had an older answer given anew reads that first. */
const keptMs = 60_000;

function toldOf({ count, unsent, kept }: Removal): string {
  if (kept) return `后面的 ${count} 条收进了「对话的其他版本」`;
  const what = count > 1 ? `删掉了 ${count} 条` : "删掉了一条";
  return what + (unsent ? "，没有发出去" : "，只是不再显示，Bot 记得它");
}

interface RemovedProps {
  removed: Removal;
  /** It was brought back, or the time for that is over. */
  onDone(): void;
}

/** Tells for a while what was taken off the screen just now, and brings it back. */
export function Removed({ removed, onDone }: RemovedProps) {
  useEffect(() => {
    const timer = setTimeout(onDone, removed.kept ? keptMs : undoMs);
    return () => clearTimeout(timer);
  }, [removed, onDone]);
  const undo = () => {
    removed.bring();
    onDone();
  };
  return (
    <p className={styles.bar} role="status">
      {toldOf(removed)}
      <WordButton onClick={undo}>{removed.kept ? "切回去" : "撤销"}</WordButton>
    </p>
  );
}
