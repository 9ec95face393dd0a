import { whenPaused } from "./pauses.ts";
import { interrupt } from "./writing.ts";

let broughtAt = Number.NEGATIVE_INFINITY;
const note = () => {
  broughtAt = performance.now();
};

/**
 * Something that nobody here asked for had come so lately that a press may be meant for what was there before. A slow
 * computer may hear of the press much later.
 */
export const hadJustCome = ({ timeStamp }: Event): boolean => timeStamp - broughtAt < 400;

/**
 * Brings what nobody here asked for: a link that a page in a browser opened, another window's size. It waits until they
 * pause in writing, and then no field takes the focus by itself until they press something.
 */
export function unasked(work: () => void): void {
  // The window has come forward already.
  note();
  whenPaused(() => {
    interrupt();
    work();
    note();
  });
}
