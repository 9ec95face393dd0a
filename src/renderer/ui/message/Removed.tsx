import { useEffect } from "react";
import { WordButton } from "../kit/Button.tsx";
import styles from "./Removed.module.css";

/** What was taken off the screen. */
export interface Removal {
  /** In messages. */
  count: number;
  /** Nobody has got any of them. */
  unsent: boolean;
  /** Shows them again. */
  bring(): void;
}

const undoMs = 6000;

interface RemovedProps {
  removed: Removal;
  /** It was brought back, or the time for that is over. */
  onDone(): void;
}

/** Tells for a while what was taken off the screen just now, and brings it back. */
export function Removed({ removed, onDone }: RemovedProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each removal has its own time
  useEffect(() => {
    const timer = setTimeout(onDone, undoMs);
    return () => clearTimeout(timer);
  }, [removed, onDone]);
  const undo = () => {
    removed.bring();
    onDone();
  };
  return (
    <p className={styles.bar} role="status">
      {removed.count > 1 ? `删掉了 ${removed.count} 条` : "删掉了一条"}
      {removed.unsent ? "，没有发出去" : "，只是不再显示，Bot 记得它"}
      <WordButton onClick={undo}>撤销</WordButton>
    </p>
  );
}
