import { useEffect, useLayoutEffect, useState } from "react";

/** So long whoever presses a button may still mean what stood in its place. */
const settling = 400;

const stirs = new Set<() => void>();

/**
 * Everything that asks for permission has stood still for a moment: whenever one comes, goes or says something else,
 * the others move, and a press may still be meant for what was there before.
 */
export function useSettled(asked?: unknown): boolean {
  const [settled, setSettled] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const stir = () => {
      clearTimeout(timer);
      setSettled(false);
      timer = setTimeout(() => setSettled(true), settling);
    };
    stir();
    stirs.add(stir);
    return () => {
      stirs.delete(stir);
      clearTimeout(timer);
    };
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told again whenever something else is asked
  useLayoutEffect(() => {
    const tell = () => {
      for (const stir of stirs) stir();
    };
    tell();
    return tell;
  }, [asked]);
  return settled;
}
