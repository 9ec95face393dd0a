/** For loads that may overtake each other: a call begins one for a key and answers whether it is still the newest. */
export function createNewest(): (key: string) => () => boolean {
  const runs = new Map<string, symbol>();
  return (key) => {
    const run = Symbol();
    runs.set(key, run);
    return () => runs.get(key) === run;
  };
}
