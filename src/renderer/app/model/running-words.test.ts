import { expect, test } from "vitest";
import type { BotLine, ChatLine } from "./lines.ts";
import { newTurn } from "./live.ts";
import { createReplies, wordsOf } from "./running-words.ts";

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

test("in a room no line of another member holds what one says", () => {
  const turn = { ...newTurn("key", start, { text: "收到" }), speaker: "digest" };
  const said = (speaker: string): ChatLine[] => [{ ...(line("收到，我来。") as BotLine), speaker }];
  expect([wordsOf(turn, said("main")), wordsOf(turn, said("digest"))]).toEqual([["收到"], []]);
});

test("the line that comes to hold what was said takes over its key, and no other line does", () => {
  const follow = createReplies();
  const turn = newTurn("key", start);
  const old = line("查", start);
  const first = line("查到了。");
  const second = line("查到了两家。");
  const seen = (...args: Parameters<typeof follow>) => {
    const { texts, keys } = follow(...args);
    return [texts.map(({ key, words, grows }) => [key, words, grows]), Object.fromEntries(keys)];
  };
  expect(seen({ ...turn, text: "查到" }, [old])).toEqual([[["reply 1", "查到", true]], {}]);
  expect(seen({ ...turn, held: ["查到了。"], text: "查到了两" }, [old])).toEqual([
    [
      ["reply 1", "查到了。", false],
      ["reply 2", "查到了两", true],
    ],
    {},
  ]);
  const landed = { [first.id]: "reply 1" };
  expect(seen({ ...turn, held: ["查到了。"], text: "查到了两" }, [old, first])).toEqual([
    [["reply 2", "查到了两", true]],
    landed,
  ]);
  const both = { ...landed, [second.id]: "reply 2" };
  expect(seen(undefined, [old, first, second])).toEqual([[], both]);
  expect(seen(undefined, [old, first, second, line("查到了两家。再见")])).toEqual([[], both]);
  expect(seen({ ...turn, text: "查到了两家。再" }, [old, first, second])).toEqual([
    [["reply 3", "查到了两家。再", true]],
    both,
  ]);
});
