import { type RefObject, useEffect } from "react";
import { flushSync } from "react-dom";
import { useOps } from "../../app/store/store.ts";
import { type Dictation, useDictation } from "../dictation/Dictation.tsx";
import type { Acting } from "../kit/acting.ts";

/** The person speaks in place of typing, until they leave the panel. */
export function useSpeaking(
  field: RefObject<HTMLTextAreaElement | null>,
  text: string,
  setText: (text: string) => void,
  { beside, tell }: Acting,
): Dictation {
  const dictation = useDictation(useOps().host, {
    begin: tell,
    base: () => field.current?.value ?? text,
    write: (next) => keepCaret(field.current, () => flushSync(() => setText(next))),
    done: () => field.current?.focus(),
    fail: (message) => void beside(() => Promise.reject(new Error(message))),
  });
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

/** Changes a field's text and leaves the caret where the person has put it, unless that was the end. */
function keepCaret(field: HTMLTextAreaElement | null, change: () => void): void {
  const { value = "", selectionStart = 0, selectionEnd = 0 } = field ?? {};
  change();
  if (field && selectionEnd < value.length && field.value.startsWith(value.slice(0, selectionEnd)))
    field.setSelectionRange(selectionStart, selectionEnd);
}
