import type { MemoryItem } from "../../../shared/methods/bots.ts";
import { IconButton } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./Panel.module.css";

interface MemoryRowProps {
  item: MemoryItem;
  /** One is being forgotten. */
  busy: boolean;
  onForget(): void;
}

export function MemoryRow({ item, busy, onForget }: MemoryRowProps) {
  const member = useMember();
  const reference = item.kind === "reference";
  const below =
    item.kind === "shared"
      ? "所有 Bot 都知道"
      : reference && [item.about, item.saved].filter(Boolean).join(" · ");
  return (
    <div className={styles.row}>
      <span className={styles.words}>
        <span className={styles.whole}>{item.text}</span>
        {below && <span>{below}</span>}
      </span>
      {!member && (
        <IconButton
          className={styles.shy}
          name="close"
          size={24}
          iconSize={13}
          aria-description={reference ? undefined : item.text}
          label={reference ? `删掉参考资料 ${item.text}` : "忘掉这条"}
          hint={reference ? "删掉这份参考资料" : "忘掉这条"}
          // The next one may take over its id, and this button with it.
          value={item.text}
          disabled={busy}
          onClick={onForget}
        />
      )}
    </div>
  );
}
