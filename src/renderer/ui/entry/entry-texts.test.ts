import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { preview, stamp } from "./entry-texts.ts";

const names = new Map([["digest", { name: "小满" }]]);

const bot = (text: string, more = {}): ChatLine => ({ id: text, role: "bot", text, files: [], ...more });
const person = (text: string): ChatLine => ({ id: text, role: "user", text, files: [] });
const card = (card: object, more = {}) => ({ id: "c", role: "card", card, ...more }) as ChatLine;

test.each<[string, ChatLine[]]>([
  ["", []],
  ["表 做好了", [bot("**表**\n\n做好了")]],
  ["小满：早", [bot("早", { speaker: "digest" })]],
  ["早", [bot("早", { speaker: "gone" })]],
  ["发了一段代码", [bot("```js\n1\n```")]],
  ["你：先看 这个", [bot("好"), person("先看\n 这个")]],
  ["好", [bot("好"), person(""), bot(""), { id: "n", role: "notice", text: "学会了", undo: false }]],
  ["好", [bot("好"), card({ kind: "link" }, { attach: true })]],
  ["模板：晨报", [card({ kind: "publish", title: "晨报" })]],
  ["连接 Notion", [card({ kind: "connect", name: "Notion" })]],
  ["卡片", [card({ kind: "weather" })]],
])("a chat's latest words are %j", (text, lines) => {
  expect(preview(lines, names)).toBe(text);
});

test("a chat tells by its name a file that is a Bot's whole answer", () => {
  const file = bot("", { files: ["报价.xlsx"], speaker: "digest" });
  expect(preview([person("给我报价"), file], names)).toBe("小满：报价.xlsx");
  expect(preview([file, person("谢谢")], names)).toBe("你：谢谢");
});

test.each([
  ["23:59", 0, 23, 59],
  ["09:05", 1, 9, 5],
  ["昨天", -1, 23, 59],
  ["周二", -2, 0, 0],
  ["周五", -6, 12, 0],
  ["3月5日", -7, 12, 0],
])("%s stands for a moment on day %i", (text, day, hour, minute) => {
  const now = new Date(2026, 2, 12, 0, 1).getTime();
  expect(stamp(new Date(2026, 2, 12 + day, hour, minute).getTime(), now)).toBe(text);
});
