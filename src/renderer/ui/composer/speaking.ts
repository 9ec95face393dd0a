import { useEffect, useRef } from "react";
import { useOps } from "../../app/store/store.ts";
import { type Dictation, useDictation } from "../dictation/Dictation.tsx";

export interface SpeakingOptions {
  /** The composer is out of sight. */
  hidden: boolean;
  onDone(): void;
  /** Says what went wrong, or takes it back. */
  tell(problem: string): void;
}

/** Lets what the person says flow into a chat's draft; going to another chat ends it. */
export function useSpeaking(chat: string, { hidden, onDone, tell }: SpeakingOptions): Dictation {
  const store = useOps();
  /** The last words may come when the person has gone on. */
  const target = useRef(chat);
  const dictation = useDictation(store.host, {
    begin() {
      target.current = chat;
      tell("");
    },
    base: () => store.snapshot().drafts[target.current] ?? "",
    write: (text) => store.draft(target.current, text),
    done: onDone,
    fail: tell,
  });
  const { stop } = dictation;
  useEffect(() => {
    if (hidden || target.current !== chat) stop();
  }, [chat, hidden, stop]);
  return dictation;
}
