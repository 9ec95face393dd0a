import { type Member, membersOf } from "./archive.ts";
import { attributeOf, createReader } from "./markup.ts";
import { type CellValue, type Part, SharedTexts, SheetRows, take } from "./parts.ts";

export interface WorkbookSheet {
  name: string;
  rows: string[][];
}

/** Unpacks what a zip archive has deflated. */
type Inflate = (packed: Uint8Array) => AsyncIterable<Uint8Array>;

interface Limits {
  /** The index of the last row that is read of a sheet. */
  lastRow: number;
  /** So many bytes may a part unpack to, and so much text may the cells hold; more fails. */
  most: number;
  /** How many sheets are read; the others come without their rows. */
  sheets?: number;
}

const manySheets = 12;
export const whole: Limits = { lastRow: 5000, most: 64 * 1024 * 1024 };

export interface Book {
  /** The first sheets in their order; one whose part is missing has no member. */
  sheets: { name: string; member?: Member }[];
  /** The part with the texts that cells name by their number. */
  strings?: Member;
}

/** What an Excel workbook consists of. */
export async function openBook(bytes: Uint8Array, inflate: Inflate, most = whole.most): Promise<Book> {
  const members = membersOf(bytes);
  const find = (name: string) => members.get(name.toLowerCase()); // not all programs name the parts alike
  const read = async (name: string, part: Part) => {
    const member = find(name);
    if (member) await parse(member, inflate, part, most);
  };

  const listed: { name: string; relation: string }[] = [];
  const targets = new Map<string, string>();
  await read("xl/workbook.xml", {
    open(name, attributes) {
      if (name !== "sheet") return;
      listed.push({
        name: attributeOf(attributes, "name") ?? "表",
        relation: attributeOf(attributes, ":id") ?? "",
      });
    },
  });
  await read("xl/_rels/workbook.xml.rels", {
    open(name, attributes) {
      if (name !== "Relationship") return;
      targets.set(attributeOf(attributes, "Id") ?? "", attributeOf(attributes, "Target") ?? "");
    },
  });

  const sheets = listed.slice(0, manySheets).map(({ name, relation }) => {
    const target = targets.get(relation) ?? "";
    const member = find(target.startsWith("/") ? target.slice(1) : `xl/${target.replace(/^\.\//, "")}`);
    return { name, ...(member && { member }) };
  });
  const strings = find("xl/sharedStrings.xml");
  return { sheets, ...(strings && { strings }) };
}

/** The first sheets of an Excel workbook with the texts of their cells, as the file holds them. */
export async function readWorkbook(
  bytes: Uint8Array,
  inflate: Inflate,
  { lastRow, most, sheets: wanted = manySheets }: Limits = whole,
): Promise<WorkbookSheet[]> {
  const book = await openBook(bytes, inflate, most);
  const room = { left: most };
  const sheets: { name: string; rows: CellValue[][] }[] = [];
  for (const { name, member } of book.sheets) {
    const part = new SheetRows(lastRow, room);
    if (member && sheets.length < wanted) await parse(member, inflate, part, most);
    sheets.push({ name, rows: part.rows });
  }
  const shared = new SharedTexts(lastNumber(sheets));
  if (book.strings) await parse(book.strings, inflate, shared, most);
  return sheets.map(({ name, rows }) => ({ name, rows: filled(rows, shared.texts, room) }));
}

/** The highest number of a shared text that a cell shows, or -1. */
const lastNumber = (sheets: readonly { rows: CellValue[][] }[]): number => {
  let last = -1;
  for (const { rows } of sheets)
    for (const row of rows) for (const cell of row) if (typeof cell === "number" && cell > last) last = cell;
  return last;
};

/** The rows with the texts that they name, up to the last that has any. */
function filled(rows: readonly CellValue[][], texts: readonly string[], room: { left: number }): string[][] {
  const whole = rows.map((row) =>
    row.map((cell) => {
      if (typeof cell === "string") return cell;
      const text = texts[cell] ?? "";
      take(room, text);
      return text;
    }),
  );
  return whole.slice(0, whole.findLastIndex((row) => row.some((cell) => cell)) + 1);
}

/** Leads a part through its member, until it ends or the part has enough. */
export async function parse(
  { packed, deflated }: Member,
  inflate: Inflate,
  part: Part,
  most: number,
): Promise<void> {
  const read = createReader(part);
  const decoder = new TextDecoder();
  let size = 0;
  for await (const piece of deflated ? inflate(packed) : [packed]) {
    if (part.enough) return;
    size += piece.length;
    if (size > most) throw new Error("too large");
    read(decoder.decode(piece, { stream: true }));
  }
}
