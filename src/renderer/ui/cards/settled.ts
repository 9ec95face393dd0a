import { useLayoutEffect, useState } from "react";

/** So long whoever presses a button may still mean what stood in its place. */
const settling = 400;

/** What is asked has been there for a moment. */
export function useSettled(...asked: readonly unknown[]): boolean {
  const [settled, setSettled] = useState(false);
  useLayoutEffect(
    () => {
      setSettled(false);
      const timer = setTimeout(() => setSettled(true), settling);
      return () => clearTimeout(timer);
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: whatever else is asked begins anew
    asked,
  );
  return settled;
}

const neighbours = new Set<() => void>();

/** All that waits in a row stands elsewhere now. */
export function noteMove(): void {
  for (const move of neighbours) move();
}

/** The same for what waits in a row: whenever one comes, goes or asks something else, the others move. */
export function useRowSettled(asked?: unknown): boolean {
  const [moves, setMoves] = useState(0);
  useLayoutEffect(() => {
    const move = () => setMoves((before) => before + 1);
    neighbours.add(move);
    return () => void neighbours.delete(move);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever else is asked moves the others
  useLayoutEffect(() => {
    noteMove();
    return noteMove;
  }, [asked]);
  return useSettled(moves);
}
