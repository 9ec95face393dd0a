import { useRef, useState } from "react";
import { useActing } from "./acting.ts";

interface Chosen<T> {
  /** What is known, but what the person just chose as long as that is being saved. */
  shown: T;
  saving: boolean;
  /** Why the last choice was not saved. */
  problem: string;
  choose(value: T): void;
}

/**
 * Something that is saved as soon as it is chosen. Whoever changes their mind meanwhile gets the last choice: it is saved
 * after the one on its way. `save` ends once the known value is the new one.
 */
export function useChosen<T>(known: T, save: (value: T) => Promise<unknown>, failed?: string): Chosen<T> {
  const { problem, act } = useActing();
  const [chosen, setChosen] = useState<{ value: T }>();
  const next = useRef<{ value: T }>(undefined);
  const saving = useRef(false);

  async function saveAll() {
    saving.current = true;
    try {
      while (next.current) {
        const { value } = next.current;
        next.current = undefined;
        await save(value).catch((error) => {
          if (!next.current) throw error;
        });
      }
    } finally {
      saving.current = false;
      setChosen(undefined);
    }
  }

  return {
    shown: chosen ? chosen.value : known,
    saving: chosen !== undefined,
    problem,
    choose(value) {
      next.current = { value };
      setChosen(next.current);
      if (saving.current) return;
      void act(JSON.stringify(value), saveAll, undefined, failed);
      // A press that counts for none, such as that of a held key.
      if (!saving.current) setChosen(undefined);
    },
  };
}
