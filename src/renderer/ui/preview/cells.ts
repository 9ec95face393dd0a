export interface Cell {
  readonly row: number;
  readonly column: number;
}

/** The cells of a rectangle from one corner to the other, wherever they lie. */
export interface Range {
  readonly anchor: Cell;
  readonly end: Cell;
}

export interface Corners {
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

export const cornersOf = ({ anchor, end }: Range): Corners => ({
  top: Math.min(anchor.row, end.row),
  left: Math.min(anchor.column, end.column),
  bottom: Math.max(anchor.row, end.row),
  right: Math.max(anchor.column, end.column),
});

/** A to Z, then AA, AB and so on. */
export function columnName(index: number): string {
  let name = "";
  for (let left = index + 1; left > 0; left = Math.floor((left - 1) / 26))
    name = String.fromCharCode(65 + ((left - 1) % 26)) + name;
  return name;
}

export function referenceOf({ top, left, bottom, right }: Corners): string {
  const first = `${columnName(left)}${top + 1}`;
  return top === bottom && left === right ? first : `${first}:${columnName(right)}${bottom + 1}`;
}

/** The range as other table programs take it from the clipboard. */
export function copiedText(rows: readonly string[][], { top, left, bottom, right }: Corners): string {
  return rows
    .slice(top, bottom + 1)
    .map((row) => Array.from({ length: right - left + 1 }, (_, index) => row[left + index] ?? "").join("\t"))
    .join("\n");
}

/** The number that a cell says, whatever its unit; NaN for words. */
function numberIn(text: string | undefined): number {
  if (!text) return Number.NaN;
  const value = Number(text);
  return Number.isNaN(value) ? Number(text.replace(/[,¥$€£￥%\s]/g, "")) : value;
}

const plain = (value: number): string => String(Number(value.toFixed(6)));

/** How many cells a range has, and the sum and mean of its numbers. */
export function sumUp(rows: readonly string[][], { top, left, bottom, right }: Corners): string {
  let count = 0;
  let sum = 0;
  for (let row = top; row <= bottom; row++)
    for (let column = left; column <= right; column++) {
      const value = numberIn(rows[row]?.[column]?.trim());
      if (!Number.isFinite(value)) continue;
      count++;
      sum += value;
    }
  const cells = `${(bottom - top + 1) * (right - left + 1)} 格`;
  return count > 0 ? `${cells} · 合计 ${plain(sum)} · 平均 ${plain(sum / count)}` : cells;
}
