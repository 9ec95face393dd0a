/** Runs of one kind that never overlap, per key: whoever asks during a run shares the one that follows it. */
export function createRounds<T>(run: (key: string) => Promise<T>): (key?: string) => Promise<T> {
  const rounds = new Map<string, { now: Promise<T>; next?: Promise<T> }>();
  return function round(key = ""): Promise<T> {
    const going = rounds.get(key);
    if (going) {
      const again = () => round(key);
      going.next ??= going.now.then(again, again);
      return going.next;
    }
    const now = run(key).finally(() => rounds.delete(key));
    rounds.set(key, { now });
    return now;
  };
}
