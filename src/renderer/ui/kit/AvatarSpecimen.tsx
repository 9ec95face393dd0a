/*
 * Lays out figures for comparison by eye: one whose mood is picked from a list, then shapes
 * against colours, shapes against moods, and rows of sizes for the avatar, the stack and the
 * walker. Only the picked mood is state; the rest follows from the lists of shapes, colours, moods
 * and sizes.
 */
import { useState } from "react";
import { colorNames, shapes } from "../../app/model/looks.ts";
import type { Cue, Mood } from "../../app/model/mood.ts";
import { Avatar } from "./Avatar.tsx";
import { Stack } from "./Stack.tsx";
import styles from "./specimen.module.css";
import { Walker } from "./Walker.tsx";

/**
 * Holds cues besides moods, as `Avatar` takes both. Each string serves as the option's text, its
 * value and a React key, so none may occur twice.
 */
const moods: (Mood | Cue)[] = [
  "idle",
  "thinking",
  "searching",
  "reading",
  "writing",
  "working",
  "typing",
  "waiting",
  "listening",
  "done",
  "failed",
  "glance",
  "cheer",
  "oops",
];

/** One figure whose wishes change. */
function Acting() {
  // The same avatar stays mounted while this changes, which shows the passage from one mood to the
  // next; the figures in the grids below keep the mood they are mounted with.
  const [mood, setMood] = useState<Mood | Cue>("idle");
  return (
    <div className={styles.faces} id="acting">
      <Avatar look={{ shape: "pebble", color: "amber" }} size={88} mood={mood} />
      <select aria-label="心情" value={mood} onChange={(event) => setMood(event.target.value as Mood)}>
        {moods.map((each) => (
          <option key={each}>{each}</option>
        ))}
      </select>
    </div>
  );
}

/** Every shape in every colour, and every mood. */
export function Avatars() {
  // In the grid of moods the colour is shifted by one per row, so a shape changes its colour from
  // row to row: row 2, place 10 gives 12 % 11 = 1. This needs at least 11 colour names. The
  // stacks, four sizes with one to three looks, form one flat list of twelve, which is why their
  // keys join size and count.
  return (
    <>
      <Acting />
      {colorNames.map((color) => (
        <div key={color} className={styles.faces}>
          {shapes.map((shape) => (
            <Avatar key={shape} look={{ shape, color }} size={40} />
          ))}
        </div>
      ))}
      {moods.map((mood, row) => (
        <div key={mood} className={styles.faces}>
          {shapes.map((shape, place) => (
            <Avatar
              key={shape}
              look={{ shape, color: colorNames[(row + place) % 11]! }}
              size={56}
              mood={mood}
            />
          ))}
          {mood}
        </div>
      ))}
      <div className={styles.faces}>
        {[14, 16, 18, 20, 22, 24, 28, 32, 44, 64, 88, 120].map((size) => (
          <Avatar key={size} look={{ shape: "halvex", color: "ink" }} size={size} />
        ))}
      </div>
      <div className={styles.faces}>
        {[24, 32, 40, 88].flatMap((size) =>
          [1, 2, 3].map((count) => (
            <Stack
              key={`${size} ${count}`}
              size={size}
              looks={shapes.slice(0, count).map((shape, place) => ({ shape, color: colorNames[place]! }))}
            />
          )),
        )}
      </div>
      <div className={styles.faces}>
        {[14, 16, 20, 22, 44, 48].map((size) => (
          <Walker key={size} size={size} />
        ))}
      </div>
    </>
  );
}
