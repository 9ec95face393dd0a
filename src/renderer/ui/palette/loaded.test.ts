/*
 * Checks how reading in slices and searching work together. search sees just the lines whose text
 * readOn has stored, so each test reads first and then compares the ids that come back.
 */
import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { readOn, search } from "./loaded.ts";

const said = (id: string, text: string, at?: number): ChatLine => ({ id, role: "bot", text, files: [], at });

test("the newest lines with every word are found, those without a time last, once they have been read", () => {
  const chats = {
    a: [said("old", "**周会** Report", 1), said("timeless", "report 周会"), said("other", "周会", 9)],
    b: [said("new", "Report：周会", 5)],
    gone: [said("gone", "周会 report", 9)],
  };
  const find = (...words: string[]) =>
    search(chats, words, (chat) => chat !== "gone").map(({ line }) => line.id);
  // Time for two lines: old and timeless are read and the third line ends the slice. The next call
  // goes on from there.
  let left = 2;
  expect(readOn(chats, () => left-- > 0)).toBe(false);
  expect(find("周会", "report")).toEqual(["old", "timeless"]);
  expect(readOn(chats, () => true)).toBe(true);
  expect(find("周会", "report")).toEqual(["new", "old", "timeless"]);
});

test("of many lines the newest fifty are found", () => {
  // 37 and 200 share no factor, so each of 0 to 199 comes once, out of order.
  const times = Array.from({ length: 200 }, (_, index) => (index * 37) % 200);
  const chats = { a: times.map((at) => said(`${at}`, "周会", at + 1)) };
  readOn(chats, () => true);
  expect(search(chats, ["周会"], () => true).map(({ line }) => line.id)).toEqual(
    Array.from({ length: 50 }, (_, index) => `${199 - index}`),
  );
});
