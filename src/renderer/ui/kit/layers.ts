import { useCallback, useLayoutEffect, useRef } from "react";
import { composing } from "./keys.ts";

const open: object[] = [];
let spent: Event | undefined;

/**
 * Puts what is open into the pile of layers. The answer tells whether an Escape is this layer's own: one press
 * closes the topmost layer alone, wherever the layers stand in the page.
 */
export function useLayer(shown = true): (pressed: KeyboardEvent) => boolean {
  const layer = useRef({}).current;
  useLayoutEffect(() => {
    if (!shown) return;
    open.push(layer);
    return () => {
      open.splice(open.indexOf(layer), 1);
    };
  }, [shown, layer]);

  return useCallback(
    (pressed) => {
      if (pressed === spent || composing(pressed) || open.at(-1) !== layer) return false;
      spent = pressed;
      return true;
    },
    [layer],
  );
}
