import type { Clock } from "../../shared/clock.ts";
import type { Desktop } from "../desktop/desktop.ts";

/** Whoever writes pauses for less than this. */
const pause = 1000;

export type Calm = (work: () => void) => void;

/**
 * `calm` does a work as soon as nobody has pressed a key in any window for a moment: what it brings would take the next
 * one. Whoever dictates writes without keys: `stir` tells of their words.
 */
export function createCalm(desktop: Pick<Desktop, "on">, clock: Clock): { calm: Calm; stir(): void } {
  let last = Number.NEGATIVE_INFINITY;
  const stir = () => {
    last = clock.now();
  };
  desktop.on("opened", (window) => window.on("key", stir));
  const waiting: (() => void)[] = [];
  const look = () => {
    const left = last + pause - clock.now();
    if (left > 0) clock.after(Math.min(left, pause), look);
    else for (const work of waiting.splice(0)) work();
  };
  const calm: Calm = (work) => {
    if (waiting.push(work) === 1) look();
  };
  return { calm, stir };
}
