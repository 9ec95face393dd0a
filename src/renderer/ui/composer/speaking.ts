import { useEffect, useRef } from "react";
import { useOps } from "../../app/store/store.ts";
import { type Dictation, useDictation } from "../dictation/Dictation.tsx";

interface SpeakingOptions {
  /** The composer is out of sight. */
  hidden: boolean;
  onDone(): void;
  begin(): void;
  /** Says what went wrong. */
  fail(problem: string): void;
}

/** Lets what the person says flow into a chat's draft; going to another chat ends it. */
export function useSpeaking(chat: string, { hidden, onDone, begin, fail }: SpeakingOptions): Dictation {
  const store = useOps();
  /** The last words may come when the person has gone on. */
  const target = useRef(chat);
  const dictation = useDictation(store.host, {
    begin() {
      target.current = chat;
      begin();
    },
    base: () => store.snapshot().drafts[target.current] ?? "",
    write: (text) => store.draft(target.current, text),
    done: onDone,
    fail,
  });
  const { stop } = dictation;
  useEffect(() => {
    if (hidden || target.current !== chat) stop();
  }, [chat, hidden, stop]);
  return dictation;
}
