/** How many liked or answered a post. */
export const compact = (count: number): string =>
  count >= 10_000 ? `${(count / 10_000).toFixed(count < 100_000 ? 1 : 0)}万` : String(count);
