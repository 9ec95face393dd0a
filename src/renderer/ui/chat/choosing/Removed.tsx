import { WordButton } from "../../kit/Button.tsx";
import { useView, useViewState } from "../view.ts";
import styles from "./Removed.module.css";

/** Tells what was taken off the screen just now, and brings it back. */
export function Removed() {
  const view = useView();
  const removed = useViewState("removed");
  if (!removed) return null;
  const undo = () => {
    removed.bring();
    view.set({ removed: undefined });
  };
  return (
    <p className={styles.bar} role="status">
      {removed.count > 1 ? `删掉了 ${removed.count} 条` : "删掉了一条"}
      {removed.unsent ? "，没有发出去" : "，只是不再显示，Bot 记得它"}
      <WordButton onClick={undo}>撤销</WordButton>
    </p>
  );
}
