import { useEffect, useState } from "react";
import { active, type Cue, type Mood } from "../../app/model/mood.ts";

type Shown = Mood | Cue;

/** How long a mood stays before another may take its place: work that flickers should not look so. */
const holdMs = (held: Shown, wanted: Shown): number => {
  if (!active.has(held)) return 0;
  if (active.has(wanted)) return 1800;
  return wanted === "idle" ? 1400 : 0;
};

/** The mood to show for the one that is wanted now. */
export function useHeld(wanted: Shown): Shown {
  const [held, hold] = useState(() => ({ mood: wanted, since: Date.now() }));
  const wait = wanted === held.mood ? 0 : held.since + holdMs(held.mood, wanted) - Date.now();

  useEffect(() => {
    if (wanted === held.mood) return;
    const change = () => hold({ mood: wanted, since: Date.now() });
    const rest = held.since + holdMs(held.mood, wanted) - Date.now();
    if (rest <= 0) return change();
    const timer = setTimeout(change, rest);
    return () => clearTimeout(timer);
  }, [wanted, held]);

  return wait > 0 ? held.mood : wanted;
}
