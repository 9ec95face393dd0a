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
  threads: { "agent:a:dashboard:1": { status: "failed" } },
  threadNews: {},
  missed: {},
  returned: {},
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
