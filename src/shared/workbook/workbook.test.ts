import { Readable } from "node:stream";
import { createInflateRaw } from "node:zlib";
import { expect, test } from "vitest";
import { zip } from "../../../dev/server/zip.ts";
import { readWorkbook } from "./workbook.ts";

const inflate = (packed: Uint8Array) => Readable.from([packed]).pipe(createInflateRaw());

const relations = `<Relationships>
  <Relationship Id="r1" Target="worksheets/sheet1.xml"/><Relationship Id="r2" Target="/xl/other/[a]*.xml"/>
</Relationships>`;

/** A workbook whose first two sheets have these rows. */
const book = (first: string, second = "", strings = "") =>
  zip({
    "xl/workbook.xml": `<workbook xmlns:r="x"><sheets><sheet name="收 &amp; 支" r:id="r1"/><sheet r:id="r2"/>${'<sheet name="空"/>'.repeat(13)}</sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations,
    "xl/SharedStrings.xml": `<sst>${strings}</sst>`,
    "xl/worksheets/sheet1.xml": `<worksheet><sheetData>${first}</sheetData></worksheet>`,
    "xl/other/[a]*.xml": `<x:worksheet><x:sheetData>${second}</x:sheetData></x:worksheet>`,
    "xl/other/aa.xml": "<worksheet><row><c><v>not this one</v></c></row></worksheet>",
  });

test("cells stand at their places with their texts", async () => {
  const strings =
    '<si><t>东京</t><rPh sb="0" eb="2"><t>とうきょう</t></rPh><phoneticPr/></si><si><r><t>粗</t></r><r><t xml:space="preserve"> 细</t></r></si>';
  const first = `
    <row r="2"/>
    <row r="3"><c r="B3" t="s"><v>0</v></c><c r="D3" t="s"><v>1</v></c><c t="s"><v>9</v></c></row>
    <row><c t="b"><v>1</v></c><c t="b"><v>0</v></c><c><f>SUM(A1)</f><v>45292</v></c><c r="GT4"><v>far</v></c></row>
    <row><c t="inlineStr"><is><t>&lt;&#x4e2d;&valueOf;</t></is></c><c t="str"><v>a&amp;b</v></c></row>
    <row><c><v>39.299999999999997</v></c><c><v>5.0000000000000001E-3</v></c><c t="str"><v>00000000000000000017</v></c><c><v>110101199003078515</v></c></row>
    <row r="8"><c/></row>`;
  const sheets = await readWorkbook(book(first, "<x:row><x:c><x:v>1</x:v></x:c></x:row>", strings), inflate);
  expect(sheets).toHaveLength(12);
  expect(sheets.slice(0, 3)).toEqual([
    {
      name: "收 & 支",
      rows: [
        [],
        [],
        ["", "东京", "", "粗 细", ""],
        ["TRUE", "FALSE", "45292"],
        ["<中&valueOf;", "a&b"],
        ["39.3", "0.005", "00000000000000000017", "110101199003078515"],
      ],
    },
    { name: "表", rows: [["1"]] },
    { name: "空", rows: [] },
  ]);
});

test("a sheet ends after 5001 rows, however large the rest", async () => {
  const row = "<row><c><v>1</v></c></row>";
  const [sheet] = await readWorkbook(book(row.repeat(5002) + " ".repeat(2_000_000)), inflate, {
    lastRow: 5000,
    most: 1_000_000,
  });
  expect(sheet?.rows).toHaveLength(5001);
});

test.each<[string, Uint8Array]>([
  ["that is none", Buffer.from("no archive at all, only words")],
  ["cut off", book("<row/>").subarray(0, 300)],
  ["with a damaged member", book("<row><c><v>1</v></c></row>").fill(0xff, 60, 90)],
  ["that unpacks to more than it may", book(" ".repeat(2_000_000))],
  [
    "with a cell longer than any can be",
    book(`<row><c><v>${`<a/>${"1".repeat(1000)}`.repeat(300)}</v></c></row>`),
  ],
  [
    "whose cells repeat one long text",
    book('<row><c t="s"><v>0</v></c></row>'.repeat(100), "", `<si><t>${"长".repeat(20_000)}</t></si>`),
  ],
])("an archive %s is refused", async (_, bytes) => {
  await expect(readWorkbook(bytes, inflate, { lastRow: 5000, most: 1_000_000 })).rejects.toThrow();
});
