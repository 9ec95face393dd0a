import { type RefObject, useEffect } from "react";
import { flushSync } from "react-dom";
import { useOps } from "../../app/store/store.ts";
import { type Dictation, useDictation } from "../dictation/Dictation.tsx";

/** The person speaks in place of typing, until the panel loses the focus. */
export function useSpeaking(
  field: RefObject<HTMLTextAreaElement | null>,
  text: string,
  setText: (text: string) => void,
  tell: (problem: string) => void,
): Dictation {
  const dictation = useDictation(useOps().host, {
    begin: () => tell(""),
    base: () => field.current?.value ?? text,
    write: (next) => keepCaret(field.current, () => flushSync(() => setText(next))),
    done: () => field.current?.focus(),
    fail: tell,
  });
  const { stop } = dictation;
  useEffect(() => {
    addEventListener("blur", stop);
    return () => removeEventListener("blur", stop);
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
