import { type CSSProperties, useDeferredValue } from "react";
import type { Color, Shape } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import styles from "./Crowd.module.css";

interface Drifting {
  shape: Shape;
  color: Color;
  size: number;
  left: string;
  top: string;
  /** In degrees. */
  tilt: number;
  /** How far into its cycle it starts, in seconds. */
  ahead: number;
}

const crowd: readonly Drifting[] = [
  { shape: "pebble", color: "mint", size: 150, left: "26%", top: "-4%", tilt: -6, ahead: 0 },
  { shape: "capsule", color: "rose", size: 70, left: "54%", top: "-3%", tilt: 8, ahead: 1.2 },
  { shape: "hex", color: "amber", size: 104, left: "73%", top: "14%", tilt: 10, ahead: 0.6 },
  { shape: "drop", color: "violet", size: 96, left: "19%", top: "30%", tilt: -14, ahead: 1.8 },
  { shape: "block", color: "coral", size: 150, left: "82%", top: "46%", tilt: -18, ahead: 0.3 },
  { shape: "gem", color: "sky", size: 140, left: "15%", top: "66%", tilt: 6, ahead: 2.4 },
];

/** Bots drifting behind the first words of the application. They come once those are painted. */
export function Crowd() {
  const painted = useDeferredValue(true, false);
  return painted && <Drifters />;
}

const Drifters = () => (
  <div className={styles.crowd} aria-hidden="true">
    {crowd.map(({ shape, color, size, left, top, tilt, ahead }) => (
      <span
        key={shape}
        className={styles.place}
        style={{ "--left": left, top, "--lean": `${tilt}deg`, animationDelay: `${-ahead}s` } as CSSProperties}
      >
        <Avatar look={{ shape, color }} size={size} />
      </span>
    ))}
  </div>
);
