import { type Dispatch, type SetStateAction, useEffect, useState } from "react";

const kept = new WeakMap<object, unknown>();

export type Kept<T> = [T, Dispatch<SetStateAction<T>>];

/** A card's state that is still there when the person comes back to the chat: what they typed, above all. */
export function useKept<T>(record: object, first: T): Kept<T> {
  const [state, setState] = useState(() => (kept.has(record) ? (kept.get(record) as T) : first));
  useEffect(() => {
    kept.set(record, state);
  }, [record, state]);
  return [state, setState];
}
