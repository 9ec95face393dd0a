import { expect, test } from "vitest";
import type { ChatLine } from "./lines.ts";
import { type ToldState, tellingOf, wordsOf } from "./telling.ts";

const quiet: ToldState = {
  lines: {},
  hiddenLines: {},
  seen: {},
  failures: {},
  settled: {},
  visits: {},
  threads: {
    "agent:a:dashboard:1": { bot: "a", status: "failed", updatedAt: 1 },
    "agent:a:dashboard:2": { bot: "a", status: "done", updatedAt: 1 },
  },
  threadLines: {},
  threadNews: {},
  missed: {},
  unanswered: {},
};
const user = (text: string, state?: "failed" | "queued"): ChatLine => ({
  id: text,
  role: "user",
  text,
  files: [],
  ...(state && { send: { state, since: 0 } }),
});
const bot = (text: string, files: string[] = []): ChatLine => ({ id: text, role: "bot", text, files });
const asked: ChatLine = {
  id: "q",
  role: "ask",
  ask: { question: "哪天？", options: [], multi: false, allowCustom: true },
};

test.each<[string, Partial<ToldState>, Partial<ReturnType<typeof tellingOf>>]>([
  ["nothing", { lines: { a: [bot("好")] }, seen: { a: "好" } }, { unread: 0, alarming: false }],
  [
    "news, also of threads",
    {
      lines: { a: [bot("好"), bot("还有")] },
      seen: { a: "好" },
      threadNews: { "agent:a:dashboard:1": "发票", "agent:b:dashboard:2": "别的" },
    },
    { unread: 2, thread: { title: "发票", failed: true } },
  ],
  [
    "what did not go out",
    { lines: { a: [user("走", "failed"), bot("好")] } },
    {
      stuck: { why: "unsent", text: "走" },
      alarming: true,
    },
  ],
  ["nothing of what still waits to go out", { lines: { a: [user("走", "queued")] } }, { alarming: false }],
  ["what the Bot asks", { lines: { a: [asked] } }, { waits: "哪天？" }],
  [
    "what the Bot asks in a thread",
    { lines: { a: [user("走")] }, threadLines: { "agent:a:dashboard:2": [asked] } },
    { waits: "哪天？" },
  ],
  [
    "nothing of a thread's question that was answered",
    { threadLines: { "agent:a:dashboard:2": [asked, user("周五")] } },
    { waits: undefined },
  ],
  [
    "nothing of one that the person has left for the chat",
    {
      lines: { a: [{ ...user("走"), at: 2 }] },
      threadLines: { "agent:a:dashboard:2": [asked] },
    },
    { waits: undefined },
  ],
  [
    "no question that was deleted",
    { lines: { a: [asked] }, hiddenLines: { a: ["q"] } },
    { waits: undefined },
  ],
  [
    "what nobody allowed in time",
    { missed: { a: "读文件", b: "别的" } },
    { stuck: { why: "missed", text: "读文件" }, alarming: true },
  ],
  [
    "an answer that failed since the last visit",
    {
      failures: { a: { raw: "断了" } },
      settled: { a: { at: 20, ok: false } },
      visits: { a: 10 },
    },
    { stuck: { why: "failed", text: "断了" }, alarming: true },
  ],
  [
    "a failure that was seen in words alone",
    {
      failures: { a: { raw: "断了" } },
      settled: { a: { at: 20, ok: false } },
      visits: { a: 30 },
    },
    { stuck: { why: "failed", text: "断了" }, alarming: false },
  ],
])("a chat tells %s", (_, state, telling) => {
  expect(tellingOf({ ...quiet, ...state }, "a")).toMatchObject(telling);
});

test("a file is told by its name", () => {
  expect([bot("", ["花.png"]), bot("**好**", ["花.png"])].map(wordsOf)).toEqual(["花.png", "好"]);
});
