/*
 * Draws a speaker's small face, which opens the chat on a click and a card with more buttons on
 * rest. `useRest` holds whether the card is open and gives the handlers for the face, while the
 * card gets the same `rest` object. The name's colour comes from the palette, except that "ink"
 * and "snow" take the style sheet's secondary ink.
 */
import type { Bot } from "../../app/model/bots.ts";
import { type Color, colors } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Button } from "../kit/Button.tsx";
import { PeekAt, useRest } from "../kit/Peek.tsx";
import styles from "./Speaker.module.css";

interface SpeakerFaceProps {
  who: Bot;
  busy?: boolean;
  onOpen(): void;
  /**
   * Without it the card has no button for editing the profile.
   */
  onProfile?(): void;
}

/** The card stays a little longer than others: it has buttons to reach. */
const closeMs = 200;

/** The small face beside what a member of a room said. */
export function SpeakerFace({ who, busy, onOpen, onProfile }: SpeakerFaceProps) {
  const rest = useRest(closeMs);
  const { name, look } = who;
  // Closes the card before going on, so it does not stay open over what the button leads to.
  const leaveTo = (go: () => void) => () => {
    rest.close();
    go();
  };
  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        className={styles.face}
        aria-label={`打开 ${name} 的聊天`}
        onClick={onOpen}
        {...rest.trigger}
      >
        <Avatar look={look} size={18} busy={busy} />
      </button>
      {rest.open && (
        <PeekAt rest={rest} side="top" label={`${name}的资料`}>
          <div className={styles.about}>
            <Avatar look={look} size={32} />
            <b>{name}</b>
          </div>
          <div className={styles.actions}>
            <Button size={28} onClick={leaveTo(onOpen)}>
              打开聊天
            </Button>
            {onProfile && (
              <Button size={28} onClick={leaveTo(onProfile)}>
                编辑资料
              </Button>
            )}
          </div>
        </PeekAt>
      )}
    </>
  );
}

/** The colour of a speaker's name. */
export const nameColor = (color: Color): string =>
  color === "ink" || color === "snow" ? "var(--ink-2)" : colors[color];
