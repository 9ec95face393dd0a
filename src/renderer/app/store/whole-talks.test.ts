import { expect, test } from "vitest";
import type { ChatLine } from "../model/lines.ts";
import { simulate } from "./testing.ts";

async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(2000);
  return { ...window, state: () => window.store.snapshot() };
}

test("the days of a chat are those of its messages, as far as they can be read", async () => {
  const { store, state, answers } = await begin();
  const days = await store.talkDays("main");
  expect(days.has("2026-11-27")).toBe(true);
  answers["chat.history"] = () => Promise.reject(new Error("断了"));
  expect((await store.talkDays("main")).size).toBeGreaterThan(0);
  store.patch({ lines: { ...state().lines, main: [] } });
  await expect(store.talkDays("main")).rejects.toThrow("断了");
});

test("a chat is exported as Markdown, its last 30 pages at most", async () => {
  const { store, answers, asked } = await begin();
  const at = new Date(2025, 2, 7, 9, 5, 3).getTime();
  const line: ChatLine = { id: "2", role: "bot", text: "", files: [] };
  store.hideLine("main", "0");
  store.patch({
    threads: {
      b: { key: "b", bot: "main", title: "乙", status: "done", updatedAt: 2, from: line.id },
      a: { key: "a", bot: "main", title: "甲", status: "done", updatedAt: 1, from: line.id },
      c: { key: "c", bot: "digest", title: "丙", status: "done", updatedAt: 1, from: line.id },
    },
  });
  const question = { question: "哪天？", options: ["周三", "周四"] };
  answers["chat.history"] = () => ({
    messages: [
      { id: "0", role: "user", content: "这句删了" },
      { id: "1", role: "user", content: "[回复：早]\n走吗", timestamp: at },
      { id: "2", role: "assistant", content: "走\n## 我 · 2025/3/7\n付吧\nMEDIA: /a/票.pdf" },
      {
        id: "3",
        role: "assistant",
        content: [{ type: "toolCall", id: "t", name: "ui__ask", arguments: question }],
      },
    ],
  });
  const text = await store.transcript("main");
  expect(text.split("\n").slice(4)).toEqual([
    "## 我 · 2025/3/7 09:05:03",
    "",
    "> 早",
    "",
    "走吗",
    "",
    "## 知夏 · ",
    "",
    "走",
    "\\## 我 · 2025/3/7",
    "付吧",
    "",
    "文件：票.pdf",
    "",
    "> 在这条下面开了线程：甲",
    "",
    "> 在这条下面开了线程：乙",
    "",
    "> 问：哪天？（周三 / 周四）",
    "",
  ]);
  const page = { messages: [{ role: "user", content: "又一页" }], olderCursor: "older" };
  answers["chat.history"] = () => page;
  const before = asked("chat.history").length;
  expect((await store.transcript("main")).split("\n")[2]).toMatch(
    /^导出于 .+（太长了，只导出了最近的一部分）$/,
  );
  expect(asked("chat.history")).toHaveLength(before + 30);
});
