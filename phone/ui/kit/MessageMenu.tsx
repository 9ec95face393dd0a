import { type MenuItem, type MenuRow, type Point, PopMenu } from "../../../src/renderer/ui/kit/Menu.tsx";
import { railWidth } from "../app/viewport.ts";
import styles from "./MessageMenu.module.css";

const menuEmojis = ["👍", "👎", "\u2764\uFE0F", "😂", "🎉", "😮", "🔥", "👀", "🙏", "😢", "💯", "🤔"];

interface MessageMenuProps {
  at: Point;
  onClose(): void;
  groups: readonly (readonly MenuRow[])[];
  /** With it, a row of emojis stands above the groups. */
  onReact?(emoji: string): void;
  /** The emoji that is there. */
  marked?: string;
}

/** A menu at a point, in groups. */
export function MessageMenu({ at, onClose, groups, onReact, marked }: MessageMenuProps) {
  const items = groups
    .filter((group) => group.length > 0)
    .flatMap((group, index): MenuItem[] => (index > 0 ? ["divider", ...group] : [...group]));
  const pick = (emoji: string) => {
    onClose();
    onReact?.(emoji);
  };
  const head = onReact && (
    <div className={styles.emojis}>
      {menuEmojis.map((emoji) => (
        <button
          key={emoji}
          type="button"
          aria-label={`回应 ${emoji}`}
          aria-pressed={emoji === marked}
          onClick={() => pick(emoji)}
        >
          {emoji}
        </button>
      ))}
    </div>
  );
  return <PopMenu at={at} items={items} onClose={onClose} align="center" head={head} blocked={railWidth()} />;
}
