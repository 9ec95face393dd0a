import { expect, test } from "vitest";
import {
  amount,
  cut,
  given,
  jsonRecord,
  list,
  many,
  needing,
  number,
  numeric,
  secureAddress,
  shape,
  string,
  text,
  webAddress,
} from "./read.ts";

test("a cut leaves no half character", () => {
  expect(cut("ab😀", 3)).toBe("ab");
  expect(cut("ab😀", 4)).toBe("ab😀");
  expect(cut("a😀b", 3)).toBe("a😀");
  expect(text("  中文 😀😀  ", 4)).toBe("中文 ");
  expect(text(" \u202e 元\u2067 ")).toBe("元");
  expect(text("咖啡\ud83d")).toBe("咖啡\ufffd");
});

test("words that only programs see are left out, and flags and the shapes of letters stay", () => {
  const england = "🏴\u{e0067}\u{e0062}\u{e0065}\u{e006e}\u{e0067}\u{e007f}";
  expect(text(`好\u{e0068}\u{e0069} ${england}\u{e0068} 葛\u{e0100}a\u{e0120}`)).toBe(
    `好 ${england} 葛\u{e0100}a`,
  );
});

test.each([
  ["https://a.example/x", true, true],
  ["  http://a.example ", true, false],
  ["HTTPS://a.example", false, false],
  ["https://a.example/x y", false, false],
  ["ftp://a.example", false, false],
  ["javascript:alert(1)//https://a.example", false, false],
  [["https://a.example"], false, false],
])("only http and https count as addresses: %j", (value, web, secure) => {
  expect([webAddress(value) !== "", secureAddress(value) !== ""]).toEqual([web, secure]);
});

test.each([
  [" 2.5 ", 2.5],
  ["", undefined],
  ["1e999", undefined],
  [true, undefined],
  [[3], undefined],
  [null, undefined],
])("%j as a number is %j", (value, expected) => {
  expect(numeric(value)).toBe(expected);
});

test.each([' {"a":1}', "[1]", '{"a":', "plain", 7])("only a JSON record is read: %j", (value) => {
  expect(jsonRecord(value)).toEqual(value === ' {"a":1}' ? { a: 1 } : undefined);
});

test("a record is read member by member, and what is missing or wrong stays away", () => {
  const read = shape({ id: string, at: number, note: given(string), parts: many(shape({ size: amount })) });
  expect(read({ id: 7, at: "now", note: "", parts: [{ size: 2 }, null], more: 1 })).toEqual({
    id: "",
    parts: [{ size: 2 }, { size: 0 }],
  });
  expect(Object.keys(read(null))).toEqual(["id", "parts"]);
  expect(read({ id: "a", at: 0, note: "b" })).toEqual({ id: "a", at: 0, note: "b", parts: [] });
});

test("of a list's first records those count that have what they need", () => {
  const read = many(needing(shape({ id: string, at: number, on: list }), "id", "at", "on"), 5);
  const whole = { id: "a", at: 0, on: [1] };
  expect(
    read([whole, { ...whole, id: "" }, { ...whole, at: "0" }, { ...whole, on: 1 }, null, whole]),
  ).toEqual([whole]);
});
