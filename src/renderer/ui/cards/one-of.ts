import { useEffect } from "react";
import { useWords } from "../kit/words.ts";

export interface OneOf<T> {
  /** Nothing where it is gone. */
  one?: T;
  choose(one: T | undefined): void;
}

/**
 * The one of a list that may change under the person's eyes. What once stood chosen stays that, be it by them or because
 * it was the first, also for whoever looks into another chat meanwhile. `find` tells what has become of it; without a
 * list, nobody knows yet.
 */
export function useOneOf<T extends object>(
  name: string,
  list: readonly T[] | undefined,
  find: (list: readonly T[], one: T) => T | undefined,
): OneOf<T> {
  const [kept, choose] = useWords<T | undefined>(name, undefined);
  const first = list?.[0];
  useEffect(() => {
    if (!kept && first) choose(first);
  }, [kept, first, choose]);
  return { one: list && (kept ? find(list, kept) : first), choose };
}
