/*
 * Small notices for the composer: one while a chat switches versions, one while a sent message is
 * rewritten, and a chip with a suggestion. Only the rewriting notice reads the store and starts an
 * action; the others just show what they are given.
 */
import { newsSince } from "../../app/model/out-of-sight.ts";
import { useStore } from "../../app/store/store.ts";
import type { Acting } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Notes.module.css";

/** The chat is changing to another version; that may take a while. */
export const Cutting = () => (
  <div className={styles.rewriting} role="status">
    <Icon name="pencil" size={14} />
    <span>对话正在切换，好了就能接着发。</span>
  </div>
);

/** A message that was sent is being written anew. */
export function Rewriting({ chat, acting: { busy, act } }: { chat: string; acting: Acting }) {
  // A chat without lines or without a rewrite counts against empty values, and the sentence about
  // newer messages appears only above zero.
  const [news, store] = useStore(({ rewriting, lines }) =>
    newsSince(lines[chat] ?? [], rewriting[chat] ?? {}),
  );
  // Must be the same key that the button hands to `act`, or it would not be disabled while the
  // undoing runs.
  const undoing = busy === "undo";
  return (
    <div className={styles.rewriting}>
      <Icon name="pencil" size={14} />
      <span>
        在改写这条消息，发出去就从这里接着聊；原来那一版会留着
        {news > 0 && `，后面新来的 ${news} 条也在那里`}。
      </span>
      <Button size={28} disabled={undoing} onClick={() => void act("undo", () => store.cancelRewrite(chat))}>
        {undoing ? "正在换回…" : "不改了，换回原来的"}
      </Button>
    </div>
  );
}

interface HintChipProps {
  label: string;
  onTake(): void;
  onWave(): void;
}

/** Offers to write the draft anew. */
export function HintChip({ label, onTake, onWave }: HintChipProps) {
  return (
    <div className={styles.hint}>
      <button type="button" onClick={onTake}>
        {label}
      </button>
      <button type="button" aria-label="不用了" title="不用了" onClick={onWave}>
        <Icon name="close" size={12} />
      </button>
    </div>
  );
}
