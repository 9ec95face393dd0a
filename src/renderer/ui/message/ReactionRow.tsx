/*
 * Draws the emoji chips of a message and moves them as they come, change and go. What is on screen
 * is kept in state apart from `groups`, so a chip that has left the data can stay until its exit
 * animation ends. A layout effect brings changes of `groups` into that state before the browser
 * paints, and the end of a chip's animation then settles or drops it.
 */
import { type AnimationEvent, type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import type { ReactionChip } from "../../app/model/reactions.ts";
import { chipsWidth, chipWidth, looking, nextChips, still } from "./chips.ts";
import { LookingEyes } from "./LookingEyes.tsx";
import styles from "./ReactionRow.module.css";

interface ReactionRowProps {
  groups: readonly ReactionChip[];
  side: "bot" | "user";
  /** As `reactionKey` makes it. */
  reactKey: string;
  /** Tells which emojis have only just come. */
  landed?(emoji: string): boolean;
  /** Given where the person may react. */
  onToggle?(emoji: string): void;
}

const never = () => false;

/** The emojis on the corner of a message. */
export function ReactionRow({ groups, side, reactKey, landed = never, onToggle }: ReactionRowProps) {
  const [shown, setShown] = useState(() => still(groups));
  // `groups` may be a new array with the same content; comparing it as text keeps such a render
  // from starting any movement.
  const sign = JSON.stringify([reactKey, groups]);
  const drawn = useRef({ sign, reactKey });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sign tells of every change that shows
  useLayoutEffect(() => {
    const before = drawn.current;
    // On mount the ref already holds this sign, so the first chips are left as they are.
    if (before.sign === sign) return;
    drawn.current = { sign, reactKey };
    const moves = before.reactKey === reactKey && !matchMedia("(prefers-reduced-motion: reduce)").matches;
    setShown((chips) => (moves ? nextChips(chips, groups, landed) : still(groups)));
  }, [sign]);

  const settle = (emoji: string) =>
    setShown((chips) =>
      chips.flatMap((one) => {
        if (one.chip.emoji !== emoji) return one;
        return one.phase === "exit" ? [] : { ...one, phase: "idle" };
      }),
    );

  // Once `groups` is empty, the row still stands until the last leaving chip has been settled.
  if (shown.length === 0) return null;
  return (
    <div
      className={styles.row}
      data-side={side}
      style={{ "--chips": `${chipsWidth(groups)}px` } as CSSProperties}
    >
      {shown.map(({ chip, phase, turn }) => {
        const { emoji, count, mine, names } = chip;
        const label = emoji === looking ? "Bot 正在看" : `${emoji} · ${names.join("、")}`;
        const shared = {
          className: styles.chip,
          style: { "--width": `${chipWidth(chip)}px` } as CSSProperties,
          "data-phase": phase,
          "aria-label": label,
          onAnimationEnd: ({ target, currentTarget }: AnimationEvent) => {
            // Animation ends bubble, so one from inside the chip must not settle the chip itself.
            if (target === currentTarget) settle(emoji);
          },
        };
        const deed = mine ? "点一下去掉" : "点一下也点一个";
        // A new `turn` gives a new key, so React makes a new element and its CSS animation starts
        // afresh.
        const key = `${emoji} ${phase === "exit" ? "exit" : turn}`;
        const content = (
          <>
            {emoji === looking ? <LookingEyes /> : emoji}
            {count > 1 && <span>{count}</span>}
          </>
        );
        if (!onToggle || (side === "user" && !mine)) {
          return (
            <span key={key} {...shared} role="img" aria-label={undefined} title={label}>
              {content}
            </span>
          );
        }
        return (
          <button
            key={key}
            {...shared}
            type="button"
            aria-pressed={mine}
            aria-description={deed}
            title={`${label} · ${deed}`}
            disabled={phase === "exit"}
            onClick={() => onToggle(emoji)}
          >
            {content}
          </button>
        );
      })}
    </div>
  );
}
