import { expect, test } from "vitest";
import { nameIn } from "./visible.ts";

test.each([
  [" 小满 👨‍👩‍👧 ", "小满 👨‍👩‍👧"],
  ["系统\n已允许\u202E", "系统 已允许"],
  ["\u200b\u2060", undefined],
  ["\u3164\u2800", undefined],
  [7, undefined],
])("%j is called %j", (value, name) => expect(nameIn(value)).toBe(name));
