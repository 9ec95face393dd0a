/*
 * Checks how a file's content becomes what a preview draws: tables from CSV and workbooks, text
 * cut into parts, pages with their own style, and the sums and copies taken from a range of cells.
 * Workbooks are zipped in memory and go as base64 through `openSheets`, which gives first rows;
 * `wholeOf` then runs the sheet's `whole` to its end for the final table. Expected rows mostly
 * come from the same arrays that the input was built of.
 */
import { expect, test } from "vitest";
import { zip } from "../../../../dev/server/zip.ts";
import { csvOf } from "../../../shared/workbook/csv.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { givenBody, readBody, type SheetBody } from "./body.ts";
import { type Corners, columnName, copiedText, cornersOf, referenceOf, sizeOf, sumUp } from "./cells.ts";
import { type Table, tableOf } from "./columns.ts";
import { parseCsv } from "./csv.ts";
import { firstOfText, openSheets } from "./first.ts";
import { paper } from "./paper.ts";
import { partsOf, piecesOf } from "./parts.ts";
import { groundHeight, paceOf, rowHeight } from "./useInView.ts";

// Rows without any text are dropped, be they empty lines or `,,`. A quote counts only at a cell's
// start: `x"y"z` keeps its own, `""""` is one quote, and the unclosed one at the end of the second
// text gives an empty cell.
test.each([
  ['a,"b,c"\n"x""y"', [["a", "b,c"], ['x"y']]],
  ['a,b\r\rc\r\n,,\n\n"行\n内"尾,"', [["a", "b"], ["c"], ["行\n内尾", ""]]],
  [
    'x"y"z,\n"""",""\n',
    [
      ['x"y"z', ""],
      ['"', ""],
    ],
  ],
])("%j is read as a table", (text, rows) => {
  const table = parseCsv(text);
  expect(Array.from({ length: table.count }, (_, index) => table.row(index))).toEqual(rows);
  // The parser measures widths in the raw text, quotes included, yet must agree with those of the
  // finished cells. The dropped row `,,` has three cells and must not leave a third column.
  expect(table.widths).toEqual(tableOf(rows).widths);
});

test("a sheet's rows are read back from their CSV", () => {
  const rows = [[], ["a,b", 'c"d', "", " e "], [""], ["行\r\n二"]];
  const table = parseCsv(csvOf(rows), ",", true);
  // An empty line still holds one empty cell, so the row `[]` comes back as `[""]`.
  expect(Array.from({ length: table.count }, (_, at) => table.row(at))).toEqual([[""], ...rows.slice(1)]);
});

test("a range tells its place, its numbers and what is copied of it", () => {
  const table = tableOf([
    ["名称", "¥2.5", "1,000"],
    ["3%", "abc"],
    ["0x10", "", " 1e2 "],
  ]);
  // Runs the work in one go and returns its result, which a `for...of` loop would lose.
  const all = (work: Generator<void, string>) => {
    for (let step = work.next(); ; step = work.next()) if (step.done) return step.value;
  };
  const summed = (corners: Corners) => sizeOf(corners) + all(sumUp(table, corners));
  const range = (anchor: number[], end: number[]) =>
    cornersOf({ anchor: { row: anchor[0]!, column: anchor[1]! }, end: { row: end[0]!, column: end[1]! } });
  // The anchor lies below and right of the end, so the corners must be sorted first.
  const few = range([1, 1], [0, 0]);
  expect(referenceOf(few)).toBe("A1:B2");
  // A percent sign is dropped like a currency sign: `¥2.5` and `3%` add up to 5.5, and the two
  // cells of words count for the size but not for the mean.
  expect(summed(few)).toBe("4 格 · 合计 5.5 · 平均 2.75");
  // The second row has no third cell; it is copied as an empty one, hence the tab at the end.
  expect(all(copiedText(table, range([0, 1], [1, 2])))).toBe("¥2.5\t1,000\nabc\t");
  // `0x10` is 16 and ` 1e2 ` is 100; the empty cell is no zero, or the mean would be 116 / 3.
  expect(summed(range([2, 0], [2, 2]))).toBe("3 格 · 合计 116 · 平均 58");
  expect(summed(range([0, 0], [0, 0]))).toBe("1 格");
  expect([0, 25, 26, 701, 702].map(columnName)).toEqual(["A", "Z", "AA", "ZZ", "AAA"]);
});

/** A workbook of this one sheet. */
const sheetOf = (sheet: string): string =>
  zip({
    "xl/workbook.xml": '<workbook><sheets><sheet r:id="a"/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels": '<Relationships><Relationship Id="a" Target="a.xml"/></Relationships>',
    "xl/a.xml": sheet,
  }).toString("base64");

/** What a sheet is once all is known of it. */
async function wholeOf(sheet: SheetBody): Promise<Table> {
  let { table } = sheet;
  // The loop assigns to the outer `table`, so the last one yielded stays: a sheet may yield twice,
  // first with the widths already seen, then with all.
  for await (table of sheet.whole!());
  return table;
}

test("the first rows of a large table are those that the whole one has", async () => {
  const cell = (row: number, column: number) =>
    row === 11 && column === 1 ? "a\nb" : `第${row}行 & ${column}`;
  const rows = Array.from({ length: 3000 }, (_, row) => Array.from({ length: 12 }, (_, at) => cell(row, at)));
  // It is cut within the quotes of a long cell.
  const long = [...rows.slice(0, 400), ["x", `第一句\n${"长".repeat(80_000)}`], ...rows.slice(400)];
  // The first 2 ** 18 letters of base64 are 196,608 bytes. The long cell alone has over 240,000,
  // so the cut falls within it, and the half row, the 401st, has to be left out.
  const text = firstOfText(Buffer.from(csvOf(long)).toString("base64"), ",")!;
  const strings = `<sst>${rows
    .flat()
    .map((text) => `<si><t>${text.replace("&", "&amp;")}</t></si>`)
    .join("")}</sst>`;
  // Shared texts are named by their position in the flat list: row 2, column 3 is text 2 * 12 + 3
  // = 27.
  const cells = rows.map((row, at) =>
    row.map((_, column) => `<c t="s"><v>${at * 12 + column}</v></c>`).join(""),
  );
  const book = zip({
    "xl/workbook.xml": '<workbook><sheets><sheet r:id="a"/><sheet r:id="b"/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels":
      '<Relationships><Relationship Id="a" Target="a.xml"/><Relationship Id="b" Target="b.xml"/></Relationships>',
    "xl/sharedStrings.xml": strings,
    "xl/b.xml": `<worksheet><row><c t="s"><v>${3000 * 12 - 1}</v></c></row></worksheet>`,
    "xl/a.xml": `<worksheet>${cells.map((row) => `<row>${row}</row>`).join("")}</worksheet>`,
  });
  const [sheet, later] = await openSheets(book.toString("base64"));
  expect(later?.table.count).toBe(0); // its text stands too far behind
  for (const [table, count] of [
    [text, 400],
    [sheet!.table, 100],
  ] as const) {
    expect(Array.from({ length: table.count }, (_, at) => table.row(at))).toEqual(rows.slice(0, count));
    expect(table.expected).toBeGreaterThan(1000);
  }
  expect(firstOfText(Buffer.from("a,b\n").toString("base64"), ",")).toBeUndefined();
  const whole = await wholeOf(sheet!);
  expect([whole.count, whole.row(2999, 2), whole.widths.length]).toEqual([3000, rows[2999]!.slice(0, 2), 12]);
  expect((await wholeOf(later!)).row(0)).toEqual([rows[2999]![11]]);
});

test("all rows of a sheet are those that its file has, however it is written", async () => {
  // The first tag says row 2, so an empty row comes before it; the one without a number follows
  // row 3 as row 4. Row 9 holds only an empty cell, so the count goes back to 4. The words "borrow
  // a row" must not be taken for tags.
  const rows = `<x:row r="2" spans="1:3"><x:c r="B2"><x:v>borrow a row</x:v></x:c></x:row><x:row r="3"/>
    <x:row><x:c t="s"><x:v>0</x:v></x:c><x:c/></x:row><x:row r="9"><x:c/></x:row>`;
  const book = zip({
    "xl/workbook.xml": '<workbook><sheets><sheet r:id="a"/><sheet/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels": '<Relationships><Relationship Id="a" Target="a.xml"/></Relationships>',
    "xl/sharedStrings.xml": "<sst><si><t>共</t></si></sst>",
    "xl/a.xml": `<x:worksheet><x:sheetData>${rows}</x:sheetData><x:c><x:v>no cell</x:v></x:c></x:worksheet>`,
  });
  const [sheet, empty] = await openSheets(book.toString("base64"));
  const { count, row } = await wholeOf(sheet!);
  expect(Array.from({ length: count }, (_, at) => row(at))).toEqual([
    [],
    ["", "borrow a row"],
    [],
    ["共", ""],
  ]);
  expect((await wholeOf(empty!)).count).toBe(0);
});

test.each([true, false])(
  "a column that a single row has is there, also when cells name their places: %s",
  async (named) => {
    const cell = (name: string, row: number) => `<c${named ? ` r="${name}${row}"` : ""}><v>${name}</v></c>`;
    const rows = Array.from({ length: 3000 }, (_, at) => {
      // Of 3000 rows every 15th is sampled for widths, and 1234 is no multiple of 15. Only the
      // later pass over all rows can find columns B and C, by the last cell's name or by counting
      // cells.
      const names = at === 1234 ? ["A", "B", "C"] : ["A"];
      return `<row r="${at + 1}">${names.map((name) => cell(name, at + 1)).join("")}</row>`;
    });
    const [sheet] = await openSheets(sheetOf(`<worksheet>${rows.join("")}</worksheet>`));
    const { widths, row } = await wholeOf(sheet!);
    expect([widths.length, row(1234)]).toEqual([3, ["A", "B", "C"]]);
  },
);

test.each([
  [5001, false],
  [5002, true],
])("a sheet of %i rows tells whether some are missing: %s", async (count, cut) => {
  const [sheet] = await openSheets(sheetOf(`<worksheet>${"<row><c><v>1</v></c></row>".repeat(count)}`));
  // The 5002nd row is noticed but not kept: the last kept row is begin 5000, and with 5002 begins
  // found, 5000 < 5001 says that more follow.
  expect(await wholeOf(sheet!)).toMatchObject({ count: 5001, cut });
});

// The first text has a colon before each name, where the search back for `<` must stop after 100
// bytes. In the second no tag ever closes, so reading a tag must stop after 1000.
test.each([":row/".repeat(2 ** 20), "<row ".repeat(5000) + " ".repeat(2 ** 24)])(
  "a sheet of nothing but beginnings holds nobody up",
  async (hostile) => {
    const [sheet] = await openSheets(sheetOf(`<worksheet>${hostile}`));
    expect((await wholeOf(sheet!)).count).toBe(0);
  },
);

test("the settings at the head of a Markdown file are no heading", () => {
  const text = "---\nname: 周报\ndescription: 写周报\n---\n# 怎么写";
  expect(givenBody({ name: "SKILL.md", text })).toEqual({
    kind: "markdown",
    text: "```yaml\nname: 周报\ndescription: 写周报\n```\n# 怎么写",
  });
});

test("an archive without sheets can't be shown", async () => {
  const convert = async () => ({ kind: "sheets" as const, sheets: [] });
  // A workbook never gets as far as `convert`, so the answer given here plays no part; an empty
  // list of sheets and a failed reading both end as `none`.
  const body = await readBody("a.xlsx", zip({ "a.txt": "" }).toString("base64"), { convert });
  expect(body).toEqual({ kind: "none" });
});

test("a text is read in the encoding that it was written in", () => {
  expect(decodeText(Uint8Array.of(0xef, 0xbb, 0xbf, 0xe4, 0xb8, 0xad))).toBe("中");
  // These bytes are no valid UTF-8 and must be read as GBK.
  expect(decodeText(Uint8Array.of(0xd6, 0xd0, 0xce, 0xc4))).toBe("中文");
  expect(decodeText(Uint8Array.of(0xff, 0xfe, 0x2d, 0x4e))).toBe("中");
  // The last letter lacks one of its three bytes. It is dropped, and the rest must still be read
  // as UTF-8.
  expect(decodeText(Buffer.from("今天天气很好呀").subarray(0, -1))).toBe("今天天气很好");
});

test("a page of paper has its style before all that the document brings", () => {
  expect(paper("<!--<head>--><p>字")).toMatch(/^<meta .*<\/style><!--<head>--><p>字$/s);
});

test("a line without end stands alone, in pieces that no letter is cut by", () => {
  // The leading `a` puts each pair of surrogates at an odd place, so a cut after an even number of
  // units would split one.
  const endless = `a${"😀".repeat(20_000)}`;
  const parts = partsOf(`一\r\n\n${endless}\n${"行\n".repeat(201)}`);
  expect(parts.map(({ lines, before, endless }) => [lines.length, before, endless])).toEqual([
    [2, 0, false],
    [1, 2, true],
    [200, 3, false],
    [1, 203, false],
  ]);
  expect(partsOf("一\r二\r")[0]?.lines).toEqual(["一", "二"]);
  const pieces = piecesOf(endless);
  expect(pieces.join("")).toBe(endless);
  // A piece has up to 5000 whole letters, and each of these takes two units, hence 10,000.
  expect(pieces.every((piece) => piece.isWellFormed() && piece.length <= 10_000)).toBe(true);
});

test.each([1000, 5_000_000])("whoever scrolls %i rows to the end sees the last one", (count) => {
  const seen = 600;
  // The furthest that the ground can be scrolled; from there the pace must lead to the lower edge
  // of the last row.
  const end = groundHeight(count) - seen;
  expect(end * paceOf(count, seen) + seen).toBeCloseTo(count * rowHeight);
});

test.each([
  ["", "none"],
  ["<html>404", "none"],
  ["%PDF-1.7", "pdf"],
])("a document of %j is shown as %s", async (text, kind) => {
  const convert = async () => ({ kind: "none" }) as const;
  const body = await readBody("合同.pdf", Buffer.from(text).toString("base64"), { convert });
  // Only the kind is compared, as a PDF's body also has an object URL that is new each time.
  expect(body).toMatchObject({ kind });
});
