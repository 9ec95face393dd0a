import { type RefObject, useLayoutEffect, useRef } from "react";
import type { Quote } from "../../app/store/state.ts";
import type { EditorHandle } from "../editor/Editor.tsx";
import { mayTurnToDraft } from "../kit/writing.ts";

interface Turning {
  chat: string;
  quote?: Quote;
  rewriting: boolean;
  hidden: boolean;
  editor: RefObject<EditorHandle | null>;
}

/** Brings the focus to the draft as soon as there is something else to be written. */
export function useTurning({ chat, quote, rewriting, hidden, editor }: Turning): void {
  const shown = useRef<string>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is to be written has changed
  useLayoutEffect(() => {
    const another = shown.current !== chat;
    shown.current = chat;
    if (hidden || !mayTurnToDraft(another)) return;
    if (quote || matchMedia("(pointer: fine)").matches) editor.current?.focus();
  }, [chat, quote, rewriting, hidden]);
}
