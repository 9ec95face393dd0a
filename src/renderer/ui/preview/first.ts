import { readWorkbook } from "../../../shared/workbook/workbook.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { inflate } from "../../app/surroundings/inflate.ts";
import { type Table, tableOf } from "./columns.ts";
import { parseCsv } from "./csv.ts";

/** More rows than a screen has. */
const few = 100;
/** So much of a part of a workbook is read for them, and so much text. */
const little = 2 ** 20;
const mostRows = 5000;

/**
 * The first rows of a workbook's sheets, or of the first one alone when what the others say stands far behind. Fails
 * when that isn't near the beginning either.
 */
export async function firstOfSheets(base64: string): Promise<{ name: string; table: Table }[]> {
  const bytes = fromBase64(base64);
  const limits = { lastRow: few - 1, most: little };
  const sheets = await readWorkbook(bytes, inflate, limits).catch(() =>
    readWorkbook(bytes, inflate, { ...limits, sheets: 1 }),
  );
  return sheets.map(({ name, rows }) => {
    const table = tableOf(rows);
    return { name, table: { ...table, expected: rows.length < few ? rows.length : mostRows } };
  });
}

/** Of base64; whole groups of four letters. */
const piece = 2 ** 18;

/** The first rows of a large text; nothing of one that is read as quickly whole. */
export function firstOfText(base64: string, separator: string): Table | undefined {
  if (base64.length <= 2 * piece) return undefined;
  const bytes = fromBase64(base64.slice(0, piece));
  const table = parseCsv(decodeText(bytes.subarray(0, bytes.lastIndexOf(10) + 1)), separator);
  // The last one may be cut off within quotes.
  const count = table.count - 1;
  return count < 1 ? undefined : { ...table, count, expected: Math.round((count * base64.length) / piece) };
}
