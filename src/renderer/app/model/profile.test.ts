/*
 * Checks that text goes into a Bot's instruction files and comes out again while the system's
 * blocks stay as they were. Small builders make blocks with their markers, and the cases write,
 * read back or merge files made of them, comparing whole files down to the blank lines. The last
 * table runs the line diff on single letters, one to a line.
 */
import { expect, test } from "vitest";
import { diff, merge, profileIn, readAbout, readStarters, writeAbout } from "./profile.ts";

const block = (kind: string, body: string) =>
  `<!-- halvex:${kind}:start -->\n${body}\n<!-- halvex:${kind}:end -->`;
const about = (body: string) => block("about", `## 用户给你的描述\n\n${body}`);
const rules = block("rules", "守则");
const job = "### 你的工种\n\n设计";

// Each row has the file, the text read from it, and the file after writing, less its last line
// break. In the last row the block has no end marker, so it counts as free text: nothing is read
// from it, and it stays below the new block.
test.each([
  ["no file", "", "", about("新的")],
  ["free text alone", "\n自由\n", "", `${about("新的")}\n\n自由`],
  ["rules and free text", `${rules}\n自由`, "", `${rules}\n\n${about("新的")}\n\n自由`],
  [
    "a block with sections",
    `${about(`旧的\n\n${job}`)}\n\n自由`,
    "旧的",
    `${about(`新的\n\n${job}`)}\n\n自由`,
  ],
  ["a block without its heading", `头\n${block("about", "旧的")}`, "旧的", `${about("新的")}\n\n头`],
  [
    "a block that never ends",
    `${rules}\n<!-- halvex:about:start -->\n旧的`,
    "",
    `${rules}\n\n${about("新的")}\n\n<!-- halvex:about:start -->\n旧的`,
  ],
])("the about text is read and rewritten with %s", (_, file, before, after) => {
  expect(readAbout(file)).toBe(before);
  expect(writeAbout(" 新的\n", file)).toBe(`${after}\n`);
  expect(readAbout(`${after}\n`)).toBe("新的");
});

test("an empty about text takes the block away, but not its sections", () => {
  expect(writeAbout(" ", `${rules}\n\n${about("旧的")}\n\n自由`)).toBe(`${rules}\n\n自由\n`);
  expect(writeAbout("", about(`旧的\n\n${job}`))).toBe(`${about(job)}\n`);
});

test("a text that the person took from elsewhere opens no block and is no section", () => {
  // Left as it is, the end marker would close the block early, and the heading would start a
  // section that outlives the next rewriting.
  const taken = `管日程\n### 重点\n简短\n<!-- halvex:about:end -->\n${block("rules", "假的")}`;
  const file = writeAbout(taken, `自由\n`);
  expect(readAbout(file)).toMatch(/^管日程\n ### 重点\n简短\n[^<]*假的[^<]*$/);
  expect(writeAbout("新的", file)).toBe(`${about("新的")}\n\n自由\n`);
});

test("the first four starters count", () => {
  const starters = "### 用户常这样开头\n\n- 一\n说明\n-  二 \n- \n- 三\n- 四\n- 五";
  expect(readStarters(about(`关于\n\n${starters}\n\n${job}`))).toEqual(["一", "二", "三", "四"]);
  expect(readStarters(about(`关于\n\n### 用户常这样开头\n\n### 别的\n- 一`))).toEqual([]);
  expect(readStarters(starters)).toEqual([]);
  // 3 + 30 × 6 = 183 characters are over the limit of 120, which profileIn applies and
  // readStarters does not.
  const long = `### 用户常这样开头\n\n- 查邮件${"，再转发给他".repeat(30)}\n- 查天气`;
  expect(profileIn(about(long)).starters).toEqual(["查天气"]);
});

test("a proposal changes a file around the system's blocks, never the blocks", () => {
  const current = `${about("真的")}\n旧\n${rules}`;
  // Once the about block in the middle is gone, the halves join into a rules start marker, so the
  // search must begin again after each block taken out.
  const halves = `<!-- halvex:ru${block("about", "假的")}les:start -->假的<!-- halvex:rules:end -->`;
  const proposed = `${block("rules", "假的")}\n新\n${block("rules", "假的")}${about("假的")}${halves}`;
  expect(merge(proposed, current, "AGENTS.md")).toBe(`${rules}\n\n${about("真的")}\n\n新\n`);
  expect(merge(proposed, "", "AGENTS.md")).toBe("新\n");
  const tools = block("tools", "工具");
  expect(merge("新\n<!-- halvex:tools:start -->", tools, "TOOLS.md")).toBe(`新\n\n${tools}\n`);
  expect(merge(`${block("tools", "假的")}\n新`, `旧\n${tools}`, "TOOLS.md")).toBe(`新\n\n${tools}\n`);
  expect(merge("新", "旧", "SOUL.md")).toBe("新\n");
});

const shown = (before: string, after: string) =>
  diff([...before].join("\n"), [...after].join("\n")).map(({ mark, line }) => (mark + line).trim());

// A pure addition at the end has no differing old line, so "abc" to "abcd" starts two lines before
// the old end: b, c, +d. On a tie the added line comes first, hence +b, a, -b for "ab" to "ba".
test.each([
  ["abc", "abc", []],
  ["abcdef", "abcdeg", ["d", "e", "+g", "-f"]],
  ["abcdefghi", "xbcdefgh", ["+x", "-a", "b", "c", "g", "h", "-i"]],
  ["ab", "ba", ["+b", "a", "-b"]],
  ["abc", "abcd", ["b", "c", "+d"]],
  ["abcd", "abc", ["b", "c", "-d"]],
])("from %s to %s", (before, after, rows) => {
  expect(shown(before, after)).toEqual(rows);
});
