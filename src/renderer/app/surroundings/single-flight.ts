/** Runs of one kind that never overlap, per key: whoever asks during a run shares the one that follows it. */
export function singleFlight<T>(run: (key: string) => Promise<T>): (key?: string) => Promise<T> {
  const flights = new Map<string, { now: Promise<T>; next?: Promise<T> }>();
  return function fly(key = ""): Promise<T> {
    const going = flights.get(key);
    if (going) {
      const again = () => fly(key);
      going.next ??= going.now.then(again, again);
      return going.next;
    }
    const now = run(key).finally(() => flights.delete(key));
    flights.set(key, { now });
    return now;
  };
}
