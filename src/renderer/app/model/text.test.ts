import { expect, it, test } from "vitest";
import { cleanBot, cleanUser, mediaNames, plain, quoteOf, readable, stamp, writtenBy } from "./text.ts";

const inbound = "media://inbound/合同 v2---0f8fad5b-d9cb.pdf";

test.each([
  [
    "[回复：改[一]下]\n好\n[mentions: 安娜, 二=anna, 李=li]",
    {
      text: "好",
      files: [],
      quote: "改[一]下",
      mentions: [
        { id: "anna", name: "安娜, 二" },
        { id: "li", name: "李" },
      ],
    },
  ],
  [`看看\n[media attached: ${inbound}]`, { text: "看看", files: ["合同 v2.pdf"] }],
  [`[Media attached: ${inbound} (application/pdf)]`, { text: "", files: ["合同 v2.pdf"] }],
  [`[media attached: ${inbound} and more]`, { text: `[media attached: ${inbound} and more]`, files: [] }],
  ['在？\n[group: "家" | members: a]\n[group-context: a: b]\n[group-turn: x]', { text: "在？", files: [] }],
  ["[mentions: a=b]\n\n最后一行", { text: "[mentions: a=b]\n\n最后一行", files: [] }],
  [" \n\t甲\t乙\n丙\t1\t2\t\n", { text: "\t甲\t乙\n丙\t1\t2", files: [] }],
  ["[回复：好]\n\t[甲]", { text: "\t[甲]", files: [], quote: "好" }],
  ["\t\n\t", { text: "", files: [] }],
  ["数组 [1]\n[group:x]", { text: "数组 [1]\n[group:x]", files: [] }],
])("a person wrote %j", (text, written) => {
  expect(cleanUser(text)).toEqual(written);
});

test.each([
  [" [[react:👍]] 好\n\n\n\n的 ", "好\n\n的"],
  ["图\nMEDIA:/tmp/a b.png\n完", "图\n\n完"],
  ["```\nMEDIA:a.png\n```", "```\n\n```"],
  ["MEDIA: a`b`c\n见 MEDIA: x", "MEDIA: a`b`c\n见 MEDIA: x"],
  ["先说\n```halvex-turn\n{", "先说"],
  ["[[time:2026-01-01]] 见", "[[time:2026-01-01]] 见"],
])("a Bot's %j reads %j", (text, clean) => {
  expect(cleanBot(text)).toBe(clean);
});

it("leaves a Bot's code its blank lines", () => {
  const code = "```py\na\n\n\nb\n```";
  expect(writtenBy(`好\n\n\n${code}\n\n\n完`)).toBe(`好\n\n${code}\n\n完`);
  expect(writtenBy("~~~\na\n\n\nb")).toBe("~~~\na\n\n\nb");
});

it("finds the names of the files that a Bot hands over", () => {
  expect(mediaNames(" media: `FILE:///tmp/a b.png` \nMEDIA:C:\\x\\y.pdf\nMEDIA:/tmp/\nMEDIA:")).toEqual([
    "a b.png",
    "y.pdf",
  ]);
});

test.each([
  ["# 标题\n\n> **重点** _在这_ [链接](https://a.example) ![图](b.png)", "标题 重点 在这 链接 图"],
  ["前\n```js\nlet a;\n```\n后\n---\n| a | b |\n|---|:-:|\n| 1 | 2 |", "前 后 a b 1 2"],
  ["| a | b |\n|:-|--:|\n| 1 | 2 |", "a b 1 2"],
  [
    "见 my_file_v2.txt 和 __init__.py，若 a > b | c，#3 排第 1",
    "见 my_file_v2.txt 和 init.py，若 a > b | c，#3 排第 1",
  ],
  ["> > 用 `**kwargs`、`a|b` 和 2**10，**不是** 3**4，~5 天", "用 **kwargs、a|b 和 2**10，不是 3**4，~5 天"],
])("%j as one line", (text, line) => {
  expect(plain(text)).toBe(line);
});

it("quotes 80 characters, never half of one, and nothing that ends the quotation", () => {
  expect(quoteOf("好]\n发吧，我同意[x")).toBe("好］ 发吧，我同意［x");
  expect(quoteOf("```js\nlet a = 1\n```")).toBe("let a = 1");
  expect(quoteOf("字".repeat(80))).toBe("字".repeat(80));
  expect(quoteOf("字".repeat(81))).toBe(`${"字".repeat(79)}…`);
  expect(quoteOf(`${"字".repeat(78)}👍👍`)).toBe(`${"字".repeat(78)}…`);
});

test.each([
  ["## 标题\n> 引用 **粗** __粗__ *斜* 2*3*4", "标题\n引用 粗 粗 斜 2*3*4"],
  ["原价 ~~12~~ 10<br>\\*含税", "原价 12 10\n*含税"],
  ["| a | **b** |\n| --- | :-: |\n| 1 | 2 |", "a\tb\n1\t2"],
  ["a | b\n:-|-\n1 | 2", "a | b\n1 | 2"],
  [
    "[文档](https://a.example '题') [https://b.example](https://b.example) ![图](c.png) [百科](https://a.example/b_(c))",
    "文档（https://a.example） https://b.example 图 百科（https://a.example/b_(c)）",
  ],
  [
    "看：\n```py\n# 注释\ndef __init__(self): a = [1](2)\n```\n用 `__name__`",
    "看：\n# 注释\ndef __init__(self): a = [1](2)\n\n用 __name__",
  ],
  [
    "好。\n\n[a]: https://a.example '没人看见的话'\n[B]: https://b.example\n\n见 [b] 和 [这里][b]\n[c]: d",
    "好。\n\n见 b（https://b.example） 和 这里（https://b.example）\n[c]: d",
  ],
])("%j for the clipboard", (text, copied) => {
  expect(readable(text)).toBe(copied);
});

test.each([
  [[2026, 0, 2, 9, 5], "今天 09:05"],
  [[2026, 0, 1, 23, 59], "昨天 23:59"],
  [[2025, 11, 30, 8, 0], "周二 08:00"],
  [[2026, 0, 4, 8, 0], "周日 08:00"],
  [[2025, 11, 26, 8, 0], "2025年12月26日 08:00"],
  [[2026, 0, 9, 8, 0], "1月9日 08:00"],
] as [number[], string][])("%j is %s", (parts, words) => {
  const time = (year: number, ...rest: number[]) =>
    new Date(year, rest[0]!, rest[1], rest[2], rest[3]).getTime();
  const [year, ...rest] = parts;
  expect(stamp(time(year!, ...rest), time(2026, 0, 2, 20, 0))).toBe(words);
});

it("does not lose itself in marks that never close", () => {
  for (const mark of [
    "[](",
    "[",
    "*a",
    "__a",
    "``` ",
    "| ",
    "- ",
    "\n",
    "[[react:",
    "[a]: b (\n",
    "```halvex-form\n{",
  ]) {
    const text = mark.repeat(60_000 / mark.length);
    const before = process.cpuUsage();
    for (const read of [cleanBot, cleanUser, plain, quoteOf, readable]) read(text);
    expect(process.cpuUsage(before).user / 1000, mark).toBeLessThan(1500);
  }
});
