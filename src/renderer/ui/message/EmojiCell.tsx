/*
 * Draws one emoji as a toggle button: a left click picks it, a right click hands it to onPin, and
 * it shows as pressed while marked includes it.
 */
import styles from "./ReactPicker.module.css";

export interface EmojiCellProps {
  emoji: string;
  marked: readonly string[];
  onPick(emoji: string): void;
  /** Given where a right click pins the emoji. */
  pinned?: boolean;
  onPin?(emoji: string): void;
}

export const EmojiCell = ({ emoji, marked, onPick, pinned, onPin }: EmojiCellProps) => (
  <button
    type="button"
    className={styles.cell}
    aria-label={`回应 ${emoji}`}
    aria-pressed={marked.includes(emoji)}
    title={pinned === undefined ? undefined : pinned ? "已固定到常用 · 右键取消" : "右键固定到常用"}
    onClick={() => onPick(emoji)}
    onContextMenu={(event) => {
      // Holds back the browser's own menu, even where no onPin is given.
      event.preventDefault();
      onPin?.(emoji);
    }}
  >
    {emoji}
  </button>
);
