import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { quoted } from "../../app/model/quoted.ts";
import type { Store } from "../../app/store/ops.ts";
import { simulate } from "../../app/store/testing.ts";
import { jumpTo, jumpToDay, jumpToPin, showQuoted } from "./jumps.ts";
import { createView } from "./view.ts";

const lines = (
  [
    ["user", "价格呢？"],
    ["bot", "三家都有**免费版**：\n\n| 产品 | 起价 |\n| --- | --- |\n| 甲 | $10 |"],
    ["bot", "", "报价.xlsx"],
    ["user", "我看三家都有免费版"],
    ["bot", "对，见[1]。"],
    ["user", "价格呢？"],
  ] as const
).map(([role, text, ...files], id) => ({ id: `${id}`, role, text, files }) as unknown as ChatLine);

test.each([
  ["the message before the answer, not a later one", "价格呢？", "0"],
  ["a message by its first words before one that has them inside", "三家都有免费版：", "1"],
  ["a part of a message", "产品起价甲", "1"],
  ["words in square brackets", "见［1］", "4"],
  ["a file", "报价.xlsx", "2"],
  ["a file that a question was about", "文件「报价.xlsx」", "2"],
  ["nothing", "没人说过", undefined],
])("a quote leads to %s", (_, words, id) => {
  expect(quoted(lines, "5", words)?.id).toBe(id);
});

globalThis.requestAnimationFrame = (run) => setTimeout(run) as unknown as number;

/** A chat with a message at noon of each of these days, of which the last is loaded; the others come one by one. */
function chatOf(...days: string[]) {
  const all = days.map(
    (day): ChatLine => ({ id: day, role: "user", text: "", files: [], at: Date.parse(`${day}T12:00`) }),
  );
  const hidden: string[] = [];
  let versions = 2;
  let loaded = 1;
  let reachable = true;
  let pages = 0;
  const store = {
    snapshot: () => ({ lines: { a: all.slice(-loaded) }, loaded: { a: true }, hiddenLines: { a: hidden } }),
    branches: async () => [{ active: true }, { active: false }].slice(0, versions),
    outOfSight: () => [],
    hasEarlier: () => loaded < all.length,
    async findEarlier(_: string, find: (lines: readonly ChatLine[]) => unknown) {
      let found = find(all.slice(-loaded));
      for (; found === undefined && loaded < all.length; found = find(all.slice(-loaded))) {
        await Promise.resolve();
        pages++;
        if (!reachable) throw new Error("断了");
        loaded++;
      }
      return found;
    },
  } as unknown as Store;
  const view = createView({ chat: "a", room: false, solo: false, store, onPanel: () => {} });
  const shown: string[] = [];
  view.list = { following: false, follow() {}, turn() {}, show: (line) => void shown.push(line) };
  return {
    view,
    shown,
    hidden,
    pages: () => pages,
    beginAfresh() {
      versions = 1;
    },
    cut(now = true) {
      reachable = !now;
    },
  };
}

const days = ["2025-03-01", "2025-03-04", "2025-03-09", "2026-01-02"];

test.each([
  ["2025-03-04", "2025-03-04", 3],
  ["2025-03-05", "2025-03-09", 2],
  ["2026-01-02", "2026-01-02", 1],
  ["2024-12-31", "2025-03-01", 3],
])("a jump to %s leads to the message of %s", async (day, line, pages) => {
  const chat = chatOf(...days);
  await jumpToDay(chat.view, day);
  expect(chat.shown).toEqual([line]);
  expect(chat.pages()).toBe(pages);
  expect(chat.view.get().journey).toBeUndefined();
});

test.each([
  ["the message", { id: "2025-03-04" }, 2, ["2025-03-04"], ""],
  ["another version", { id: "gone", at: Date.parse("2025-03-06") }, 2, [], "这条消息在对话的另一个版本里。"],
  ["another version, of no known time", { id: "gone" }, 3, [], "这条消息在对话的另一个版本里。"],
])("a pin leads to %s", async (_, pin, pages, shown, problem) => {
  const chat = chatOf(...days);
  await jumpToPin(chat.view, { text: "", t: 0, ...pin });
  expect([chat.pages(), chat.shown, chat.view.get().problem]).toEqual([pages, shown, problem]);
});

test("nothing leads to a message that was deleted", async () => {
  const { view, shown, hidden } = chatOf(...days);
  hidden.push("2025-03-04");
  await jumpToDay(view, "2025-03-04");
  expect(shown).toEqual(["2025-03-09"]);
  await jumpTo(view, "2025-03-04");
  expect([shown.length, view.get().problem]).toEqual([1, "这条消息已经删除了。"]);
});

test("a pinned message that went with an earlier conversation is in no other version", async () => {
  const { view, beginAfresh } = chatOf(...days);
  beginAfresh();
  await jumpToPin(view, { id: "gone", text: "", t: 0 });
  expect(view.get().problem).toBe("这条消息在重新开始之前的对话里。");
});

test("a quote of what was said long ago leads there, though the window holds the last pages alone", async () => {
  const { open, pass, world } = simulate();
  const chat = { sessionKey: "agent:main:main", agentId: "main" };
  await world.request("sessions.reset", { key: chat.sessionKey });
  for (let number = 1; number <= 3000; number++)
    await world.request("chat.inject", { ...chat, message: `第 ${number} 句。` });
  const { store } = await open();
  await pass(1000);
  const view = createView({ chat: "main", room: false, solo: false, store, onPanel: () => {} });
  const shown: string[] = [];
  view.list = { following: false, follow() {}, turn() {}, show: (line) => void shown.push(line) };
  const { lines } = store.snapshot();
  await showQuoted(view, { id: lines.main!.at(-1)!.id, quote: "第 9 句。" });
  const said = store.snapshot().lines.main!.find(({ id }) => id === shown[0]);
  expect(said).toMatchObject({ text: "第 9 句。" });
});

test("what is out of sight while a message is rewritten is not looked for in the whole chat", async () => {
  const { open, pass, world } = simulate();
  const chat = { sessionKey: "agent:main:main", agentId: "main" };
  await world.request("sessions.reset", { key: chat.sessionKey });
  for (let number = 1; number <= 1000; number++)
    await world.request("chat.inject", { ...chat, message: `第 ${number} 句。` });
  await world.request("chat.send", { ...chat, message: "行程定了吗", idempotencyKey: "1" });
  const { store, asked } = await open();
  await pass(60_000);
  const view = createView({ chat: "main", room: false, solo: false, store, onPanel: () => {} });
  const lines = store.snapshot().lines.main!;
  await store.rewrite("main", lines.findLast(({ role }) => role === "user")!.id);
  const read = asked("chat.history").length;
  const answer = lines.at(-1)!.id;
  await jumpTo(view, answer);
  expect(view.get().problem).toContain("改写");
  view.set({ problem: "" });
  await jumpToPin(view, { id: answer, text: "", t: 0 });
  expect(view.get().problem).toContain("改写");
  expect(asked("chat.history")).toHaveLength(read);
});

test("a jump shows at once that it is on its way, and ends when it is left", async () => {
  const chat = chatOf(...days);
  const jump = jumpToDay(chat.view, "2025-03-01");
  expect(chat.view.get().journey?.to).toBe("2025年3月1日");
  chat.view.get().journey!.leave();
  await jump;
  expect([chat.shown, chat.view.get().problem, chat.view.get().journey]).toEqual([[], "", undefined]);
});

test("a day that can't be reached is not taken for another", async () => {
  const chat = chatOf(...days);
  chat.cut();
  await jumpToDay(chat.view, "2025-03-04");
  expect(chat.shown).toEqual([]);
  expect(chat.view.get().problem).toBe("没翻到2025年3月4日，再试一次。");
  chat.cut(false);
  await jumpToDay(chat.view, "2025-03-04");
  expect([chat.shown, chat.view.get().problem]).toEqual([["2025-03-04"], ""]);
  await jumpToDay(chat.view, "2026-02-01");
  expect(chat.view.get().problem).toBe("那天之后还没有消息。");
});
