import { elapsed, face, type LiveTurn, nextChange } from "../../app/model/live.ts";
import type { Look } from "../../app/model/looks.ts";
import type { Mood } from "../../app/model/mood.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Walker } from "../kit/Walker.tsx";
import styles from "./Activity.module.css";
import { useClock, useSteady } from "./steady.ts";

interface ActivityProps {
  turn: LiveTurn;
  /** Who is at it, where that is not plain. */
  who?: string;
  /** The names of the members of a room at work. */
  workers?: readonly string[];
  look?: Look;
  /** In place of the turn's own. */
  mood?: Mood;
  /** Approvals wait for the person. */
  waiting?: boolean;
}

const minuteMs = 60_000;

/** What a Bot is doing right now, in one calm line. */
export function Activity({ turn, who, workers, look, mood, waiting = false }: ActivityProps) {
  const now = Date.now();
  const shown = useSteady(face(turn, { now, workers, approving: waiting }));
  const minutes = Math.max(0, Math.floor((now - shown.since) / minuteMs));
  // Whoever types shows no time.
  const minute = shown.kind === "typing" ? undefined : shown.since + (minutes + 1) * minuteMs;
  useClock([minute, nextChange(turn, now)]);
  const label = who === undefined ? shown.text : `${who} ${shown.text}`;
  const time = elapsed(shown, now);
  return (
    <div className={styles.activity} data-kind={shown.kind}>
      {look ? <Avatar look={look} size={28} mood={mood ?? shown.mood} /> : <Walker size={16} />}
      <span className={styles.label} key={label}>
        {label}
      </span>
      {time && <span className={styles.time}> · {time}</span>}
    </div>
  );
}
