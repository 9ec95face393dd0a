import { useEffect, useRef } from "react";
import { useStore } from "../../app/store/store.ts";
import { type Dictation, useDictation } from "./dictation.tsx";

export interface SpeakingOptions {
  onDone(): void;
  /** Says what went wrong, or takes it back. */
  tell(problem: string): void;
}

/** Lets what the person says flow into a chat's draft; going to another chat ends it. */
export function useSpeaking(chat: string, { onDone, tell }: SpeakingOptions): Dictation {
  const [, store] = useStore(() => undefined);
  /** The last words may come when the person has gone on. */
  const target = useRef(chat);
  const dictation = useDictation(store.host, {
    base() {
      target.current = chat;
      tell("");
      return store.snapshot().drafts[chat] ?? "";
    },
    write: (text) => store.draft(target.current, text),
    done: onDone,
    fail: tell,
  });
  const latest = useRef(dictation);
  latest.current = dictation;
  useEffect(() => {
    if (latest.current.on && target.current !== chat) latest.current.stop();
  }, [chat]);
  return dictation;
}
