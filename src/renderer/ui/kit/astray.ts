import { writes } from "./keyboard.ts";
import { pause } from "./pauses.ts";

const buttons = "button:not([aria-haspopup]), a, [role=switch]";

/** Has the focus, though the keys that it gets are meant for something else, and when it got the last one. */
let stray: { control: Element; at: number } | undefined;

/** The control has got the focus by itself: until they pause, their keys are meant for what had it before. */
export function letStray(control: Element): void {
  stray = { control, at: performance.now() };
}

/** Whether a key would press what it is not meant for: whoever writes on without a field presses nothing by their spaces. */
export function isAstray(event: KeyboardEvent): boolean {
  const { target, key } = event;
  if (stray && (target !== stray.control || performance.now() - stray.at > pause)) stray = undefined;
  if (target instanceof Element && (stray || (writes(event) && target.matches(buttons)))) letStray(target);
  return stray !== undefined && (key === "Enter" || key === " ");
}
