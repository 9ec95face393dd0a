import { useActing } from "./acting.ts";
import { useWords } from "./words.ts";

interface Chosen<T> {
  /** What is known, but what the person just chose as long as that is being saved. */
  shown: T;
  /** Why the last choice was not saved. */
  problem: string;
  choose(value: T): void;
}

/**
 * Something that is saved as soon as it is chosen. Whoever changes their mind meanwhile gets the last choice: it is saved
 * after the one on its way. By its name whoever leaves meanwhile finds it again. `save` ends once the known value is the
 * new one.
 */
export function useChosen<T>(
  name: string,
  known: T,
  save: (value: T) => Promise<unknown>,
  failed?: string,
): Chosen<T> {
  const { problem, act } = useActing();
  /** All that was chosen since something is being saved. */
  const [chosen, setChosen] = useWords<{ all: T[] } | undefined>(`chosen ${name}`, undefined);

  async function saveAll(all: T[]) {
    try {
      for (let count = 0; count < all.length; ) {
        count = all.length;
        await save(all.at(-1)!).catch((error) => {
          if (count === all.length) throw error;
        });
      }
    } finally {
      setChosen(undefined);
    }
  }

  return {
    shown: chosen ? chosen.all.at(-1)! : known,
    problem,
    choose(value) {
      const all = chosen?.all ?? [];
      all.push(value);
      setChosen({ all });
      if (all.length > 1) return;
      let begun = false;
      const work = () => {
        begun = true;
        return saveAll(all);
      };
      void act(JSON.stringify(value), work, undefined, failed);
      // A press that counts for none, such as that of a held key.
      if (!begun) setChosen(undefined);
    },
  };
}
