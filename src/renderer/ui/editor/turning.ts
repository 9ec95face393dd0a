import { type RefObject, useLayoutEffect, useRef } from "react";
import { mayTurnToDraft } from "../kit/writing.ts";
import type { EditorHandle } from "./Editor.tsx";

interface Turning {
  chat: string;
  quote?: object;
  rewriting?: boolean;
  hidden?: boolean;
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
    // A phone's keyboard does not come by itself.
    if (quote || matchMedia("(pointer: fine)").matches) editor.current?.focus();
  }, [chat, quote, rewriting, hidden]);
}
