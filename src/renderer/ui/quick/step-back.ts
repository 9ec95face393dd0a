import { useEffect, useEffectEvent } from "react";
import { composing } from "../kit/keyboard.ts";

/** Hears Escape wherever the focus is: there may be no field that could have it. */
export function useStepBack(stepBack: () => void): void {
  const onStepBack = useEffectEvent(stepBack);
  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || composing(event)) return;
      event.preventDefault();
      onStepBack();
    };
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, []);
}
