import { useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";

export interface Acting {
  /** The name of what is being done; nothing while all rests. */
  busy: string;
  note: { text: string; wrong: boolean };
  act(name: string, work: () => Promise<unknown>, done?: string): Promise<void>;
  fail(error: unknown): void;
  /** Takes away what was told last. */
  clear(): void;
}

/** What a page does for the person, one thing at a time, and what came of it; `onDone` hears when it went well. */
export function useActing(onDone: () => void): Acting {
  const [busy, setBusy] = useState("");
  const [note, setNote] = useState({ text: "", wrong: false });
  const fail = (error: unknown) => setNote({ text: messageOf(error), wrong: true });
  const clear = () => setNote({ text: "", wrong: false });
  const act = async (name: string, work: () => Promise<unknown>, done = "") => {
    setBusy(name);
    clear();
    try {
      await work();
      setNote({ text: done, wrong: false });
      onDone();
    } catch (error) {
      fail(error);
    } finally {
      setBusy("");
    }
  };
  return { busy, note, act, fail, clear };
}
