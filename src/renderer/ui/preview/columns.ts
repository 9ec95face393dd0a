export const narrowest = 64;
const widest = 260;
const padding = 20;
/** As many as table programs know; a line that is no row of a table may seem to have millions. */
export const mostColumns = 16_384;
/** How wide letters are, in a table's type: small ones and figures, capitals, and Chinese. */
const [narrow, capital, full] = [7.6, 9.4, 13];

/** A table of any size, whose cells are read when they are needed. */
export interface Table {
  /** Of its rows. */
  readonly count: number;
  /** While the rest is still being read: about how many rows there will be. */
  readonly expected?: number;
  /** The file has more rows than are read of it. */
  readonly cut?: boolean;
  /** Of its columns. */
  readonly widths: readonly number[];
  /** The cells that a row has, or the first so many. */
  row(index: number, most?: number): readonly string[];
}

const letterWidth = (code: number): number => {
  if (code >= 0x2e80) return full;
  return code >= 65 && code <= 90 ? capital : narrow;
};

/** A column that was wide enough so far, made so for this part of a text too. */
export function widened(known: number, text: string, from = 0, to = text.length): number {
  // Most cells are shorter than the longest so far, whatever their letters.
  if (padding + (to - from) * full <= known) return known;
  let width = padding;
  for (let at = from; at < to && width < widest; at++) width += letterWidth(text.charCodeAt(at));
  return Math.max(known, Math.min(widest, Math.ceil(width)));
}

/** The widths of a table whose first columns have been seen already. */
export const steady = (seen: readonly number[], all: readonly number[]): readonly number[] => [
  ...seen,
  ...all.slice(seen.length),
];

/** The text is longer than any column, so its end must be cut off: that costs too much for every cell. */
export const tooWide = (text: string): boolean => widened(widest - 1, text) === widest;

/** The table of rows that are known already. */
export function tableOf(rows: readonly string[][]): Table {
  let widths: number[] | undefined;
  return {
    count: rows.length,
    get widths() {
      widths ??= widthsOf(rows); // once the sheet is chosen
      return widths;
    },
    row: (index) => rows[index]!,
  };
}

function widthsOf(rows: readonly string[][]): number[] {
  const widths: number[] = [];
  for (const row of rows)
    for (let column = 0; column < row.length && column < mostColumns; column++)
      widths[column] = widened(widths[column] ?? narrowest, row[column]!);
  return widths;
}
