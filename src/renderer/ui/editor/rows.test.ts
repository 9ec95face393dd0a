import { expect, test } from "vitest";
import { type Caret, draftOf, endOf, lengthOf, type Row, replace, rowsOf, taken } from "./rows.ts";

const look = { shape: "hex", color: "mint" } as const;
const targets = ["小明", "小明明"].map((name) => ({ kind: "bot", id: name, name, look }) as const);

const place = (row: number, at: number): Caret => ({ row, at });
const edited = (rows: readonly Row[], { at, before, after }: ReturnType<typeof replace>): Row[] =>
  rows.toSpliced(at, before.length, ...after);

/** Quotes as "Q", names as "N", rows parted by "|" and, within one line, by "~". */
const drawn = (rows: readonly Row[]) =>
  rows
    .map(({ pieces, more }, index) => {
      const text = pieces.map((piece) =>
        typeof piece === "string" ? piece : piece.kind === "quote" ? "Q" : "N",
      );
      return `${index === 0 ? "" : more ? "~" : "|"}${text.join("")}`;
    })
    .join("");

test.each([
  ["", ""],
  ["一\n\n二\n", "一||二|"],
  ["看 @小明明，@小明 和@小", "看 N，N 和@小"],
  ["前\n\n> 一\n>\n> 二\n\n后", "前||Q|后"],
  ["> 一\n后\n> 二\n \n\n后", "Q|后|Q||后"],
  ["\n> 一\n\n", "|Q|"],
])("%j reads back as it was", (draft, shown) => {
  const rows = rowsOf(draft, targets);
  expect(drawn(rows)).toBe(shown);
  expect(draftOf(rows)).toBe(draft);
});

test("behind a last quote there is a row to write in, and writing there keeps the blank line", () => {
  const rows = rowsOf("> 一", targets);
  expect(drawn(rows)).toBe("Q|");
  expect(draftOf(edited(rows, replace(rows, endOf(rows), endOf(rows), [["好"]])))).toBe("> 一\n\n好");
});

test.each([
  ["ab\ncd", place(0, 1), place(1, 1), [["x"]], "axd", place(0, 2)],
  ["ab\ncd", place(0, 1), place(0, 1), [["x"], ["y"], []], "ax|y|b|cd", place(2, 0)],
  ["a@小明b", place(0, 1), place(0, 2), [["x"]], "axb", place(0, 2)],
  // Whatever is written beside a quote gets a row of its own, and the caret goes along.
  ["> 一\n\nab", place(0, 0), place(0, 0), [["x"]], "x|Q|ab", place(0, 1)],
  ["> 一\n\nab", place(0, 1), place(0, 1), [["x"]], "Q|x|ab", place(1, 1)],
  ["ab", place(0, 1), place(0, 1), [[{ kind: "quote", lines: "> 一\n" } as const], []], "a|Q|b", place(2, 0)],
])("in %j, from %o to %o", (draft, from, to, lines, shown, caret) => {
  const rows = rowsOf(draft, targets);
  const change = replace(rows, from, to, lines);
  expect(drawn(edited(rows, change))).toBe(shown);
  expect(change.caret).toEqual(caret);
});

test("an endless line stands in several rows and stays one line, however it is edited", () => {
  const draft = `${"长".repeat(1999)}😀${"长".repeat(3000)}\n尾`;
  let rows = rowsOf(draft, []);
  expect(rows.map(({ pieces }) => lengthOf(pieces))).toEqual([1999, 2000, 1002, 1]);
  expect(draftOf(rows)).toBe(draft);

  const [from, to] = taken(rows, place(0, 1999), place(1, 0), "deleteContentForward");
  rows = edited(rows, replace(rows, from, to, [[]]));
  expect(draftOf(rows)).toBe(draft.replace("😀", ""));

  rows = edited(rows, replace(rows, place(0, 3), place(0, 3), [[], []]));
  expect(draftOf(rows)).toBe(`长长长\n${draft.replace("😀", "").slice(3)}`);
});

test.each([
  ["a\nb", "deleteContentForward", place(0, 1), place(1, 0), place(0, 1), place(1, 0)],
  ["a\n\n\n\nb", "deleteWordForward", place(0, 1), place(4, 1), place(0, 1), place(1, 0)],
  ["a\n\n\n\nb", "deleteWordBackward", place(0, 0), place(4, 0), place(3, 0), place(4, 0)],
  ["abc\nd\ne", "deleteHardLineForward", place(0, 1), place(2, 1), place(0, 1), place(0, 3)],
  ["abc\nd\ne", "deleteHardLineForward", place(0, 3), place(1, 1), place(0, 3), place(1, 0)],
  ["abc\ndef", "deleteHardLineBackward", place(0, 3), place(1, 2), place(1, 0), place(1, 2)],
  // Beside a quote its end goes with the whole of it.
  ["> 一\n\nb", "deleteContentBackward", place(0, 1), place(1, 0), place(0, 0), place(1, 0)],
  ["a\n> 一\n\nb", "deleteContentForward", place(0, 1), place(1, 0), place(1, 0), place(2, 0)],
])("in %j, %s of all from %o to %o", (draft, kind, from, to, ...expected) => {
  expect(taken(rowsOf(draft, []), from, to, kind)).toEqual(expected);
});
