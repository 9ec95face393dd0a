import { expect, test } from "vitest";
import { newTurn } from "../model/live.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { firstState } from "./first-state.ts";
import type { StoreState } from "./state.ts";
import { changedChats } from "./use-chat.ts";

const before: StoreState = {
  ...firstState(memoryStorage()),
  drafts: { a: "x" },
  live: { "agent:room:g1:main": newTurn("", 0, { workers: ["a"] }) },
};
const turn = newTurn("", 0);

test.each<[string, Partial<StoreState>, string[] | undefined]>([
  ["a line", { lines: { b: [] } }, ["b"]],
  ["a draft that is gone", { drafts: {} }, ["a"]],
  ["what was said in a thread", { threadLines: { "agent:b:dashboard:1": [] } }, ["b"]],
  ["a Bot's reply", { live: { ...before.live, "agent:b:main": turn } }, ["b"]],
  [
    "another member at work",
    { live: { "agent:room:g1:main": newTurn("", 0, { workers: ["a", "b"] }) } },
    ["room:g1", "a", "b"],
  ],
  ["what only other screens show", { thread: "t", prefs: { ...before.prefs } }, []],
  ["the selection", { selection: "b" }, undefined],
])("%s concerns some chats, or all", (_, change, expected) => {
  const chats = changedChats(before, { ...before, ...change });
  expect(chats && [...chats]).toEqual(expected);
});
