import type { RefObject } from "react";
import { flushSync } from "react-dom";
import { useOps } from "../../app/store/store.ts";
import type { Acting } from "../kit/acting.ts";
import { type Dictation, useDictation } from "./Dictation.tsx";

export interface Spoken {
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  setText(text: string): void;
  acting: Acting;
}

/** Lets what the person says flow into a plain field, which has the focus again at the end. */
export function useFieldDictation({ field, text, setText, acting }: Spoken): Dictation {
  const { beside, tell } = acting;
  return useDictation(useOps().host, {
    begin: tell,
    base: () => field.current?.value ?? text,
    write: (next) => keepCaret(field.current, () => flushSync(() => setText(next))),
    done: () => field.current?.focus(),
    fail: (message) => void beside(() => Promise.reject(new Error(message))),
  });
}

/** Changes a field's text and leaves the caret where the person has put it, unless that was the end. */
function keepCaret(field: HTMLTextAreaElement | null, change: () => void): void {
  const { value = "", selectionStart = 0, selectionEnd = 0 } = field ?? {};
  change();
  if (field && selectionEnd < value.length && field.value.startsWith(value.slice(0, selectionEnd)))
    field.setSelectionRange(selectionStart, selectionEnd);
}
