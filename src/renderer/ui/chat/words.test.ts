import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { newTurn } from "../../app/model/live.ts";
import { wordsOf } from "./words.ts";

const start = 1_000_000;
const line = (text: string, at = start): ChatLine => ({ id: text, role: "bot", text, files: [], at });
const asked: ChatLine = { id: "u", role: "user", text: "好了吗", files: [], at: start };
const tools = Array.from({ length: 12 }, (_, id): ChatLine => ({ id: `${id}`, role: "steps", steps: [] }));

test.each<[string, string[], ChatLine[], string[]]>([
  ["先查一下。[[pass]]", [], [], ["先查一下。"]],
  ["[[pass]]", ["先查一下。"], [], ["先查一下。"]],
  ["查到了。", ["先查一下。", "查到了。"], [], ["先查一下。", "查到了。"]],
  ["查到", ["先查一下。"], [line("先查一下。"), line("查到了。", start - 5000)], []],
  ["查到", [], [line("查到了。", start - 5001)], ["查到"]],
  ["查到了。", [], [line("查到了。", 0)], []],
  ["查到了。", [], [line("查到了。", 0), asked], ["查到了。"]],
  ["查到", [], [line("查到了。"), ...tools], []],
])("of %j after %j the chat shows what no line holds yet", (text, held, lines, words) => {
  expect(wordsOf(newTurn("key", start, { text, held }), lines)).toEqual(words);
});
