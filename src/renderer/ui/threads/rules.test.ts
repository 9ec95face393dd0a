/*
 * Checks how threads are split into active and earlier, what state a task has, and how ages are
 * worded. Ages are counted back from one fixed time, so the results don't depend on when the tests
 * run.
 */
import { expect, test } from "vitest";
import { newTurn } from "../../app/model/live.ts";
import type { ThreadInfo } from "../../app/store/state.ts";
import { ageText, arrange, taskStateOf } from "./rules.ts";

const minute = 60_000;
/**
 * Months count from 0, so this is 9 March at noon, local time.
 */
const now = new Date(2026, 2, 9, 12).getTime();

test("what runs and the newest that finished lately are active", () => {
  const thread = (key: string, minutes: number, status: ThreadInfo["status"] = "done"): ThreadInfo => ({
    key,
    bot: "main",
    title: key,
    status,
    updatedAt: now - minutes * minute,
  });
  const done = [1, 2, 3, 4, 5, 6].map((minutes) => thread(`done ${minutes}`, minutes));
  const keys = (threads: readonly ThreadInfo[], live = {}) => {
    const { active, earlier } = arrange(threads, live, now);
    return [active, earlier].map((some) => some.map(({ key }) => key));
  };
  // Three days old, yet active because it runs. It still sorts by its age, so it comes last, after
  // five finished ones have filled the cap and "done 6" has dropped out.
  const running = thread("running", 3 * 1440, "running");
  expect(keys([running, ...done.toReversed()])).toEqual([
    ["done 1", "done 2", "done 3", "done 4", "done 5", "running"],
    ["done 6"],
  ]);
  // The limit is two hours and strict: 119 minutes is still active, 120 is not. "at work" is long
  // past it, but has a live turn.
  const old = [thread("fresh", 119), thread("old", 120), thread("at work", 500)];
  expect(keys(old, { "at work": newTurn("at work", now) })).toEqual([["fresh", "at work"], ["old"]]);
});

test("a task that has just begun runs before it is listed; one that is no longer listed has no state", () => {
  const threads = { task: { key: "task", bot: "main", title: "", status: "done", updatedAt: now } as const };
  // Two seconds is under the ten allowed for listing, a minute is over. Once listed, the thread's
  // own status wins.
  const state = (at: number, listed = {}) => taskStateOf({ live: {}, threads: listed }, { at }, "task", now);
  expect([state(now - 2000), state(now - 2000, threads), state(now - minute)]).toEqual([
    "running",
    "done",
    undefined,
  ]);
});

// The last row is 1420 minutes, 23.67 hours, which rounds to 24 and so gives the day.
test.each([
  [0.3, "刚刚"],
  [0.5, "1 分钟前"],
  [89, "1 小时前"],
  [90, "2 小时前"],
  [23 * 60 + 40, "3/8"],
])("a change %s minutes ago is dated %s", (minutes, words) => {
  expect(ageText(now - minutes * minute, now)).toBe(words);
});
