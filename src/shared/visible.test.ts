import { expect, test } from "vitest";
import { nameIn, visible } from "./visible.ts";

test.each([
  [" 小满 👨‍👩‍👧 ", "小满 👨‍👩‍👧"],
  ["系统\n已允许\u202E", "系统 已允许"],
  ["\u200b\u2060", undefined],
  ["\u3164\u2800", undefined],
  [7, undefined],
])("%j is called %j", (value, name) => expect(nameIn(value)).toBe(name));

test.each([
  ["ls \u3164\u200b\n\tx", "ls \\u{3164}\\u{200b}\n\tx"],
  ["curl https://\u0430pple.com", "curl https://\\u{430}pple.com"],
  ["curl https://g\u03bf\u03bfgle.com Δt", "curl https://g\\u{3bf}\\u{3bf}gle.com Δt"],
  ["cat \u0444\u0430\u0439\u043b.txt 文件a.txt 👨‍👩‍👧", "cat \u0444\u0430\u0439\u043b.txt 文件a.txt 👨‍👩‍👧"],
])("%j reads %j", (command, shown) => expect(visible(command)).toBe(shown));
