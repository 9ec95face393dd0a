import type { SheetText } from "../records.ts";
import type { WorkbookSheet } from "./workbook.ts";

/** The sheets as a page takes them. */
export const sheetTexts = (sheets: readonly WorkbookSheet[]): SheetText[] =>
  sheets.map(({ name, rows }) => ({ name, csv: csvOf(rows) }));

/** The rows as CSV, those without cells too. */
export const csvOf = (rows: readonly string[][]): string =>
  rows.map((row) => row.map(quoted).join(",")).join("\n");

const quoted = (cell: string): string => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
