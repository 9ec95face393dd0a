const narrowest = 64;
const widest = 260;
const padding = 20;
/** As many as table programs know; a line that is no row of a table may seem to have millions. */
const mostColumns = 16_384;
/** How wide letters are, in a table's type: small ones and figures, capitals, and Chinese. */
const [narrow, capital, full] = [7.6, 9.4, 13];

const letterWidth = (code: number): number => {
  if (code >= 0x2e80) return full;
  return code >= 65 && code <= 90 ? capital : narrow;
};

function widthOf(text: string): number {
  let width = padding;
  for (let at = 0; at < text.length && width < widest; at++) width += letterWidth(text.charCodeAt(at));
  return width;
}

/** The text is longer than any column, so its end must be cut off: that costs too much for every cell. */
export const tooWide = (text: string): boolean =>
  padding + text.length * full > widest && widthOf(text) >= widest;

/** Columns wide enough for what stands in them, within bounds. */
export function widthsOf(rows: readonly string[][]): number[] {
  const widths: number[] = [];
  for (const row of rows)
    for (let column = 0; column < row.length && column < mostColumns; column++) {
      const known = widths[column] ?? narrowest;
      const text = row[column]!;
      // Most cells are shorter than the longest so far, whatever their letters.
      widths[column] = padding + text.length * full > known ? Math.max(known, widthOf(text)) : known;
    }
  return widths.map((width) => Math.min(widest, Math.ceil(width)));
}
