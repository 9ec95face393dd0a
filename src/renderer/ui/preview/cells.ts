import type { Table } from "./columns.ts";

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

/** In letters; the cells of a workbook may repeat one long text. */
const mostCopied = 2 ** 27;

/** The range as other table programs take it from the clipboard. It stops after each row, as `sumUp` does. */
export function* copiedText(table: Table, { top, left, bottom, right }: Corners): Generator<void, string> {
  const lines: string[] = [];
  let length = 0;
  for (let index = top; index <= bottom; index++) {
    const row = table.row(index, right + 1);
    const line = Array.from({ length: right - left + 1 }, (_, at) => row[left + at] ?? "").join("\t");
    length += line.length;
    if (length > mostCopied) throw new Error("选的内容太多，复制不了");
    lines.push(line);
    yield;
  }
  return lines.join("\n");
}

/** The number that a cell says, whatever its unit; NaN for words. */
function numberIn(text: string): number {
  if (!text) return Number.NaN;
  const value = Number(text);
  return Number.isNaN(value) ? Number(text.replace(/[,¥$€£￥%\s]/g, "")) : value;
}

const plain = (value: number): string => String(Number(value.toFixed(6)));

/** How many cells a range has, empty ones too. */
export const sizeOf = ({ top, left, bottom, right }: Corners): string =>
  `${(bottom - top + 1) * (right - left + 1)} 格`;

/** The sum and mean of a range's numbers, if it has any. It stops after each row: there may be a million cells. */
export function* sumUp(table: Table, { top, left, bottom, right }: Corners): Generator<void, string> {
  let count = 0;
  let sum = 0;
  for (let index = top; index <= bottom; index++) {
    const row = table.row(index, right + 1);
    for (let column = left; column <= right && column < row.length; column++) {
      const value = numberIn(row[column]!.trim());
      if (!Number.isFinite(value)) continue;
      count++;
      sum += value;
    }
    yield;
  }
  return count > 0 ? ` · 合计 ${plain(sum)} · 平均 ${plain(sum / count)}` : "";
}
