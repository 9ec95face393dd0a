/*
 * Shows the text being answered, as quoteOf gives it, between a reply icon and a button that calls
 * onDrop; it keeps no state.
 */
import { quoteOf } from "../../app/model/text.ts";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Replying.module.css";

/** What the message will answer. */
export function Replying({ text, onDrop }: { text: string; onDrop(): void }) {
  return (
    <div className={styles.replying}>
      <Icon name="reply" size={14} />
      <span className={styles.text}>{quoteOf(text)}</span>
      <IconButton name="close" label="不回复这条了" size={24} iconSize={12} side="top" onClick={onDrop} />
    </div>
  );
}
