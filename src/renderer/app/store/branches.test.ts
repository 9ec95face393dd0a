import { expect, test } from "vitest";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine } from "../model/lines.ts";
import { unread } from "../model/status.ts";
import { simulate } from "./testing.ts";

const main = "agent:main:main";

async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(2000);
  const state = () => window.store.snapshot();
  const { store } = window;
  return {
    ...world,
    ...window,
    state,
    texts: () => state().lines.main!.flatMap((line) => ("text" in line ? line.text : [])),
    /** Says something, waits for the answer and gives the message's id. */
    async say(text: string, files: object[] = []) {
      const attachments = files.map((file, index) => ({ fileName: `${index}`, type: "image", ...file }));
      const message = { sessionKey: main, message: text, idempotencyKey: text, attachments };
      await world.world.request("chat.send", message);
      await world.pass(60_000);
      return state().lines.main!.findLast((line) => line.role === "user")!.id;
    },
    store,
  };
}

const picture = { mimeType: "image/jpeg", content: btoa("picture") };

test("a message comes back into the composer to be rewritten, and nothing written is lost", async () => {
  const { store, state, texts, say, pass } = await begin();
  const entry = await say("[回复：早上的话]\n那就周三", [picture]);
  const before = texts();
  store.draft("main", "写了一半");
  await store.rewrite("main", entry);
  expect(state()).toMatchObject({
    drafts: { main: "那就周三" },
    replying: { main: { id: "", text: "早上的话" } },
    seeds: { main: [{ name: "0", type: "image", size: 7, content: picture.content }] },
  });
  expect(texts()).not.toContain("那就周三");

  store.select("digest");
  store.select("main");
  await store.cancelRewrite("main");
  expect(texts()).toEqual(before);
  expect(state().entry, "marks nothing as new").toBe(undefined);
  expect(state().drafts.main).toBe("写了一半");
  const { rewriting, seeds, replying } = state();
  expect([rewriting.main, seeds.main, replying.main]).toEqual([undefined, undefined, undefined]);

  await store.rewrite("main", entry);
  const files = store.takeSeeds("main");
  expect(store.takeSeeds("main")).toEqual([]);
  store.send("main", "那就周四", { attachments: files });
  store.draft("main", "");
  await pass(60_000);
  expect(state().drafts.main).toBe("写了一半");
  expect(texts()).toContain("那就周四");

  const other = (await store.branches("main")).find(({ active }) => !active)!;
  await store.switchBranch("main", other.leafEntryId);
  expect(texts()).toEqual(before);
});

test("who goes from one message to an earlier one can still take all of it back", async () => {
  const { store, state, texts } = await begin();
  const before = texts();
  const asked = () => state().lines.main!.filter(({ role }) => role === "user");
  await store.rewrite("main", asked().at(-1)!.id);
  await store.rewrite("main", asked().at(-1)!.id);
  expect(texts().length).toBeLessThan(before.length - 2);
  await store.cancelRewrite("main");
  expect(texts()).toEqual(before);
});

test("a message that is being rewritten stays so beyond the window's end, with what stood there before", async () => {
  const { store, storage, open, pass, close } = await begin();
  const before = store.snapshot().lines.main!.length;
  const { id } = store.snapshot().lines.main!.findLast(({ role }) => role === "user")!;
  store.draft("main", "写了一半");
  const file = { ...picture, id: "f", name: "工资单.png", type: "image", size: 7, origin: "file" };
  store.attach("main", () => ({ files: [file as Attachment] }));
  await store.rewrite("main", id);
  await pass(1000);
  close();
  const next = await open({ storage });
  await pass(2000);
  expect(next.store.snapshot().rewriting.main).toBeDefined();
  await next.store.cancelRewrite("main");
  expect(next.store.snapshot().drafts.main).toBe("写了一半");
  expect(next.store.snapshot().faults.main).toContain("工资单.png");
  expect(next.store.snapshot().lines.main).toHaveLength(before);
  const last = await open({ storage });
  expect(last.store.snapshot().rewriting.main).toBe(undefined);
});

test.each(["rewrite", "regenerate"] as const)(
  "a window that closes during a %s loses no word",
  async (act) => {
    const { store, storage, texts, say, answers, open, pass, close } = await begin();
    const entry = await say("那就周三");
    const before = texts();
    // The gateway cuts, and nobody hears of it any more.
    answers["sessions.rewind"] = async (_, real) => {
      await real();
      return new Promise(() => {});
    };
    store[act]("main", entry);
    await pass(1000);
    close();
    const next = await open({ storage });
    await pass(2000);
    expect(next.store.snapshot().drafts.main).toBe("那就周三");
    await next.store.cancelRewrite("main");
    expect(next.store.snapshot().lines.main!.flatMap((line) => ("text" in line ? line.text : []))).toEqual(
      before,
    );
  },
);

test("what is written while an earlier message comes back is kept for later, with its files", async () => {
  const { store, state, say, answers, asked, pass } = await begin();
  const entry = await say("那就周三");
  const file = {
    ...picture,
    id: "f",
    name: "工资单.png",
    type: "image",
    content: "",
    size: 7,
    origin: "file",
  };
  answers["sessions.rewind"] = async (_, real) => {
    await pass(3000);
    return real();
  };
  const messages = asked("chat.send").length;
  store.attach("main", () => ({ files: [file as Attachment] }));
  const rewritten = store.rewrite("main", entry);
  await store.send("main", "先打给妈妈");
  await rewritten;
  expect(asked("chat.send")).toHaveLength(messages);
  expect([state().drafts.main, state().attached.main?.files]).toEqual(["那就周三", []]);
  const back = store.cancelRewrite("main");
  store.draft("main", "那就周三还有");
  await back;
  expect(state().drafts.main).toBe("还有");
  store.draft("main", "");
  expect([state().drafts.main, state().attached.main?.files]).toEqual(["先打给妈妈", [file]]);
});

test("what another window says while a chat is cut waits there", async () => {
  const { store, storage, say, answers, open, pass } = await begin();
  const entry = await say("那就周三");
  const other = await open({ storage, quiet: true });
  answers["sessions.rewind"] = async (_, real) => {
    await pass(3000);
    return real();
  };
  const rewritten = store.rewrite("main", entry);
  await pass(100);
  await other.store.send("main", "先打给妈妈");
  expect(other.store.snapshot().drafts.main).toBe("先打给妈妈");
  await rewritten;
  expect(other.asked("chat.send")).toEqual([]);
  await pass(100);
  await other.store.send("main", "先打给妈妈");
  expect(other.asked("chat.send")).toHaveLength(1);
});

test("a window that opens while a cut fails elsewhere brings nothing back", async () => {
  const { store, storage, state, say, answers, open, pass } = await begin();
  const entry = await say("那就周三");
  answers["sessions.rewind"] = async (_, real) => {
    await real();
    await pass(3000);
    throw new Error("断了");
  };
  const rewritten = expect(store.rewrite("main", entry)).rejects.toThrow("断了");
  await pass(100);
  const other = await open({ storage, quiet: true });
  await rewritten;
  await pass(3000);
  for (const { drafts, rewriting } of [state(), other.store.snapshot()])
    expect([drafts.main ?? "", rewriting.main]).toEqual(["", undefined]);
});

test("a question is asked again with all that it had, or the conversation stays as it was", async () => {
  const { store, state, texts, say, answers, asked, pass } = await begin();
  const entry = await say("看看这张图", [picture]);
  store.reply("main", { id: "x", text: "草稿在回这句" });
  store.regenerate("main", entry);
  await pass(60_000);
  expect(asked("chat.send").at(-1)).toMatchObject({
    message: "看看这张图",
    attachments: [{ mimeType: "image/jpeg", content: picture.content }],
  });
  expect(state().replying.main).toEqual({ id: "x", text: "草稿在回这句" });

  const upload = "[media attached: media://inbound/报告---0a1b.pdf (application/pdf)]";
  const named = `@小满 看看\n[mentions: 小满=digest]\n${upload}`;
  const large = await say(named);
  answers["sessions.rewind"] = async (_, real) => {
    await real();
    return { editorText: named };
  };
  store.regenerate("main", large);
  await pass(60_000);
  expect(asked("chat.send").at(-1)).toMatchObject({ message: named });

  const before = texts();
  const last = state().lines.main!.findLast((line) => line.role === "user")!.id;
  for (const [editorText, problem] of [
    ["", "那句话里只有附件，改写一下再发吧"],
    ["看看这张图", "那句话带的附件取不回来，改写一下再发吧"],
  ]) {
    answers["sessions.rewind"] = async (_, real) => {
      await real();
      return { editorText };
    };
    await expect(store.regenerate("main", last)).rejects.toThrow(problem);
    expect(texts()).toEqual(before);
  }
});

test("nothing is cut off when nobody hears that it was", async () => {
  const { store, state, answers, texts, say } = await begin();
  const entry = await say("那就周三");
  const before = texts();
  answers["sessions.rewind"] = async (_, real) => {
    await real();
    throw new Error("断了");
  };
  await expect(store.rewrite("main", entry)).rejects.toThrow("断了");
  expect(texts()).toEqual(before);

  delete answers["sessions.rewind"];
  await store.rewrite("main", entry);
  answers["sessions.branches.switch"] = answers["sessions.branches.list"] = async (params, real) => {
    await real(params);
    throw new Error("断了");
  };
  await expect(store.cancelRewrite("main")).rejects.toThrow("断了");
  delete answers["sessions.branches.switch"];
  delete answers["sessions.branches.list"];
  await store.cancelRewrite("main");
  expect(texts()).toEqual(before);
  expect(state().drafts.main ?? "").toBe("");
});

test("what was cut off leaves the screen also when the chat can't be read again", async () => {
  const { store, state, answers, texts } = await begin();
  const { id } = state().lines.main!.findLast(({ role }) => role === "user")!;
  answers["chat.history"] = () => Promise.reject(new Error("断了"));
  await store.rewrite("main", id);
  expect(texts()).not.toContain(state().drafts.main);
});

test("nothing is cut while a reply is under way or the disk is full, nor in a room", async () => {
  const { store, world, pass, open, say } = await begin();
  const entry = await say("那就周三");
  const full = await open({ full: true });
  await pass(2000);
  await expect(full.store.rewrite("main", entry)).rejects.toThrow("磁盘满了，先腾出一些空间再改");
  expect(full.asked("sessions.rewind")).toEqual([]);
  await expect(store.rewrite("room:gweekly", "1")).rejects.toThrow("群聊还不能改写");
  await expect(store.transcript("room:gweekly")).rejects.toThrow("群聊还不能导出");
  await world.request("chat.send", { sessionKey: main, message: "长任务", idempotencyKey: "1" });
  await pass(3000);
  await expect(store.regenerate("main", "1")).rejects.toThrow("它还在回，先停下来再改");
  await expect(store.switchBranch("main", "1")).rejects.toThrow("它还在回，先停下来再切");
  await store.stop("main");
  await pass(3000);
  expect(store.busy("main")).toBe(false);
});

test("a Bot hands over before its conversation is cleared", async () => {
  const { store, state, asked, pass } = await begin();
  await store.rewrite("main", state().lines.main!.findLast(({ role }) => role === "user")!.id);
  store.fresh("main");
  await pass(2000);
  expect(asked("sessions.reset")).toEqual([]);
  await pass(20_000);
  expect(asked("sessions.reset")).toEqual([{ key: main, agentId: "main", reason: "new" }]);
  expect(state().lines.main).toEqual([]);
  expect(state().rewriting.main, "nothing is left to go back to").toBe(undefined);
  await store.fresh("digest", false);
  expect(asked("chat.send")).toHaveLength(1);
  expect(state().lines.digest).toEqual([]);
});

test.each([
  ["the person goes on talking", "新的话", ({ store }) => store.send("main", "还有一件事")],
  ["the Bots live elsewhere by then", "换了地方", ({ setLink }) => setLink({ place: "local" })],
] as [string, string, (window: Awaited<ReturnType<typeof begin>>) => Promise<void>][])(
  "no conversation is cleared when %s",
  async (_, reason, meanwhile) => {
    const window = await begin();
    const { store, pass, asked } = window;
    const cleared = expect(store.fresh("main")).rejects.toThrow(reason);
    await pass(1000);
    await meanwhile(window);
    await pass(200_000);
    await cleared;
    expect(asked("sessions.reset")).toEqual([]);
  },
);

test("whatever a Bot says after its conversation was cleared is unread", async () => {
  const { store, state, pass } = await begin();
  await store.fresh("digest", false);
  await store.runRoutine("digest", "r1");
  await pass(10_000);
  expect(unread(state().lines.digest, state().seen.digest)).toBe(1);
});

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
      { id: "2", role: "assistant", content: "走\nMEDIA: /a/票.pdf" },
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
