/** A change in per cent. */
export function signed(change: number): string {
  const size = `${Math.abs(change).toFixed(2)}%`;
  return change > 0 ? `+${size}` : change < 0 ? `\u2212${size}` : size;
}

/** The colour of a change, where the market shows a rise as `up`; none for no change. */
export function trend(change: number, up: "green" | "red"): "green" | "red" | undefined {
  if (change === 0) return undefined;
  return change > 0 === (up === "red") ? "red" : "green";
}

/** What stands in for the logo of a stock: a letter, and which of the colours is behind it. */
export function markOf(name: string): { letter: string; colour: number } {
  let colour = 0;
  for (const sign of name) colour = (colour * 31 + sign.codePointAt(0)!) % 65_536;
  return { letter: [...name][0]!.toUpperCase(), colour };
}
