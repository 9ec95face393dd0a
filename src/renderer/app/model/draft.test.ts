/*
 * Checks that quoting and reading a draft undo each other, and that mentions resolve to targets.
 */
import { expect, test } from "vitest";
import { mentionFinder, prepareQuote, quoteBlock, quoteLabel, splitQuoted } from "./draft.ts";

/**
 * Marks quote parts with "> " so that a table row can show kind and text in one string.
 */
const parts = (text: string) =>
  splitQuoted(text).map((part) => `${part.kind === "quote" ? "> " : ""}${part.text}`);

test.each([
  ["", [""]],
  ["> 一\n> 二\n\n好", ["> 一\n二", "好"]],
  ["前\n\n> 一\n>\n> 二\n  \n\n后\n", ["前\n", "> 一\n\n二", "\n后\n"]],
  ["> 一\n好\n>二", ["> 一", "好\n>二"]],
  ["> 一\n\n> 二\n\n", ["> 一", "> 二", ""]],
])("the quotes of %j", (text, expected) => {
  expect(parts(text)).toEqual(expected);
});

test("a quote is written as it is read, shown in a few words, and cut when it is endless", () => {
  const text = "第一行\u2028还是它\n \n第三行";
  // The first space in the text is the blank line's: it is written as a bare ">" and so comes back
  // empty.
  expect(splitQuoted(quoteBlock(text))).toEqual([{ kind: "quote", text: text.replace(" ", "") }]);
  expect(quoteLabel(" 一二三四五\n六七八九十一二三四五六七八九 十一 ")).toBe(
    "“一二三四五 六七八九十一二三四五六七八九…”",
  );
  expect(prepareQuote(" \r\n ")).toBeUndefined();
  expect(prepareQuote("一\r\n二\r三 ")).toBe("一\n二\n三");
  // The cut at 20,000 falls just behind the space, which is trimmed before the note is added.
  expect(prepareQuote(`${"长".repeat(19_999)} ${"长".repeat(5000)}`)).toBe(
    `${"长".repeat(19_999)}\n[quote truncated]`,
  );
});

test("a name stands for the first who bears it, a longer one before its own beginning", () => {
  // Ids are positions, so a result of 0 rather than 4 proves that the first "Writer" wins.
  const targets = ["Writer", "Writer Pro", "C++ (新)", "", "Writer"].map((name, id) => ({ id, name }));
  const found = (text: string, among = targets) =>
    mentionFinder(among)(text).map((piece) => (typeof piece === "string" ? piece : piece.id));
  expect(found("@Writer Pro，@Writer 和@Writers，@C++ (新)@writer @")).toEqual([
    1,
    "，",
    0,
    " 和",
    0,
    "s，",
    2,
    "@writer @",
  ]);
  expect(found("@Writer", [])).toEqual(["@Writer"]);
  expect(found("")).toEqual([]);
});
