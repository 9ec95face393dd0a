import { expect, test } from "vitest";
import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import type { TrailEntry } from "../../../src/shared/records.ts";
import { createRows, rowsOf } from "./rows.ts";

const half = 1_800_000;
const user = (id: string, at?: number, text = id): ChatLine => ({ id, role: "user", text, files: [], at });
const bot = (id: string, at?: number, text = id): ChatLine => ({ id, role: "bot", text, files: [], at });
const ask = (id: string): ChatLine => ({ id, role: "ask", ask: { question: id, options: [] } }) as never;
const trail = (id: string, at: number) => ({ id, at }) as TrailEntry;

test("a time stands above the first line that has one, and after a pause", () => {
  const lines = [ask("q"), user("a", 1000), bot("b", 1000 + half), ask("r"), bot("c", 1001 + 2 * half)];
  expect(rowsOf(lines, []).map(({ stamp }) => stamp)).toEqual([
    undefined,
    1000,
    undefined,
    undefined,
    1001 + 2 * half,
  ]);
});

test("what was allowed stands below the line that it followed", () => {
  const lines = [user("a", 1000), ask("q"), bot("b", 2000)];
  const trails = [trail("early", 999), trail("first", 1000), trail("second", 1999), trail("last", 9000)];
  expect(rowsOf(lines, trails).map((row) => row.trails?.map(({ id }) => id))).toEqual([
    ["first", "second"],
    undefined,
    ["last"],
  ]);
});

test("a question is answered by the next message, and only the last one is open", () => {
  const rows = rowsOf([ask("周几？"), bot("b"), user("周三"), ask("几点？")], []);
  expect(rows.map(({ answer, last }) => [answer, last])).toEqual([
    ["周三", undefined],
    [undefined, undefined],
    [undefined, undefined],
    [undefined, true],
  ]);
});

test("each member of a room is asked and answered by itself", () => {
  const by = (speaker: string, line: ChatLine, answer?: string) => ({ ...line, speaker, answer }) as ChatLine;
  const way = { ...user("a", 1, "Excel"), to: "b" } as ChatLine;
  const rows = rowsOf([by("a", ask("几点？")), by("b", ask("哪种？")), by("c", ask("谁？"), "我"), way], []);
  expect(rows.slice(0, 3).map(({ answer, last }) => [answer, last])).toEqual([
    [undefined, true],
    ["Excel", true],
    ["我", true],
  ]);
});

test("a row stays the same until it says something else", () => {
  const next = createRows();
  const lines = [user("a", 1000), ask("q")];
  const before = next(lines, [trail("t", 1500)]);
  const after = next([...lines, user("周三", 2000)], [trail("t", 1500)]);
  expect(after[0]).toBe(before[0]);
  expect(after[1]).toMatchObject({ answer: "周三" });
});

test("messages that are named alike have a row each", () => {
  const said = (id: string): ChatLine => ({ id, role: "user", text: id, files: [], nonce: "same" });
  const keys = (...lines: ChatLine[]) => rowsOf(lines, []).map(({ key }) => key);
  const [first, second] = keys(said("a"), said("b"));
  expect(first).not.toBe(second);
  // Those that stand there keep their rows when another one comes.
  expect(keys(said("a"), said("b"), said("c")).slice(0, 2)).toEqual([first, second]);
});
