const narrowest = 64;
const widest = 260;
const padding = 20;
/** How wide letters are at most, in a table's type: of Latin, and of the others. */
const [narrow, full] = [7.6, 13];

function widthOf(text: string): number {
  let width = padding;
  for (let at = 0; at < text.length && width < widest; at++)
    width += text.charCodeAt(at) < 0x2e80 ? narrow : full;
  return width;
}

/** Columns wide enough for what stands in them, within bounds. */
export function widthsOf(rows: readonly string[][]): number[] {
  const widths: number[] = [];
  for (const row of rows)
    for (let column = 0; column < row.length; column++) {
      const known = widths[column] ?? narrowest;
      const text = row[column]!;
      // Most cells are shorter than the longest so far, whatever their letters.
      widths[column] = padding + text.length * full > known ? Math.max(known, widthOf(text)) : known;
    }
  return widths.map((width) => Math.min(widest, Math.ceil(width)));
}
