import { expect, test } from "vitest";
import { string } from "../../../shared/read.ts";
import { heldClock } from "../../demo/world/held-clock.ts";
import { keysOf, memoryStorage } from "./surroundings.ts";
import { createTyped } from "./typed.ts";

function open(storage = memoryStorage()) {
  const clock = heldClock(1000);
  return { storage, clock, typed: createTyped({ storage, clock }) };
}

test("what is typed outlives the page, secrets excepted, and costs the disk nothing at each key", () => {
  const { storage, clock, typed } = open();
  for (const words of ["周", "周四", "周四下午"]) typed.put("main 7 answer", words, true);
  typed.put("main 7 password", "hunter2", false);
  expect(keysOf(storage)).toEqual([]);
  clock.pass(300);

  const later = open(storage).typed;
  expect(later.at("main 7 answer", string)).toBe("周四下午");
  expect(later.at("main 8 answer", string)).toBeUndefined();
  expect(later.at("main 7 password")).toBeUndefined();
  later.forget("main 7 answer");
  expect(open(storage).typed.at("main 7 answer", string)).toBeUndefined();
});

test("a place that another window shows follows it, unless somebody writes there right now", () => {
  const { storage, clock, typed } = open();
  const key = "halvex.words.main 7 answer";
  const other = (words: string) => {
    storage.setItem(key, JSON.stringify({ at: 1, words }));
    typed.adopt(key);
  };
  typed.put("main 7 answer", "旧的", true);
  clock.pass(300);
  let told = 0;
  typed.hear("main 7 answer", () => told++);
  other("改过的");
  expect([typed.at("main 7 answer", string), told]).toEqual(["改过的", 1]);
  typed.put("main 7 answer", "这里写的", true);
  other("那边的");
  expect(typed.at("main 7 answer", string)).toBe("这里写的");
});

test("what is typed while the words before are on their way goes on where those go", () => {
  const { typed } = open();
  typed.put("main 7 answer", "为什么还有一句", true);
  typed.goOnAt("thread answer", "main 7 answer", "为什么");
  expect(typed.at("thread answer", string)).toBe("还有一句");
  expect(typed.at("main 7 answer", string)).toBeUndefined();
});

test("a thread's words wait for their gateway, those of the page go with it", () => {
  const storage = memoryStorage();
  const { typed } = open(storage);
  typed.put("agent:main:dashboard:1 answer", "写到一半", true);
  typed.put(" lesson", "订酒店", true);
  typed.leave();
  const later = open(storage).typed;
  expect(later.at("agent:main:dashboard:1 answer", string)).toBe("写到一半");
  expect(later.at(" lesson", string)).toBeUndefined();
});

test("of very many places the oldest go first", () => {
  const { storage, clock, typed } = open();
  for (let index = 0; index < 320; index++) {
    typed.put(`main ${index} answer`, "好", true);
    clock.pass(300);
  }
  expect(storage.length).toBe(300);
  expect(storage.getItem("halvex.words.main 319 answer")).not.toBeNull();
  expect(storage.getItem("halvex.words.main 19 answer")).toBeNull();
});
