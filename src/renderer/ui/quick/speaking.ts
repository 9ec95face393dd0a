import { useEffect } from "react";
import type { Dictation } from "../dictation/Dictation.tsx";
import { type Spoken, useFieldDictation } from "../dictation/useFieldDictation.ts";

/** The person speaks in place of typing, until they leave the panel. */
export function useSpeaking(spoken: Spoken): Dictation {
  const dictation = useFieldDictation(spoken);
  const { stop, asking } = dictation;
  useEffect(() => {
    if (asking) return; // the system's question takes the keys as well
    addEventListener("blur", stop);
    return () => removeEventListener("blur", stop);
  }, [stop, asking]);
  useEffect(() => {
    const hide = () => document.hidden && stop();
    document.addEventListener("visibilitychange", hide);
    return () => document.removeEventListener("visibilitychange", hide);
  }, [stop]);
  return dictation;
}
