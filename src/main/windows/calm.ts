import type { Clock } from "../../shared/clock.ts";
import type { Desktop } from "../desktop/desktop.ts";

/** Whoever writes pauses for less than this. */
const pause = 1000;

export type Calm = (work: () => void) => void;

/** Does a work as soon as nobody has pressed a key in any window for a moment: what it brings would take the next one. */
export function createCalm(desktop: Pick<Desktop, "on">, clock: Clock): Calm {
  let last = Number.NEGATIVE_INFINITY;
  desktop.on("opened", (window) =>
    window.on("key", () => {
      last = clock.now();
    }),
  );
  const waiting: (() => void)[] = [];
  const look = () => {
    const left = last + pause - clock.now();
    if (left > 0) clock.after(Math.min(left, pause), look);
    else for (const work of waiting.splice(0)) work();
  };
  return (work) => {
    if (waiting.push(work) === 1) look();
  };
}
