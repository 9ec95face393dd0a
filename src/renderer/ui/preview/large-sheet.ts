import type { Member } from "../../../shared/workbook/archive.ts";
import { attributeOf, createReader } from "../../../shared/workbook/markup.ts";
import { columnOf, lastColumn, SharedTexts, SheetRows } from "../../../shared/workbook/parts.ts";
import { type Book, parse, whole } from "../../../shared/workbook/workbook.ts";
import { inflate } from "../../app/surroundings/inflate.ts";
import { mostColumns, narrowest, type Table, widened } from "./columns.ts";

/** So long a sheet is unpacked before the page may go on. */
const stepMs = 12;
/** Rows from all over a sheet that tell how wide its columns are. */
const samples = 200;
/** No row that a table program writes is longer, in bytes, and neither is a tag or the prefix of its name. */
const [longestRow, longestTag, longestPrefix] = [2 ** 23, 1000, 100];

/** The texts that cells name by their number; read once for all sheets. */
export const sharedTexts = async ({ strings }: Book): Promise<readonly string[]> => {
  const part = new SharedTexts(Number.POSITIVE_INFINITY);
  if (strings) await parse(strings, inPieces, part, whole.most);
  return part.texts;
};

/**
 * All of a sheet, whose rows are read when they are needed: at first only where each begins is found. It comes with
 * the columns that were seen already, and once more when no row can have another.
 */
export async function* largeSheet(
  member: Member | undefined,
  texts: readonly string[],
  seen: readonly number[],
): AsyncGenerator<Table> {
  const { bytes, begins } = member ? await rowsOf(member) : { bytes: new Uint8Array(), begins: [] };
  const places = placesOf(bytes, begins);
  const row = (index: number): string[] => {
    const place = places[index];
    if (place === undefined) return [];
    const end = begins[place + 1] ?? bytes.length;
    return cellsIn(bytes.subarray(begins[place], Math.min(end, begins[place]! + longestRow)), texts);
  };
  const pause = pauses();
  let count = places.length;
  for (; count > 0 && row(count - 1).every((cell) => !cell); count--) await pause();
  const cut = count > whole.lastRow && places[count - 1]! < begins.length - 1;
  const table: Table = {
    count,
    cut,
    widths: seen,
    row: (index, most = mostColumns) => row(index).slice(0, most),
  };
  if (seen.length > 0) yield { ...table, expected: count };

  const widths: number[] = [];
  const widen = (index: number) => {
    for (const [column, cell] of row(index).entries())
      widths[column] = widened(widths[column] ?? narrowest, cell);
  };
  const step = Math.max(1, count / samples);
  for (let at = 0; at < count; at += step) {
    widen(Math.floor(at));
    await pause();
  }
  // A single row may reach further than all of these.
  for (let index = 0; index < count; index++) {
    const place = places[index];
    if (place === undefined) continue;
    if (reaches(bytes, begins[place]!, begins[place + 1] ?? bytes.length, widths.length)) widen(index);
    await pause();
  }
  yield { ...table, widths };
}

/** Lets the page go on from time to time. */
function pauses(): () => Promise<void> | undefined {
  let until = performance.now() + stepMs;
  return () => {
    if (performance.now() < until) return undefined;
    return new Promise((done) =>
      setTimeout(() => {
        until = performance.now() + stepMs;
        done();
      }),
    );
  };
}

/** Unpacks so that the page can go on. */
export async function* inPieces(packed: Uint8Array): AsyncGenerator<Uint8Array> {
  const pause = pauses();
  for await (const piece of inflate(packed)) {
    yield piece;
    await pause();
  }
}

/** A sheet's bytes as far as they are shown, and where in them its rows begin. */
async function rowsOf({ packed, deflated }: Member): Promise<{ bytes: Uint8Array; begins: number[] }> {
  let bytes: Uint8Array = new Uint8Array(Math.min(whole.most, 8 * packed.length));
  let length = 0;
  let seen = 0;
  const begins: number[] = [];
  for await (const piece of deflated ? inPieces(packed) : [packed]) {
    if (length + piece.length > whole.most) throw new Error("too large");
    if (length + piece.length > bytes.length) {
      const longer = new Uint8Array(Math.min(whole.most, 2 * (length + piece.length)));
      longer.set(bytes.subarray(0, length));
      bytes = longer;
    }
    bytes.set(piece, length);
    length += piece.length;
    seen = findRows(bytes.subarray(0, length), seen, begins);
    if (begins.length > whole.lastRow + 1) break;
  }
  return { bytes: bytes.subarray(0, length), begins };
}

const [r, o, w, c, opens, colon, slash, closes] = [114, 111, 119, 99, 60, 58, 47, 62];

/** What may stand behind the name of a tag. */
const endsName = (byte: number | undefined): boolean =>
  byte !== undefined && (byte <= 32 || byte === closes || byte === slash);

/** Where the tag begins whose name, without its prefix, does; nothing when that is none, or one that closes. */
function tagAt(bytes: Uint8Array, name: number): number | undefined {
  let begin = name - 1;
  if (bytes[begin] === colon)
    while (begin > 0 && name - begin < longestPrefix && bytes[begin]! > 32 && bytes[begin] !== opens) begin--;
  return bytes[begin] === opens && bytes[begin + 1] !== slash ? begin : undefined;
}

/** What a tag says, unless it is longer than any that matters here. */
const tagText = (bytes: Uint8Array, begin: number): string => {
  const tag = bytes.subarray(begin, begin + longestTag);
  const end = tag.indexOf(closes);
  return decoder.decode(end < 0 ? tag : tag.subarray(0, end));
};

/** Notes where the tags "row" begin, under any prefix; answers how far that is known. Hardly another tag has a "w". */
function findRows(bytes: Uint8Array, from: number, begins: number[]): number {
  for (let at = bytes.indexOf(w, from); at >= 0; at = bytes.indexOf(w, at + 1)) {
    const next = bytes[at + 1];
    if (next === undefined) return at;
    if (!endsName(next) || bytes[at - 1] !== o || bytes[at - 2] !== r) continue;
    const begin = tagAt(bytes, at - 2);
    if (begin !== undefined) begins.push(begin);
  }
  return bytes.length;
}

/** Whether the row between these places may have more cells than so many. Its last one tells, if it names its place. */
function reaches(bytes: Uint8Array, from: number, to: number, columns: number): boolean {
  let cells = 0;
  for (let at = to - 1; at > from; at--) {
    if (bytes[at] !== c || !endsName(bytes[at + 1])) continue;
    const begin = tagAt(bytes, at);
    if (begin === undefined) continue;
    const column =
      cells === 0 ? columnOf(attributeOf(tagText(bytes, begin).slice(at - begin + 1), "r")) : undefined;
    if (column !== undefined) return Math.min(column, lastColumn) >= columns;
    if (++cells > columns) return true;
  }
  return false;
}

const decoder = new TextDecoder();

/** For each row of the table the tag with which it begins; nothing for those that the file doesn't hold. */
function placesOf(bytes: Uint8Array, begins: readonly number[]): (number | undefined)[] {
  const places: (number | undefined)[] = [];
  for (const [place, begin] of begins.entries()) {
    const tag = tagText(bytes, begin);
    const number = Number(attributeOf(tag.slice(tag.search(/\s/)), "r")) || places.length + 1;
    if (number > whole.lastRow + 1) break;
    while (places.length < number) places.push(undefined);
    places[number - 1] ??= place;
  }
  return places;
}

/** The texts of one row's cells; what follows the row tells nothing of it. */
function cellsIn(bytes: Uint8Array, texts: readonly string[]): string[] {
  const begin = bytes.indexOf(closes);
  if (bytes[begin - 1] === slash) return [];
  const part = new SheetRows(0, { left: whole.most });
  part.open("row", "");
  let ended = false;
  const read = createReader({
    open: (name, attributes) => ended || part.open(name, attributes),
    text: (text) => ended || part.text(text),
    close(name) {
      ended ||= name === "row";
      if (!ended) part.close(name);
    },
  });
  try {
    read(decoder.decode(bytes.subarray(begin + 1)));
  } catch {
    // no table program writes what comes behind
  }
  return (part.rows[0] ?? []).map((cell) => (typeof cell === "string" ? cell : (texts[cell] ?? "")));
}
