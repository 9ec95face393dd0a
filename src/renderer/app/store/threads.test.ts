import { expect, test } from "vitest";
import { record, records } from "../../../shared/read.ts";
import { card } from "../../demo/world/seeds/build.ts";
import { type ChatLine, isUnsent, type UserLine } from "../model/lines.ts";
import { markInThread, undeletedIn } from "../model/status.ts";
import { awaitingIn } from "../model/telling.ts";
import { mineOf, reactionKey, summaries } from "../surroundings/reactions.ts";
import { keysOf, memoryStorage } from "../surroundings/surroundings.ts";
import { type Answer, simulate } from "./testing.ts";

const main = "agent:main:main";

async function begin(options: Parameters<ReturnType<typeof simulate>["open"]>[0] = {}) {
  const world = simulate();
  const window = await world.open(options);
  await world.pass(2000);
  const state = () => window.store.snapshot();
  return { ...world, ...window, state, thread: () => state().threads[state().thread ?? ""] };
}

const said = (lines: readonly ChatLine[] = []) =>
  lines.flatMap((line) => ("text" in line ? `${line.role}: ${line.text}` : []));

test("a reply thread begins with its own question, whatever the main chat had quoted", async () => {
  const { store, state, thread, world, pass, open } = await begin();
  const message = "[回复：旧的]\n以前引用过";
  await world.request("chat.send", { sessionKey: main, message, idempotencyKey: "old" });
  await pass(20_000);
  const source = state().lines.main!.findLast((line) => line.role === "bot")!;
  await store.replyInThread("main", source, "这一点   再说说，我想知道得更清楚一些，最好有一个例子");
  await pass(100);
  expect(thread()).toMatchObject({
    bot: "main",
    title: "这一点 再说说，我想知道得更清楚一些，最好有一个",
    status: "running",
    from: source.id,
  });
  const { key } = thread()!;
  await pass(60_000);
  expect(thread()?.status).toBe("done");
  expect(state().live[key]).toBeUndefined();
  const lines = said(state().threadLines[key]);
  expect(lines[0]).toBe("user: 这一点   再说说，我想知道得更清楚一些，最好有一个例子");
  expect(lines).toHaveLength(2);
  expect(thread()?.preview).toBeTruthy();

  await store.replyInThread("main", source, "这一点   再说说，我想知道得更清楚一些，最好有一个例子");
  await pass(60_000);
  expect(thread()?.title).toMatch(/最好有一个 · \d+:\d\d:\d\d$/);

  const other = await open();
  await pass(2000);
  await other.store.loadThreads();
  await other.store.openThread(key);
  expect(said(other.store.snapshot().threadLines[key])).toEqual(lines);
  await other.store.closeThread(key);
  expect(other.store.snapshot().thread).toBeUndefined();
  // What was said there can still be read, and who goes on opens it again.
  expect(other.store.snapshot().threads[key]).toMatchObject({ closed: true, from: source.id });
  await other.store.sendThread(key, "还有一点");
  await pass(60_000);
  expect(other.store.snapshot().threads[key]?.closed).toBeUndefined();
});

test("a thread that was made although its answer got lost is not made twice, and one that was called off not at all", async () => {
  const { store, state, answers, world, pass } = await begin();
  const source = { id: "1", text: "行程" };
  const opening = { id: crypto.randomUUID(), signal: new AbortController().signal };
  answers["sessions.create"] = async (params) => {
    await world.request("sessions.create", params);
    throw new Error("断了");
  };
  await store.replyInThread("main", source, "那签证呢", opening);
  delete answers["sessions.create"];
  await pass(60_000);
  expect(Object.values(state().threads).map(({ title, status }) => [title, status])).toEqual([
    ["那签证呢", "done"],
  ]);
  await store.replyInThread("main", source, "算了", { signal: AbortSignal.abort() });
  const late = new AbortController();
  answers["sessions.create"] = (params) => {
    late.abort();
    return world.request("sessions.create", params);
  };
  await store.replyInThread("main", source, "还是算了", { signal: late.signal });
  await pass(2000);
  expect(Object.keys(state().threads)).toHaveLength(1);

  // Nobody can call it off once it is there, so nobody has to wait for its first message either.
  delete answers["sessions.create"];
  answers["chat.send"] = () => new Promise(() => {});
  await store.replyInThread("main", source, "酒店呢");
  expect(Object.keys(state().threads)).toHaveLength(2);
});

test("a thread says why its reply failed, until the next one", async () => {
  const { store, state, push, pass } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  const told = () => [state().threads[key]?.status, state().failures[key]?.raw];
  const payload = { sessionKey: key, state: "error", errorMessage: "request timed out" };
  push("event", { event: "chat", payload });
  await pass(5000);
  expect(told()).toEqual(["failed", "request timed out"]);
  await store.sendThread(key, "再试一次");
  await pass(60_000);
  expect(told()).toEqual(["done", undefined]);
});

test("what failed in a thread is asked anew in its place", async () => {
  const { store, state, answers, push, pass } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  const questions = () => said(state().threadLines[key]).filter((line) => line.startsWith("user"));
  const fail = async () => {
    push("event", { event: "chat", payload: { sessionKey: key, state: "error", errorMessage: "timed out" } });
    await pass(5000);
  };
  await fail();
  await store.retryThread(key);
  await pass(60_000);
  expect([questions(), state().threads[key]?.status]).toEqual([["user: 那签证呢"], "done"]);

  // A message that did not get through changes nothing of that, and is not lost by it.
  await fail();
  answers["chat.send"] = () => Promise.reject(new Error("断了"));
  await store.sendThread(key, "还有保险");
  expect([state().threads[key]?.status, state().failures[key]?.raw]).toEqual(["failed", "timed out"]);
  delete answers["chat.send"];
  await store.retryThread(key);
  await pass(60_000);
  expect(questions()).toEqual(["user: 那签证呢", "user: 还有保险"]);
  store.discardInThread(key, state().threadLines[key]!.find(isUnsent)!.id);

  // Whatever happens in between, the words are still there.
  await fail();
  answers["sessions.rewind"] = () => Promise.reject(new Error("断了"));
  await store.retryThread(key);
  expect(state().threadLines[key]?.at(-1)).toMatchObject({
    text: "那签证呢",
    send: { state: "failed" },
  });
  expect(questions()).toHaveLength(2);
  delete answers["sessions.rewind"];
  await store.resendInThread(key, state().threadLines[key]!.findLast(isUnsent) as UserLine);
  await pass(60_000);
  expect(questions()).toEqual(["user: 那签证呢"]);

  const { id } = state().threadLines[key]!.find(({ role }) => role === "user")!;
  // That it was taken away may not have been heard.
  answers["sessions.rewind"] = async (_, real) => {
    await real();
    throw new Error("断了");
  };
  await store.rewriteInThread(key, id, "那护照呢");
  await pass(5000);
  await store.resendInThread(key, state().threadLines[key]!.findLast(isUnsent) as UserLine);
  await pass(60_000);
  expect(said(state().threadLines[key])).toEqual(["user: 那护照呢", expect.stringContaining("那护照呢")]);
});

test("emojis in a thread belong to its own messages, and may be all that a Bot answers", async () => {
  const { store, state, asked, pass } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  const last = (role: string) => state().threadLines[key]!.findLast((line) => line.role === role)!;
  const answer = last("bot");
  await store.react(key, answer, "👎");
  expect(asked("session.reactions.set")).toMatchObject([{ sessionKey: key, messageId: answer.id }]);
  await pass(60_000);
  expect(said(state().threadLines[key]).at(-1)).toBe("bot: 哪里不合适？跟我说，我来改。");
  await store.sendThread(key, "谢谢");
  await pass(60_000);
  expect(state().threadLines[key]!.at(-1)).toBe(last("user"));
  expect(mineOf(reactionKey(key, answer.id))).toBe("👎");
  expect(summaries(reactionKey(key, last("user").id))).toMatchObject([{ emoji: "👍" }]);
});

test("a thread shows each card that a chat does", async () => {
  const { store, state, answers, pass } = await begin();
  answers["chat.history"] = (params, real) => real({ ...params, sessionKey: "agent:gallery:main" });
  const cardsIn = (lines: readonly ChatLine[] = []) =>
    new Set(lines.map((line) => (line.role === "card" ? line.card.kind : line.role)));
  await store.load("gallery");
  await store.openThread("agent:gallery:subagent:1");
  await pass(1000);
  expect(cardsIn(state().threadLines["agent:gallery:subagent:1"])).toEqual(cardsIn(state().lines.gallery));
});

test("a background task is followed, and what did not reach it stays to be read", async () => {
  const { store, state, answers, world, pass } = await begin();
  await world.request("chat.send", { sessionKey: main, message: "后台查一下", idempotencyKey: "1" });
  await pass(5000);
  const [task] = Object.values(state().threads);
  expect(task).toMatchObject({ bot: "main", status: "running" });
  expect(task?.from).toBeUndefined();
  const { key } = task!;
  await store.openThread(key);
  await pass(60_000);
  expect(state().threads[key]?.status).toBe("done");

  answers["chat.send"] = () => Promise.reject(new Error("断了"));
  await store.sendThread(key, "[回复：第 [1] 条]\n再快一点");
  expect(state().live[key]).toBeUndefined();
  expect(state().threads[key]?.status).toBe("done");
  await store.sendThread(key, "算了");
  delete answers["chat.send"];
  const failed = () =>
    state().threadLines[key]!.filter(
      (line) => line.role === "user" && line.send?.state === "failed",
    ) as UserLine[];
  store.discardInThread(key, failed()[1]!.id);
  expect(failed()).toMatchObject([{ text: "再快一点", quote: "第 [1] 条", send: { error: "断了" } }]);
  await store.resendInThread(key, failed()[0]!);
  await pass(60_000);
  await store.sendThread(key, "好了吗");
  await pass(60_000);
  const lines = state().threadLines[key]!;
  expect(lines.filter(({ role }) => role === "user").slice(-2)).toMatchObject([
    { text: "再快一点", quote: "第 [1] 条" },
    { text: "好了吗" },
  ]);
  expect(lines.at(-1)?.role).toBe("bot");
  expect(state().threads[key]?.status).toBe("done");
});

test.each<[ends: string, at: string, answer: Answer]>([
  ["that did not get through", "chat.send", () => Promise.reject(new Error("断了"))],
  [
    "whose window heard of no thread",
    "sessions.create",
    async (_, real) => {
      await real();
      return new Promise(() => {});
    },
  ],
])(
  "a thread's message %s outlives its window, and the attempt to join another gateway",
  async (_, at, answer) => {
    const { open, pass } = simulate();
    const storage = memoryStorage();
    const one = await open({ storage });
    await pass(2000);
    one.answers[at] = answer;
    const source = one.store.snapshot().lines.main!.findLast((line) => line.role === "bot")!;
    one.store.replyInThread("main", source, "这个再说说");
    await pass(2000);
    one.close();

    const { store, answers, setLink } = await open({ storage });
    await pass(2000);
    await setLink({ phase: "connecting", pairing: true });
    await setLink({ phase: "ready", pairing: false });
    await pass(2000);
    const key = Object.keys(store.snapshot().threads)[0]!;
    const lines = () => store.snapshot().threadLines[key]!;
    await store.openThread(key);
    expect(lines()).toMatchObject([
      { text: "这个再说说", quote: expect.any(String), send: { state: "failed" } },
    ]);
    // What is said there in the meantime arrives, and is seen.
    await store.sendThread(key, "算了");
    await pass(60_000);
    const unsent = lines().find(isUnsent) as UserLine;
    expect(said(lines().filter((line) => line !== unsent))).toEqual([
      "user: 算了",
      expect.stringMatching(/^bot: /),
    ]);
    await store.resendInThread(key, unsent);
    await pass(60_000);
    expect(said(lines()).slice(-2)).toEqual(["user: 这个再说说", expect.stringMatching(/^bot: /)]);
    const left = () =>
      keysOf(storage)
        .map((key) => storage.getItem(key))
        .join();
    expect(left()).not.toContain('"state":"failed"');

    const other = await open({ storage });
    await pass(2000);
    await other.store.openThread(key);
    answers["chat.send"] = () => Promise.reject(new Error("断了"));
    await store.sendThread(key, "还有");
    await other.store.openThread(key);
    expect(left()).toContain("还有");
    answers["sessions.patch"] = () => Promise.reject(new Error("断了"));
    await store.closeThread(key);
    expect(store.snapshot().faults[key]).toBe("没能关闭：断了");
    delete answers["sessions.patch"];
    await store.closeThread(key);
    expect(store.snapshot().threads[key]).toMatchObject({ closed: true, unsent: true });
  },
);

test("what waits for the link in a thread goes on waiting in the main window, as long as the application runs", async () => {
  const { open, pass, world } = simulate();
  const storage = memoryStorage();
  const answers = (run: string) => ({ info: () => ({ run }) });
  const main = await open({ storage, answers: answers("1") });
  const own = await open({ storage, answers: answers("1"), quiet: true });
  await pass(2000);
  const key = (await own.store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢"))!;
  await pass(60_000);
  const unsent = ({ store }: typeof main) =>
    (store.snapshot().threadLines[key] ?? []).filter(isUnsent).map(({ text, send }) => [text, send.state]);
  for (const { setLink } of [own, main]) await setLink({ phase: "connecting" });
  void own.store.sendThread(key, "还有保险");
  await pass(2000);
  own.close();
  await pass(2000);
  expect(unsent(main)).toEqual([["还有保险", "queued"]]);

  main.close();
  const next = await open({ storage, answers: answers("1"), link: { phase: "connecting" } });
  await pass(2000);
  await next.setLink({ phase: "ready" });
  await pass(60_000);
  await next.store.openThread(key);
  expect(unsent(next)).toEqual([]);
  const { messages } = record(await world.request("chat.history", { sessionKey: key }));
  const asked = records(messages).filter(({ role }) => role === "user");
  expect(asked.filter((one) => JSON.stringify(one).includes("还有保险"))).toHaveLength(1);
});

test("what began a thread as its window ended goes out from the main one, which has joined anew since its start", async () => {
  const { open, pass, world } = simulate();
  const storage = memoryStorage();
  const answers = { info: () => ({ run: "1" }) };
  const main = await open({ storage, answers });
  await pass(2000);
  await main.setLink({ phase: "unpaired" });
  await main.setLink({ phase: "ready" });
  const own = await open({
    storage,
    answers: { ...answers, "chat.send": () => new Promise(() => {}) },
    quiet: true,
  });
  await pass(2000);
  const key = await own.store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  own.close();
  await pass(60_000);
  const { messages } = record(await world.request("chat.history", { sessionKey: key }));
  expect(JSON.stringify(messages)).toContain("那签证呢");
});

test("on a full disk a thread says that what has not arrived goes with its window", async () => {
  const { store, state, answers, pass } = await begin({ full: true });
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  const key = state().thread!;
  answers["chat.send"] = () => Promise.reject(new Error("断了"));
  await store.sendThread(key, "还有");
  await pass(1000);
  expect(state().faults[key]).toContain("请不要关掉窗口");
  delete answers["chat.send"];
  await store.resendInThread(key, state().threadLines[key]!.find(isUnsent) as UserLine);
  expect(state().faults[key]).toBe("");
});

test("what is written in a thread without a link goes out with the next one, unless it is taken back", async () => {
  const { store, state, setLink, pass, asked } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  await setLink({ phase: "connecting" });
  for (const text of ["我要辞职", "我要休假"]) void store.sendThread(key, text);
  await pass(200_000);
  const waiting = state().threadLines[key]!.filter(isUnsent);
  expect(waiting.map(({ send }) => send.state)).toEqual(["queued", "queued"]);
  expect(state().live[key]).toBeUndefined();
  store.discardInThread(key, waiting[0]!.id);
  await setLink({ phase: "ready" });
  await pass(60_000);
  const sent = asked("chat.send").map(({ message }) => message);
  expect(sent).toContain("我要休假");
  expect(sent).not.toContain("我要辞职");
});

test("what is written in a thread just as the link goes, before the page has heard of it, goes out with the next one", async () => {
  const { store, state, setLink, pass, answers } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  answers["chat.send"] = () => {
    delete answers["chat.send"];
    void setLink({ phase: "connecting" });
    throw new Error("还没连上云电脑");
  };
  void store.sendThread(key, "还有住处");
  await pass(5000);
  await setLink({ phase: "ready" });
  await pass(60_000);
  expect(state().threadLines[key]!.filter(isUnsent)).toEqual([]);
});

test("what is written anew without a link replaces the last message also from the next window, unless that was gone on from", async () => {
  const { open, pass, world } = simulate();
  const storage = memoryStorage();
  const answers = { info: () => ({ run: "1" }) };
  const one = await open({ storage, answers });
  await pass(2000);
  const key = (await one.store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢"))!;
  await pass(60_000);
  const linesIn = ({ store }: typeof one) => store.snapshot().threadLines[key]!;
  const asked = (window: typeof one) => said(linesIn(window)).filter((line) => line.startsWith("user"));
  const rewrite = async (window: typeof one, words: string) => {
    await window.setLink({ phase: "connecting" });
    const last = linesIn(window).findLast(({ role }) => role === "user")!;
    void window.store.rewriteInThread(key, last.id, words);
    await pass(2000);
    expect(asked(window)).toEqual([`user: ${words}`]);
  };
  await rewrite(one, "算了");
  one.store.discardInThread(key, linesIn(one).find(isUnsent)!.id);
  expect(said(linesIn(one))).toHaveLength(2);
  await rewrite(one, "那护照呢");
  one.close();

  const next = await open({ storage, answers, link: { phase: "connecting" } });
  await pass(2000);
  await next.setLink({ phase: "ready" });
  await pass(60_000);
  await next.store.openThread(key);
  expect(asked(next)).toEqual(["user: 那护照呢"]);

  await rewrite(next, "那机票呢");
  await world.request("chat.send", { sessionKey: key, message: "还有保险", idempotencyKey: "x" });
  await pass(60_000);
  await next.setLink({ phase: "ready" });
  await pass(60_000);
  expect(asked(next)).toEqual(["user: 那护照呢", "user: 还有保险", "user: 那机票呢"]);
});

test("an answer in a thread that waited for the link doesn't follow one that was given elsewhere", async () => {
  const { store, state, setLink, pass, world, asked } = await begin();
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(60_000);
  const key = state().thread!;
  const question = state().threadLines[key]!.at(-1)!.id;
  await setLink({ phase: "offline" });
  void store.sendThread(key, "稍等");
  void store.sendThread(key, "周三", question);
  await world.request("chat.send", { sessionKey: key, message: "周五", idempotencyKey: "x" });
  await pass(60_000);
  await setLink({ phase: "ready" });
  await pass(60_000);
  const unsent = state().threadLines[key]!.filter(isUnsent);
  expect(unsent).toMatchObject([{ text: "周三", send: { error: "这个问题已经在别处答过了" } }]);
  expect(asked("chat.send").at(-1)).toMatchObject({ message: "稍等" });
  await store.resendInThread(key, unsent[0] as UserLine);
  expect(asked("chat.send").at(-1)).toMatchObject({ message: "周三" });
});

test("what a gateway took in a thread but came back without stays there, to be sent again", async () => {
  const { store, state, answers, pass } = await begin();
  const key = (await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢"))!;
  await pass(60_000);
  answers["chat.send"] = () => ({ runId: "lost" });
  expect(await store.sendThread(key, "还有保险")).toBe(true);
  await pass(1_000_000);
  const unsent = state().threadLines[key]!.filter(isUnsent);
  expect(unsent).toMatchObject([{ text: "还有保险", send: { state: "failed" } }]);
  delete answers["chat.send"];
  await store.resendInThread(key, unsent[0]!);
  await pass(60_000);
  expect(said(state().threadLines[key]).slice(-2)).toEqual([
    "user: 还有保险",
    expect.stringMatching(/^bot: /),
  ]);
});

test("an answer in a thread is news until somebody looks there", async () => {
  const storage = memoryStorage();
  const { store, state, seat, notices, openNotice, pass, open } = await begin({ storage });
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  const key = state().thread!;
  seat.focused = false;
  store.select("digest");
  await pass(60_000);
  const next = (await open({ storage })).store;
  await pass(2000);
  expect([state().threadNews, next.snapshot().threadNews]).toEqual(Array(2).fill({ [key]: "那签证呢" }));
  expect(notices).toHaveLength(1);
  openNotice();
  // Meanwhile a small window is led to the chat alone.
  store.openThread();
  await pass(0);
  expect([state().selection, state().thread]).toEqual(["main", key]);
  expect([state().threadNews, next.snapshot().threadNews]).toEqual([{}, {}]);
});

test("who asks twice in a thread and leaves it after the first answer learns of the second", async () => {
  const { store, state, pass, clock } = await begin();
  const key = (await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢"))!;
  await pass(60_000);
  for (const text of ["还有保险", "那护照呢"]) await store.sendThread(key, text);
  const answers = () => state().threadLines[key]!.filter(({ role }) => role === "bot").length;
  for (const end = clock.now() + 60_000; answers() < 2 && clock.now() < end; ) await pass(100);
  await pass(300);
  expect(answers()).toBe(2);
  store.select("digest");
  await pass(60_000);
  expect(answers()).toBe(3);
  expect(state().threadNews).toEqual({ [key]: "那签证呢" });
});

test("what came of a task that was begun in a thread is news there, and what another device has asked is not", async () => {
  const { store, state, pass, world } = await begin();
  const key = (await store.replyInThread("main", { id: "1", text: "行程" }, "后台查一下机票"))!;
  await pass(3000);
  await store.openThread();
  await pass(60_000);
  expect(state().threadNews).toEqual({ [key]: "后台查一下机票" });
  await store.openThread(key);
  await store.openThread();
  await world.request("chat.send", { sessionKey: key, message: "那护照呢", idempotencyKey: "x" });
  await pass(60_000);
  expect(said(state().threadLines[key]).at(-2)).toBe("user: 那护照呢");
  expect(state().threadNews).toEqual({});
});

test("an answer in a thread is news also when its window, or every one, had ended before", async () => {
  const { open, pass } = simulate();
  const storage = memoryStorage();
  const main = await open({ storage });
  const own = await open({ storage, quiet: true });
  await pass(2000);
  const ask = async ({ store }: typeof main, text: string) =>
    (await store.replyInThread("main", { id: "1", text: "行程" }, text))!;
  const first = await ask(own, "那签证呢");
  main.seat.focused = false;
  await pass(100);
  own.close();
  await pass(60_000);
  expect(main.store.snapshot().threadNews).toEqual({ [first]: "那签证呢" });
  expect(main.notices).toHaveLength(1);

  const second = await ask(main, "还有保险");
  await pass(100);
  main.close();
  await pass(60_000);
  const next = await open({ storage });
  await pass(5000);
  expect(next.store.snapshot().threadNews).toEqual({ [first]: "那签证呢", [second]: "还有保险" });
  // It is told once.
  await next.store.openThread(second);
  await next.store.loadThreads();
  expect(next.store.snapshot().threadNews).toEqual({ [first]: "那签证呢" });
});

test("a long task is read on from its end to its beginning", async () => {
  const { store, state, world, answers, pass } = await begin();
  await world.request("chat.send", { sessionKey: main, message: "后台查一下", idempotencyKey: "1" });
  await pass(60_000);
  const [{ key } = { key: "" }] = Object.values(state().threads);
  const all = Array.from({ length: 450 }, (_, index) => ({
    role: index % 2 ? "assistant" : "user",
    content: `第 ${index} 句`,
    timestamp: index + 1,
    __vezuzido: { id: `${index}` },
  }));
  answers["chat.history"] = ({ limit, cursor }) => {
    const end = Number(cursor ?? all.length);
    const from = Math.max(0, end - Number(limit));
    return { messages: all.slice(from, end), ...(from > 0 && { olderCursor: `${from}` }) };
  };
  await store.openThread(key);
  expect(said(state().threadLines[key])[0]).toBe("user: 第 250 句");
  expect(await store.loadEarlier(key)).toBe(200);
  expect(
    await store.findEarlier(key, (lines) => lines.find(({ id }) => id === "0"), { strides: 2 }),
  ).toBeTruthy();
  expect(state().threadLines[key]).toHaveLength(450);
  expect(store.hasEarlier(key)).toBe(false);
  // What comes later takes nothing of that away.
  await store.loadThread(key);
  expect(state().threadLines[key]).toHaveLength(450);
});

test("threads are those of a Bot's chat, of a room or of what was said below a message", async () => {
  const { store, state, answers } = await begin();
  const row = (key: string, more = {}) => ({ key, parentSessionKey: main, updatedAt: 1, ...more });
  answers["sessions.list"] = () => ({
    sessions: [
      row("agent:main:queued", { status: "queued", label: "甲" }),
      row("agent:main:done", { status: "", category: "halvex-reply:main-3" }),
      row("error", { status: "error", displayName: "丙", lastMessagePreview: "查到**三家** [[pass]]" }),
      row("archived", { archived: true }),
      row("closed", { archived: true, category: "halvex-reply:main-3" }),
      row("of a room", { parentSessionKey: "agent:main:group-gweekly" }),
      row("of a reply", { parentSessionKey: "agent:main:done" }),
      row("of a task", { parentSessionKey: "agent:main:queued" }),
      row("stranger", { parentSessionKey: "agent:gone:main" }),
      { parentSessionKey: main },
    ],
  });
  answers["chat.history"] = () => Promise.reject(new Error("断了"));
  await store.loadThreads();
  expect(Object.values(state().threads)).toEqual([
    { key: "agent:main:queued", bot: "main", title: "甲", status: "running", updatedAt: 1 },
    { key: "agent:main:done", bot: "main", title: "异步任务", status: "done", updatedAt: 1, from: "main-3" },
    { key: "error", bot: "main", title: "丙", status: "failed", updatedAt: 1, preview: "查到三家" },
    {
      key: "closed",
      bot: "main",
      title: "异步任务",
      status: "done",
      updatedAt: 1,
      from: "main-3",
      closed: true,
    },
    { key: "of a room", bot: "main", title: "异步任务", status: "done", updatedAt: 1, room: "room:gweekly" },
    { key: "of a reply", bot: "main", title: "异步任务", status: "done", updatedAt: 1 },
  ]);
});

test.each([
  [
    "its last quoted question",
    ["问好不好", "[回复：甲]\n问好不好", "答", "[回复：甲]\n问好不好", "答二"],
    3,
    0,
  ],
  ["the first question that it is named after", ["问好", "旧答", "问好不好", "答", "问好不好"], 2, 0],
  ["its quoted question under another name", ["[回复：甲]\n旧问", "旧答", "[回复：乙]\n改名前", "答"], 2, 0],
  ["all that it has where nothing tells its beginning", ["改名前", "答"], 0, 0],
  ["what the main chat does not have", ["[回复：甲]\n旧问", "旧答", "改名前", "答"], 2, 2],
  ["nothing while it holds the main chat alone", ["[回复：甲]\n旧问", "旧答"], 2, 2],
])("a reply thread opened elsewhere begins with %s", async (_, said, from, copied) => {
  const { store, state, answers } = await begin();
  const key = "agent:main:dashboard:11111111-1111-4111-8111-111111111111";
  answers["sessions.list"] = () => ({
    sessions: [{ key, parentSessionKey: main, label: "问好不好 · 9:05:07", category: "halvex-reply:x" }],
  });
  answers["chat.history"] = ({ sessionKey }) => ({
    messages: said.slice(0, sessionKey === main ? copied : undefined).map((content, index) => ({
      role: content.includes("答") ? "assistant" : "user",
      content,
      timestamp: 1000 + index,
    })),
  });
  await store.load("main");
  await store.loadThreads();
  await store.openThread(key);
  const lines = state().threadLines[key]!.map((line) => ("text" in line ? line.text : line.role));
  expect(lines).toEqual(said.slice(from).map((text) => text.replace(/^\[.+\n/, "")));
});

test("a message that was deleted in a thread is gone on every device, also when that was as it went out", async () => {
  const { store, state, pass, open } = await begin();
  const source = state().lines.main!.find((line) => line.role === "bot")!;
  await store.replyInThread("main", source, "先说这个");
  await pass(20_000);
  const key = state().thread!;
  store.sendThread(key, "再说那个");
  await pass(0);
  const sent = state().threadLines[key]!.at(-1)!;
  expect(sent).toMatchObject({ role: "user", text: "再说那个" });
  store.hideLine("main", markInThread(key, sent));
  await pass(20_000);
  const other = await open();
  await pass(2000);
  await other.store.openThread(key);
  await pass(2000);
  for (const window of [store, other.store]) {
    const { threadLines, hiddenLines, lines } = window.snapshot();
    expect(said(threadLines[key])).toContain("user: 再说那个");
    const left = said(undeletedIn(key, threadLines[key]!, hiddenLines.main));
    expect(left).not.toContain("user: 再说那个");
    expect(left).toContain("user: 先说这个");
    expect(left.at(-1)).toMatch(/^bot: /);
    expect(lines.main!.some(({ id }) => hiddenLines.main!.includes(id))).toBe(false);
  }
});

test("without a connection a thread shows what the last window had of it, and goes on from there", async () => {
  const first = await begin();
  const { state, storage, pass, open } = first;
  const source = state().lines.main!.find((line) => line.role === "bot")!;
  await first.store.replyInThread("main", source, "先说这个");
  await pass(20_000);
  const key = state().thread!;
  const before = said(state().threadLines[key]);
  await first.setLink({ phase: "offline" });
  first.store.sendThread(key, "路上写的");
  await pass(2000);
  first.close();

  const next = await open({ storage, link: { phase: "offline", place: "cloud" } });
  const shown = () => next.store.snapshot();
  expect(shown().threads[key]).toMatchObject({ from: source.id, status: "done" });
  next.store.openThread(key);
  expect(said(shown().threadLines[key])).toEqual([...before, "user: 路上写的"]);
  expect(shown().loaded[key]).toBeUndefined();
  await next.setLink({ phase: "ready" });
  await pass(20_000);
  expect(shown().loaded[key]).toBe(true);
  expect(said(shown().threadLines[key]).slice(0, before.length + 1)).toEqual([...before, "user: 路上写的"]);
});

test("of very many sessions a reply lists the latest alone, and a thread's refused beginning outlives them", async () => {
  const { store, state, answers, asked, storage, pass, open, close } = await begin();
  const others = Array.from({ length: 600 }, (_, at) => ({
    key: `agent:main:cron:${at}`,
    updatedAt: 4e12 + at,
  }));
  const crowd: Answer = async (params, real) => {
    const { sessions } = record(await real({ ...params, limit: 10_000 }));
    return { sessions: [...others, ...records(sessions)].slice(0, Number(params.limit)) };
  };
  const source = state().lines.main!.find((line) => line.role === "bot")!;
  answers["chat.send"] = () => Promise.reject(new Error("denied"));
  const key = (await store.replyInThread("main", source, "第一句"))!;
  await pass(5000);
  close();

  const next = await open({ storage, answers: { "sessions.list": crowd } });
  await pass(10_000);
  await next.store.openThread(key);
  const unsent = () => next.store.snapshot().threadLines[key]!.filter(isUnsent);
  expect(unsent()).toMatchObject([{ text: "第一句" }]);
  const before = next.asked("sessions.list").length;
  await next.store.resendInThread(key, unsent()[0]!);
  await pass(30_000);
  const limits = next
    .asked("sessions.list")
    .slice(before)
    .map(({ limit }) => limit);
  expect(new Set(limits)).toEqual(new Set([200]));
  expect(asked("sessions.create")).toHaveLength(1);
});

test("a question in a thread waits also after the next start, until it was answered, on whichever device", async () => {
  const { store, state, answers, storage, pass, open, close, world } = await begin();
  const source = state().lines.main!.find((line) => line.role === "bot")!;
  await store.replyInThread("main", source, "先说这个");
  const key = state().thread!;
  await pass(20_000);
  const question = { question: "几点？", options: [{ label: "八点" }, { label: "九点" }] };
  answers["chat.history"] = async (_, real) => {
    const answer = record(await real());
    const asked = [card("ask", 1, "", question, "ui__ask")].flat();
    return { ...answer, messages: [...records(answer.messages), ...asked] };
  };
  await store.loadThread(key);
  store.openThread();
  expect(awaitingIn(state(), key)).toBe("几点？");
  await pass(2000);
  close();

  const next = await open({ storage, link: { phase: "offline", place: "cloud" } });
  expect(awaitingIn(next.store.snapshot(), key)).toBe("几点？");
  await world.request("chat.send", { sessionKey: key, message: "八点", idempotencyKey: "elsewhere" });
  await pass(20_000);
  await next.setLink({ phase: "ready" });
  await pass(5000);
  expect(awaitingIn(next.store.snapshot(), key)).toBeUndefined();
  expect(said(next.store.snapshot().threadLines[key])).toContain("user: 八点");
});

test("what an earlier version could not send in a thread stands there still", async () => {
  const { store, state, storage, pass, open, close } = await begin();
  const key = (await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢"))!;
  await pass(60_000);
  close();
  const line = {
    id: "x",
    role: "user",
    text: "还有保险",
    files: [],
    at: 1,
    send: { state: "failed", since: 1 },
  };
  storage.setItem(`halvex.thread.${key}`, JSON.stringify([line]));
  const next = await open({ storage });
  await pass(5000);
  await next.store.openThread(key);
  expect(next.store.snapshot().threadLines[key]!.filter(isUnsent)).toMatchObject([{ text: "还有保险" }]);
  expect([state().thread, storage.getItem(`halvex.thread.${key}`)]).toEqual([key, null]);
});
