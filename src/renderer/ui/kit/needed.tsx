import type { ComponentType } from "react";
import { type Code, useCode } from "./code.ts";

const coming: (() => void)[] = [];

/** The first movement on the page brings what the next one may need; a finger that rests does not move. */
const bring = () => {
  for (const load of coming.splice(0)) load();
};
for (const movement of ["pointermove", "pointerdown", "keydown"]) {
  globalThis.addEventListener?.(movement, bring, { once: true, capture: true, passive: true });
}

/** The code is there before its view is first drawn, which then stands there at once. */
export function soon<P>(code: Code<P>): void {
  coming.push(async () => {
    code.ready ??= await code.load().catch(() => undefined);
  });
}

/**
 * A small part that a page can begin without, such as a hint. Its code comes before it is first drawn, or then; where
 * it does not, nothing shows, and the next drawing tries again.
 */
export function needed<P extends object>(load: Code<P>["load"]): ComponentType<P> {
  const code: Code<P> = { load };
  soon(code);
  return (props) => {
    const { View } = useCode(code);
    return View && <View {...props} />;
  };
}
