import { endsCode, fenceOf } from "../../app/model/code.ts";
import { cellsOf } from "./markdown/cells.ts";

/** A piece of a message: a table by itself, or what stands between tables. */
interface Segment {
  kind: "text" | "table";
  text: string;
}

/** A short one needs a bar or a colon: without them it may begin a list or end a title. */
const divider = /^(?=.*(?:[|:]|---))\s*(?:\|\s*)?:?-+:?\s*(?:\|\s*:?-+:?\s*)*(?:\|\s*)?$/;
/** The marks of the lists that a line stands in. */
const listMarks = /^\s*(?:(?:[-+*]|\d{1,9}[.)])\s+)+/;

interface Cut {
  done: Segment[];
  kind: Segment["kind"];
  /** Where the open segment begins. */
  from: number;
  /** Where the line before begins, if it can be the head of a table. */
  head: number;
  /** What the open code began with. */
  fence?: string;
}

/** Reads the line between two places of the text. */
function cutLine(cut: Cut, text: string, start: number, end: number): Cut {
  const line = text.slice(start, end);
  if (cut.kind === "table") {
    if (line.includes("|")) return cut;
    return cutLine({ ...flushed(cut, text, start), kind: "text" }, text, start, end);
  }
  if (cut.fence) return endsCode(line, cut.fence) ? { ...cut, fence: undefined } : cut;
  const fence = fenceOf(line.replace(listMarks, ""));
  if (fence) return { ...cut, head: -1, fence };
  if (cut.head >= 0 && divider.test(line)) return { ...flushed(cut, text, cut.head), kind: "table" };
  return { ...cut, head: line.includes("|") ? start : -1 };
}

/** Closes the open segment; the next one begins there. */
function flushed(cut: Cut, text: string, to: number): Cut {
  const piece = text.slice(cut.from, to);
  const kept = cut.kind === "table" ? piece.replace(/\n$/, "") : unindented(piece);
  return {
    ...cut,
    done: kept ? [...cut.done, { kind: cut.kind, text: kept }] : cut.done,
    from: to,
    head: -1,
  };
}

/**
 * A text without the blanks around it. What its first lines are indented by goes from all of them, so that what goes
 * on behind a table in a list stays side by side.
 */
function unindented(text: string): string {
  const first = text.search(/\S/);
  const indent = text.slice(text.lastIndexOf("\n", first) + 1, Math.max(0, first));
  if (!indent) return text.trim();
  const lines = text.split("\n");
  const end = lines.findIndex((line) => line.trim() !== "" && !line.startsWith(indent));
  return lines
    .map((line, index) => (end < 0 || index < end ? line.slice(indent.length) : line))
    .join("\n")
    .trim();
}

const start: Cut = { done: [], kind: "text", from: 0, head: -1 };

/**
 * Cuts texts that may grow: each line is read once, when it is complete. What may become a table waits for its second
 * line while the text is `live`.
 */
export function createCutter(): (text: string, live?: boolean) => Segment[] {
  let complete = "";
  let cut = start;
  return (text, live = false) => {
    if (!text.startsWith(complete)) {
      complete = "";
      cut = start;
    }
    let at = complete.length;
    for (let end = text.indexOf("\n", at); end >= 0; end = text.indexOf("\n", at)) {
      cut = cutLine(cut, text, at, end);
      at = end + 1;
    }
    complete = text.slice(0, at);
    const dividing = live && cut.head >= 0 && /^[\s|:-]*$/.test(text.slice(at));
    const whole = at < text.length && !dividing ? cutLine(cut, text, at, text.length) : cut;
    const waiting = live && whole.kind === "text" && !whole.fence;
    const begun = dividing ? cut.head : at;
    const shown = waiting && /^\s*\|/.test(text.slice(begun)) ? begun : text.length;
    return flushed(whole, text, shown).done;
  };
}

export const segments = (text: string): Segment[] => createCutter()(text);

/** The cells of a table's rows, the head first. */
export const tableCells = (text: string): string[][] =>
  text
    .split("\n")
    .filter((line, index) => index !== 1 && line.trim() !== "")
    .map(cellsOf);

const unmarked = (cell: string): string => cell.replace(/[*_`]/g, "").trim();

const numberLike =
  /^[-+−]?\s*(?:[¥$€£￥]\s*)?\d[\d,.]*\s*(?:%|‰|万|亿|元|円|k|K|M|B|倍|分|秒|ms|小时|天|°|°C|℃|kg|g|km|m|cm)?$/;

export function numericColumns(cells: readonly string[][]): boolean[] {
  const [, ...body] = cells;
  return columnsOf(cells).map((column) => {
    const values = body.map((row) => unmarked(row[column] ?? "")).filter(Boolean);
    return (
      values.length > 0 && values.filter((value) => numberLike.test(value)).length >= values.length * 0.6
    );
  });
}

const markedColumns = 12;

const columnsOf = (cells: readonly string[][]): number[] => {
  const widest = cells.reduce((most, row) => Math.max(most, row.length), 0);
  return [...Array(Math.min(widest, markedColumns)).keys()];
};
const shortText = 14;

/** What is known of each column, for its looks: "numeric", "short" or both. */
export function columnMarks(cells: readonly string[][]): string[] {
  const numeric = numericColumns(cells);
  return columnsOf(cells).map((column) => {
    const short = cells.every((row) => [...unmarked(row[column] ?? "")].length <= shortText);
    return [numeric[column] && "numeric", short && "short"].filter(Boolean).join(" ");
  });
}

/** The first column names of a table, without their marks. */
export function headOf(cells: readonly string[][]): string {
  const names = (cells[0] ?? []).map(unmarked).filter(Boolean);
  return names.slice(0, 3).join("、") + (names.length > 3 ? "…" : "");
}

/** Cells as a spreadsheet reads them. */
export const csvOf = (cells: readonly string[][]): string =>
  cells
    .map((row) =>
      row.map((cell) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)).join(","),
    )
    .join("\r\n");
