import { openBook, readWorkbook } from "../../../shared/workbook/workbook.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { inflate } from "../../app/surroundings/inflate.ts";
import type { SheetBody } from "./body.ts";
import { type Table, tableOf } from "./columns.ts";
import { parseCsv } from "./csv.ts";
import { inPieces, largeSheet, sharedTexts } from "./large-sheet.ts";

/** More rows than a screen has. */
const few = 100;
/** So much of a part of a workbook is read for them, and so much text. */
const little = 2 ** 20;
const mostRows = 5000;

/** The sheets of a workbook with their first rows, as far as these stand near the beginning of the file. */
export async function openSheets(base64: string): Promise<SheetBody[]> {
  const bytes = fromBase64(base64);
  const book = await openBook(bytes, inPieces);
  const limits = { lastRow: few - 1, most: little };
  const first = await readWorkbook(bytes, inflate, limits)
    .catch(() => readWorkbook(bytes, inflate, { ...limits, sheets: 1 }))
    .catch(() => []);
  let texts: Promise<readonly string[]> | undefined;
  return book.sheets.map(({ name, member }, index) => {
    const rows = first[index]?.rows ?? [];
    const table = tableOf(rows);
    return {
      name,
      table: { ...table, expected: rows.length > 0 && rows.length < few ? rows.length : mostRows },
      async *whole() {
        texts ??= sharedTexts(book);
        yield* largeSheet(member, await texts, table.widths);
      },
    };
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
