import { useLayoutEffect, useRef, useState } from "react";
import { justLanded, type ReactionChip } from "../../app/store/reactions.ts";
import { chipWidth, looking, nextChips, still } from "./chips.ts";
import { LookingEyes } from "./LookingEyes.tsx";
import styles from "./ReactionRow.module.css";

export { chipsWidth, chipWidth, looking } from "./chips.ts";

export interface ReactionRowProps {
  groups: readonly ReactionChip[];
  side: "bot" | "user";
  /** As `reactionKey` makes it. */
  reactKey: string;
  /** Given where the person may react. */
  onToggle?(emoji: string): void;
}

/** The emojis on the corner of a message. */
export function ReactionRow({ groups, side, reactKey, onToggle }: ReactionRowProps) {
  const [shown, setShown] = useState(() => still(groups));
  const sign = [reactKey, ...groups.map(({ emoji, count, mine }) => `${emoji} ${count} ${mine}`)].join("|");
  const drawn = useRef({ sign, reactKey });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sign tells of every change that shows
  useLayoutEffect(() => {
    const before = drawn.current;
    if (before.sign === sign) return;
    drawn.current = { sign, reactKey };
    const moves = before.reactKey === reactKey && !matchMedia("(prefers-reduced-motion: reduce)").matches;
    setShown((chips) =>
      moves ? nextChips(chips, groups, (emoji) => justLanded(reactKey, emoji)) : still(groups),
    );
  }, [sign]);

  const settle = (emoji: string) =>
    setShown((chips) =>
      chips.flatMap((one) => {
        if (one.chip.emoji !== emoji) return one;
        return one.phase === "exit" ? [] : { ...one, phase: "idle" };
      }),
    );

  if (shown.length === 0) return null;
  return (
    <div className={styles.row} data-side={side}>
      {shown.map(({ chip, phase, turn }) => {
        const { emoji, count, mine, names } = chip;
        const fixed = !onToggle || (side === "user" && !mine);
        const label = emoji === looking ? "Bot 正在看" : `${emoji} · ${names.join("、")}`;
        const offer = mine ? "点一下去掉" : "点一下也点一个";
        return (
          <button
            key={`${emoji} ${phase === "exit" ? "exit" : turn}`}
            type="button"
            className={styles.chip}
            style={{ width: chipWidth(chip) }}
            data-phase={phase}
            data-fixed={fixed || undefined}
            aria-label={label}
            aria-pressed={fixed ? undefined : mine}
            title={fixed ? label : `${label} · ${offer}`}
            disabled={phase === "exit"}
            tabIndex={fixed ? -1 : undefined}
            onClick={fixed ? undefined : () => onToggle(emoji)}
            onAnimationEnd={({ target, currentTarget }) => target === currentTarget && settle(emoji)}
          >
            {emoji === looking ? <LookingEyes /> : emoji}
            {count > 1 && <span>{count}</span>}
          </button>
        );
      })}
    </div>
  );
}
