import { expect, test } from "vitest";
import { wait } from "../../../shared/clock.ts";
import { record, records } from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import type { UserLine } from "../model/lines.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { withOutbox } from "./arrivals.ts";
import { type Answer, simulate } from "./testing.ts";

type Options = Parameters<ReturnType<typeof simulate>["open"]>[0];

const bytes = (size: number) => new Blob([new Uint8Array(size)]);

const file = (name: string, more: Partial<Attachment> = {}): Attachment => ({
  id: name,
  name,
  type: "file",
  mimeType: "text/plain",
  content: btoa(name),
  size: name.length,
  origin: "file",
  ...more,
});

const large = (name: string, size: number) => file(name, { content: "", size, blob: bytes(size) });

async function begin(options: Options = {}) {
  const world = simulate();
  const { pass, open } = world;
  const enter = async (more: Options = {}) => {
    const window = await open({ ...options, ...more });
    const { store } = window;
    const mine = () =>
      (store.snapshot().lines.main ?? []).filter((line): line is UserLine => line.role === "user");
    return {
      ...window,
      /** The chat's last messages of the person. */
      last: (count: number) => mine().slice(-count),
      /** What the line of that text says of its road. */
      note: (text: string) => mine().findLast((line) => line.text === text)?.send,
    };
  };
  const first = await enter();
  await pass(2000);
  return {
    ...world,
    ...first,
    enter,
    /** What the Bot has got, in order. */
    async arrived(from: string): Promise<unknown[]> {
      const { messages } = record(
        await world.world.request("chat.history", { sessionKey: "agent:main:main" }),
      );
      const texts = records(messages)
        .filter(({ role }) => role === "user")
        .map(({ content }) => content);
      return texts.slice(texts.indexOf(from));
    },
  };
}

/** An upload as the gateway takes it; `broken` pieces fail once. */
function uploads(chunkBytes?: number, broken: number[] = []): Record<string, Answer> {
  let started = 0;
  return {
    "halvex.upload.start": () => ({ id: `u${++started}`, chunkBytes }),
    "halvex.upload.chunk": ({ index }) => {
      const place = broken.indexOf(Number(index));
      if (place >= 0) {
        broken.splice(place, 1);
        throw new Error("断了");
      }
      return {};
    },
    "halvex.upload.finish": ({ id }) => ({ ref: `media://inbound/${id}---0` }),
  };
}

const others = [
  { id: "main", name: "知夏" },
  { id: "a", name: "阿" },
  { id: "b", name: "必" },
  { id: "c", name: "词" },
];

test.each([
  ["  你好 ", {}, "你好"],
  ["@阿 @必 看看 @知夏", { mentions: others }, "@阿 @必 看看 @知夏\n[mentions: 阿=a, 必=b]"],
  ["好", { quote: { id: "1", text: "**行** 吗" } }, "[回复：行 吗]\n好"],
  ["好", { quote: { id: "1", text: "```\n\n```" } }, "好"],
  ["", { attachments: [file("a.txt")] }, ""],
  ["", { attachments: [large("b.bin", 3)] }, "[media attached: media://inbound/u1---0 (text/plain)]"],
  ["   ", {}, undefined],
])("what the Bot reads of %j with %o", async (text, extra, message) => {
  const { store, asked } = await begin({ answers: uploads() });
  await store.send("main", text, extra);
  expect(asked("chat.send").map((letter) => letter.message)).toEqual(message === undefined ? [] : [message]);
});

test("a draft calls a Bot by the name that it had when it was written", async () => {
  const { store, world, pass, asked } = await begin();
  await world.request("agents.update", { agentId: "digest", name: "满满" });
  await store.refresh();
  await pass(2000);
  const mentions = store.snapshot().bots.map(({ id, name }) => ({ id, name }));
  expect(mentions).toContainEqual({ id: "digest", name: "满满" });
  await store.send("main", "把进货单交给 @小满", { mentions });
  expect(asked("chat.send")).toMatchObject([{ message: "把进货单交给 @小满\n[mentions: 小满=digest]" }]);
});

test("a large file on its way holds up no other chat, with and after a break of the link", async () => {
  const { store, setLink, pass, asked, answers } = await begin({ answers: uploads() });
  answers["halvex.upload.finish"] = () => new Promise(() => {});
  const sent = () => asked("chat.send").map(({ message }) => message);
  store.send("main", "一");
  store.send("main", "片子", { attachments: [large("b.mov", 3)] });
  store.send("digest", "二");
  store.send("digest", "三");
  await pass(3000);
  expect(sent()).toEqual(["一", "二", "三"]);
  await setLink({ phase: "offline" });
  for (const [chat, text] of [
    ["main", "四"],
    ["digest", "五"],
    ["digest", "六"],
  ] as const)
    store.send(chat, text);
  await setLink({ phase: "ready" });
  await pass(3000);
  expect(sent()).toEqual(["一", "二", "三", "五", "六"]);
});

test("a message that is deleted before it has gone out never goes, and later stays deleted", async () => {
  const { store, setLink, pass, clock, arrived, last, answers, asked } = await begin();
  const state = () => store.snapshot();
  await setLink({ phase: "offline" });
  for (const text of ["一", "二", "三"]) store.send("main", text);
  const [, bring] = last(3).map(({ id }) => store.withdraw("main", id));
  bring!();
  expect(last(3).map(({ text }) => text)).not.toContain("三");
  await setLink({ phase: "ready" });
  await pass(3000);
  expect(await arrived("二")).toEqual(["二"]);

  // What is on its way can't be held back; its marks are those of the line that arrives.
  answers["chat.send"] = async (_, real) => {
    await wait(clock, 2000);
    return real();
  };
  store.send("main", "四");
  await pass(100);
  const { id } = last(1)[0]!;
  expect(store.withdraw("main", id)).toBeUndefined();
  store.hideLine("main", id);
  store.pinLine("main", last(1)[0]!, "四");
  expect(asked("halvex.chat.patch").filter((change) => change.hide === id || change.pin === id)).toEqual([]);
  await pass(60_000);
  const line = last(1)[0]!;
  expect([line.text, line.id !== id]).toEqual(["四", true]);
  expect([state().hiddenLines.main, state().pinned.main?.map((pin) => pin.id)]).toEqual([
    [line.id],
    [line.id],
  ]);
});

test("what was written offline arrives in its order, and what is written meanwhile waits behind it", async () => {
  const refused = new Set(["二"]);
  const { store, setLink, pass, arrived, note, last } = await begin({
    answers: {
      "chat.send": (params, real) => {
        if (refused.delete(String(params.message))) throw new Error("忙");
        return real();
      },
    },
  });
  await setLink({ phase: "offline" });
  for (const text of ["一", "二", "三"]) await store.send("main", text);
  expect(last(3).map(({ send }) => send?.state)).toEqual(["queued", "queued", "queued"]);
  await setLink({ phase: "ready" });
  store.send("main", "四");
  await pass(3000);
  expect(await arrived("一")).toEqual(["一", "二", "三", "四"]);
  expect(note("二")).toBeUndefined();
});

test("a message waits for its files and last words, and comes back where they can't be had", async () => {
  const { store, pass, arrived, last } = await begin();
  const after = <T>(ms: number, work: () => T) => wait(store.clock, ms).then(work);
  const whole = { text: "查一下 明天的", attachments: [file("a.txt")] };
  void store.send("main", "查一下", { coming: after(1000, () => whole) });
  void store.send("main", "还有后天");
  expect(last(2).map(({ text }) => text)).toEqual(["查一下", "还有后天"]);
  await pass(2000);
  expect(await arrived("查一下 明天的")).toEqual(["查一下 明天的", "还有后天"]);
  const unreadable = () => {
    throw new Error("「票.png」读不出来");
  };
  void store.send("main", "看这张", { coming: after(10, unreadable) });
  await pass(100);
  const { drafts, faults } = store.snapshot();
  expect([drafts.main, faults.main, last(1)[0]?.text]).toEqual(["看这张", "「票.png」读不出来", "还有后天"]);
});

test("a message is tried five times, one that can't succeed once", async () => {
  const { store, pass, asked, note, clock } = await begin({
    answers: {
      "chat.send": ({ message }) => {
        throw new Error(message === "不行" ? "Forbidden for this agent" : "忙");
      },
    },
  });
  await store.send("main", "不行");
  expect(note("不行")).toMatchObject({ state: "failed", error: "Forbidden for this agent" });
  const began = clock.now();
  await store.send("main", "再试");
  for (let send = note("再试"); send?.state === "sending"; send = note("再试")) {
    expect(send.since).toBe(began);
    await pass(100);
  }
  expect(note("再试")).toMatchObject({ state: "failed", error: "忙" });
  const took = clock.now() - began;
  expect([took > 7500, took < 15_500]).toEqual([true, true]);
  expect(asked("chat.send").map(({ message }) => message)).toEqual(["不行", ...Array(5).fill("再试")]);
  expect(store.busy("main")).toBe(false);

  const blob = { size: 1, slice: () => ({ arrayBuffer: () => Promise.reject(new Error("gone")) }) };
  await store.send("main", "看文件", { attachments: [file("b.bin", { content: "", blob })] });
  expect(note("看文件")).toMatchObject({ state: "failed", error: "「b.bin」读不出来了，请重新添加" });
});

test.each(["connecting", "ready"] as const)(
  "an answer that is lost makes no second message, and leaves no Bot at work (link: %s)",
  async (phase) => {
    let lost = 1;
    const { store, setLink, pass, clock, arrived, last, asked } = await begin({
      answers: {
        "chat.send": async (_, real) => {
          const answer = await real();
          if (lost-- <= 0) return answer;
          await setLink({ phase });
          await wait(clock, 20_000); // the reply comes and goes
          throw new Error("没有等到回答");
        },
      },
    });
    store.send("main", "一次");
    await pass(21_000);
    await setLink({ phase: "ready" });
    await pass(3000);
    expect(await arrived("一次")).toEqual(["一次"]);
    expect(last(2).map(({ text }) => text)).toEqual([expect.not.stringMatching("一次"), "一次"]);
    expect(asked("chat.send").length).toBeLessThanOrEqual(2);
    expect(new Set(asked("chat.send").map(({ idempotencyKey }) => idempotencyKey)).size).toBe(1);
    expect(store.busy("main")).toBe(false);
  },
);

/** Takes so long there and back. */
const slow =
  ({ clock }: ReturnType<typeof simulate>, there: number, back: number): Answer =>
  async (_, real) => {
    await wait(clock, there);
    const answer = await real();
    await wait(clock, back);
    return answer;
  };

test("a message goes with its chat when that was emptied before the gateway's answer came", async () => {
  const world = await begin();
  const { store, answers, enter, last, pass } = world;
  const side = await enter({ answers: {} });
  Object.assign(answers, { "chat.send": slow(world, 0, 5000), "chat.history": slow(world, 50, 0) });
  store.send("main", "一");
  await pass(10);
  await side.store.fresh("main", false);
  await pass(10_000);
  expect([last(1), store.busy("main")]).toEqual([[], false]);
});

const never = new Promise<never>(() => {});

test.each([
  ["goes on waiting in the next one", "1", undefined, {}],
  ["waits for the person after a restart", "2", { state: "failed" }, {}],
  ["waits for them where its files were yet to come", "1", { state: "failed" }, { coming: never }],
])("a message that waited for the link when its window closed %s", async (_, run, left, extra) => {
  const storage = memoryStorage();
  const { store, setLink, close, enter, pass, arrived } = await begin({
    storage,
    answers: { info: () => ({ run: "1" }) },
  });
  await setLink({ phase: "offline" });
  store.send("main", "明天请假", extra);
  await pass(1000);
  close();
  const next = await enter({ storage, answers: { info: () => ({ run }) } });
  await pass(60_000);
  if (left) expect(next.note("明天请假")).toMatchObject(left);
  else expect(next.note("明天请假")).toBe(undefined);
  expect((await arrived("明天请假")).includes("明天请假")).toBe(!left);
});

test("an answer that failed and is given again without a link doesn't follow one from elsewhere", async () => {
  const { store, world, answers, note, setLink, pass } = await begin();
  const question = store.snapshot().lines.main!.at(-1)!.id;
  answers["chat.send"] = () => Promise.reject(new Error("forbidden"));
  await store.answer("main", "周三", { answers: question });
  delete answers["chat.send"];
  await setLink({ phase: "offline" });
  void store.answer("main", "周三", { answers: question });
  await world.request("chat.send", { sessionKey: "agent:main:main", message: "周五", idempotencyKey: "x" });
  await pass(60_000);
  await setLink({ phase: "ready" });
  await pass(60_000);
  expect(note("周三")).toMatchObject({ state: "failed", error: "这个问题已经在别处答过了" });
});

test.each([
  ["waited for the link", false],
  ["was lost with the link", true],
])(
  "an answer that %s doesn't follow one that was given elsewhere, unless the person wants it",
  async (_, lost) => {
    const { store, world, answers, asked, note, last, setLink, pass } = await begin();
    const question = store.snapshot().lines.main!.at(-1)!.id;
    if (lost)
      answers["chat.send"] = async ({ message }, real) => {
        if (message === "稍等") return real();
        await setLink({ phase: "offline" });
        throw new Error("连接断了，没有等到回答");
      };
    else await setLink({ phase: "offline" });
    store.send("main", "稍等");
    store.send("main", "周三", { answers: question });
    await pass(5000);
    delete answers["chat.send"];
    const elsewhere = { sessionKey: "agent:main:main", message: "周五", idempotencyKey: "x" };
    await world.request("chat.send", elsewhere);
    await pass(60_000);
    const before = asked("chat.send").length;
    await setLink({ phase: "ready" });
    await pass(60_000);
    expect(note("周三")).toMatchObject({ state: "failed", error: "这个问题已经在别处答过了" });
    expect(
      asked("chat.send")
        .slice(before)
        .map(({ message }) => message),
    ).toEqual(lost ? [] : ["稍等"]);
    await store.resend("main", last(1)[0]!.id);
    expect(asked("chat.send").at(-1)).toMatchObject({ message: "周三" });
  },
);

test.each([
  ["", []],
  [" and here since", ["稍等"]],
])(
  "an older card can be answered without a link, too, behind what was said elsewhere before%s",
  async (_, own) => {
    const { store, world, asked, setLink, pass } = await begin();
    const question = store.snapshot().lines.main!.at(-1)!.id;
    const elsewhere = { sessionKey: "agent:main:main", message: "先看看别的", idempotencyKey: "x" };
    await world.request("chat.send", elsewhere);
    await pass(60_000);
    await setLink({ phase: "offline" });
    for (const text of own) store.send("main", text);
    store.send("main", "就订第二班", { answers: question });
    await pass(5000);
    await setLink({ phase: "ready" });
    await pass(60_000);
    expect(asked("chat.send").at(-1)).toMatchObject({ message: "就订第二班" });
  },
);

test("an answer that waited for the link is no word to a Bot that has forgotten the question", async () => {
  const { store, world, asked, note, setLink, pass } = await begin();
  const question = store.snapshot().lines.main!.at(-1)!.id;
  await setLink({ phase: "offline" });
  store.send("main", "周三", { answers: question });
  await pass(5000);
  await world.request("sessions.reset", { key: "agent:main:main" });
  await pass(60_000);
  const before = asked("chat.send").length;
  await setLink({ phase: "ready" });
  await pass(60_000);
  expect(note("周三")).toMatchObject({ state: "failed", error: "这个问题已经不在对话里了" });
  expect(asked("chat.send")).toHaveLength(before);
});

test("a message that the gateway took and lost is not delivered, and can be sent again", async () => {
  const { store, answers, asked, note, last, setLink, pass } = await begin();
  store.send("main", "把合同发给林珂");
  await pass(1500);
  expect(last(1)).toMatchObject([{ text: "把合同发给林珂" }]);
  await setLink({ phase: "connecting" });
  answers["chat.history"] = async (params, real) => {
    const { messages, ...answer } = record(await real({ ...params, cursor: undefined }));
    const left = records(messages);
    left.splice(left.findIndex(({ content }) => content === "把合同发给林珂"));
    return { ...answer, messages: left, sessionInfo: { hasActiveRun: false } };
  };
  await pass(5000);
  await setLink({ phase: "ready" });
  await pass(5000);
  expect(note("把合同发给林珂")).toMatchObject({ state: "failed" });
  await store.resend("main", last(1)[0]!.id);
  expect(asked("chat.send")).toHaveLength(2);
});

test("a message stays in sight when the chat was asked for before it arrived", async () => {
  const world = await begin();
  const { store, answers, last, pass } = world;
  Object.assign(answers, { "chat.send": slow(world, 200, 0), "chat.history": slow(world, 100, 200) });
  store.send("main", "一");
  store.load("main");
  for (let time = 0; time < 10; time++) {
    await pass(100);
    expect(last(1)).toMatchObject([{ text: "一" }]);
  }
});

test("without keys in the transcript each copy of a text settles one message", async () => {
  const { store, clock } = await begin({ answers: { "chat.send": () => ({}) } });
  await store.send("main", "好");
  await store.send("main", "好");
  const copy = (id: string, at: number): UserLine => ({ id, role: "user", text: "好", files: [], at });
  const ids = (...lines: UserLine[]) =>
    withOutbox(lines, store.work.outbox.of("main")).lines.map(({ id }) => id);
  const now = clock.now();
  expect(ids(copy("old", now - 600_001))).toHaveLength(3);
  expect(ids(copy("1", now))).toEqual(["1", expect.anything()]);
  expect(ids(copy("1", now), copy("2", now))).toEqual(["1", "2"]);
});

test("a picture waits with its message for the next window, or the words come back before they go without it", async () => {
  const files = new Map<string, string | undefined>();
  const { enter, pass, store, setLink, storage, close } = await begin({ files });
  await setLink({ phase: "offline" });
  for (const name of ["a.png", "b.png"]) store.send("main", `看看 ${name}`, { attachments: [file(name)] });
  await pass(1000);
  close();
  files.delete("b.png");

  const next = await enter({ storage });
  await pass(5000);
  const unsent = () => next.store.work.outbox.of("main").filter(({ accepted }) => !accepted);
  for (const { nonce } of unsent()) await next.store.resend("main", nonce);
  expect(next.asked("chat.send")).toMatchObject([
    { message: "看看 a.png", attachments: [{ content: btoa("a.png") }] },
  ]);
  const { drafts, faults } = next.store.snapshot();
  expect([drafts.main, faults.main, unsent()]).toEqual(["看看 b.png", "「b.png」没能留下来，请重新添加", []]);
  await pass(60_000);
  expect([...files.values()].filter(Boolean)).toEqual([]);
});

test("a file goes up piece by piece, and once", async () => {
  const { store, asked, pass, note } = await begin({ answers: uploads(4, [1]) });
  const attachments = [large("a.bin", 3), large("b.bin", 10), file("c.txt")];
  await store.send("main", "文件", { attachments });
  expect(note("文件")?.state).toBe("sending");
  await pass(2000);
  expect(asked("halvex.upload.start").map(({ name }) => name)).toEqual(["a.bin", "b.bin", "b.bin"]);
  const pieces = asked("halvex.upload.chunk").map(({ id, index, data }) => [
    id,
    index,
    atob(String(data)).length,
  ]);
  expect(pieces.slice(-3)).toEqual([
    ["u3", 0, 4],
    ["u3", 1, 4],
    ["u3", 2, 2],
  ]);
  expect(asked("chat.send")).toEqual([
    expect.objectContaining({
      message:
        "文件\n[media attached: media://inbound/u1---0 (text/plain)]\n[media attached: media://inbound/u3---0 (text/plain)]",
      attachments: [
        {
          type: "file",
          mimeType: "text/plain",
          fileName: "c.txt",
          content: btoa("c.txt"),
          origin: "file",
          sizeBytes: 5,
        },
      ],
    }),
  ]);
});

test("what is stopped before the gateway has it is not sent until told to", async () => {
  const { clock, store, answers, asked, pass, note } = await begin({ answers: uploads(4) });
  const { "halvex.upload.chunk": chunk } = answers;
  answers["halvex.upload.chunk"] = async (...piece) => {
    await wait(clock, 1000);
    return chunk!(...piece);
  };
  store.send("main", "忙的时候");
  store.send("main", "文件", { attachments: [large("b.bin", 10)] });
  await pass(50);
  expect(asked("chat.send")).toHaveLength(1);
  await store.stop("main");
  expect([note("文件")?.state, asked("chat.abort").length]).toEqual(["failed", 1]);
  await pass(5000);
  expect([asked("chat.send").length, asked("halvex.upload.chunk").length]).toEqual([1, 1]);

  const { nonce } = store.work.outbox.of("main").find(({ line }) => line.text === "文件")!;
  store.resend("main", nonce);
  await pass(500);
  await store.stop("main");
  expect([store.busy("main"), asked("chat.abort").length]).toEqual([false, 1]);
  store.resend("main", nonce);
  await pass(1500);
  expect(note("文件")?.uploaded).toBe(0.4);
  await pass(10_000);
  expect(asked("chat.send").map(({ message }) => message)).toEqual([
    "忙的时候",
    expect.stringContaining("文件\n[media attached"),
  ]);
});

test("who stops a reply is told of the question that waited behind it, in a chat and in a thread", async () => {
  const { store, pass } = await begin();
  const source = store.snapshot().lines.main!.find((line) => line.role === "bot")!;
  const thread = (await store.replyInThread("main", { id: source.id, text: "" }, "先查机票"))!;
  await store.send("main", "先查机票");
  await pass(2500);
  const stop = async () => {
    await store.stop("main");
    await store.stopThread(thread);
    await pass(10_000);
    return [store.snapshot().faults.main, store.snapshot().faults[thread]];
  };
  expect(await stop()).toEqual(["", ""]);
  for (const text of ["再订酒店", "还有签证"]) {
    await store.send("main", text);
    await store.sendThread(thread, text);
  }
  await pass(500);
  expect(await stop()).toEqual([expect.stringContaining("还没轮到"), expect.stringContaining("还没轮到")]);
});

test("messages arrive in their order, though the first has a large file or is refused once", async () => {
  const { store, answers, asked, pass } = await begin({ answers: uploads(4) });
  const { "chat.send": real } = answers;
  let refused = false;
  answers["chat.send"] = async (params, world) => {
    if (!refused) {
      refused = true;
      throw new Error("忙");
    }
    return real ? real(params, world) : world();
  };
  store.send("main", "报价", { attachments: [large("b.bin", 10)] });
  store.send("main", "总价是多少？");
  store.send("main", "谢谢");
  await pass(10_000);
  expect(asked("chat.send").map(({ message }) => String(message).split("\n")[0])).toEqual([
    "报价",
    "报价",
    "总价是多少？",
    "谢谢",
  ]);
});

test("a message that was not sent stays where it was written, whatever the clocks say", async () => {
  const { store, answers, clock, pass } = await begin({
    answers: {
      "chat.history": async (_, real) => {
        const answer = record(await real());
        const messages = records(answer.messages);
        return {
          ...answer,
          messages: messages.map((one) => ({ ...one, timestamp: Number(one.timestamp) + 120_000 })),
        };
      },
    },
  });
  await store.send("main", "先说一句");
  await pass(15_000);
  answers["chat.send"] = () => {
    throw new Error("forbidden");
  };
  const before = store.snapshot().lines.main!.map(({ id }) => id);
  await store.send("main", "没发出去");
  clock.pass(1000);
  await store.load("main");
  const { lines } = store.snapshot();
  expect(lines.main!.map(({ id }) => id)).toEqual([...before, expect.anything()]);
});

test("an attempt under way when the person says stop is the last", async () => {
  const { clock, store, asked, pass, note, setLink } = await begin({
    answers: {
      "chat.send": async () => {
        await wait(clock, 500);
        throw new Error("忙");
      },
    },
  });
  store.send("main", "一");
  await pass(100);
  await store.stop("main");
  expect(note("一")?.state).toBe("sending");
  await setLink({ phase: "connecting" });
  await pass(1000);
  await setLink({ phase: "ready" });
  await pass(20_000);
  expect([note("一")?.state, asked("chat.send").length]).toEqual(["failed", 1]);
});

test("an answer that is slow on its way answers its question in every window", async () => {
  const storage = memoryStorage();
  const slow = { "chat.send": () => new Promise(() => {}) };
  const { store, enter, pass } = await begin({ storage, answers: slow });
  const side = await enter({ quiet: true });
  void store.send("main", "说一句");
  void store.answer("main", "删掉", { answers: "question" });
  await pass(1000);
  expect(side.last(1)).toMatchObject([{ text: "删掉", send: { state: "sending" } }]);
  expect(side.note("说一句")).toBeUndefined();
  expect(side.note("删掉")).not.toHaveProperty("offlineAt");
});

test("what a window leaves unsent another one shows, and sends when told to", async () => {
  const storage = memoryStorage();
  const { store, close, enter, setLink, pass, arrived, asked } = await begin({ storage, answers: uploads() });
  const side = await enter({ link: { phase: "offline" }, quiet: true });
  await side.store.send("main", "旁边的");
  const { "chat.send": _, ...working } = uploads();
  await store.send("main", "到了");
  await setLink({ phase: "offline" });
  await store.send("main", "一", { attachments: [file("a.txt")] });
  await store.send("main", "", { attachments: [file("b.txt")] });
  await store.send("main", "二");
  close();

  const panel = await enter({ quiet: true });
  await pass(2000);
  expect(panel.store.work.outbox.of("main")).toEqual([]);
  const heir = await enter({ answers: working });
  await pass(2000);
  expect(heir.last(3).map(({ text, files, send }) => [text, ...files, send?.state, send?.error])).toEqual([
    ["一", "a.txt", "failed", "上次没发出去"],
    ["", "b.txt", "failed", "上次没发出去"],
    ["二", "failed", "上次没发出去"],
  ]);
  expect(side.last(1)).toMatchObject([{ text: "旁边的", send: { state: "queued" } }]);
  // It stands here, too, though only its own window sends it.
  const later = await enter({ link: { phase: "offline" }, quiet: true });
  await pass(100);
  for (const { note } of [heir, later])
    expect(note("旁边的")).toMatchObject({ state: "sending", offlineAt: expect.any(Number) });
  expect(asked("chat.send")).toHaveLength(1);

  const [one, none, two] = heir.last(3);
  await heir.store.resend("main", two!.id);
  await heir.store.resend("main", one!.id);
  expect(heir.store.snapshot()).toMatchObject({
    drafts: { main: "一" },
    faults: { main: expect.stringContaining("「a.txt」") },
  });
  await heir.store.send("main", "一");
  await heir.store.resend("main", none!.id);
  expect(heir.store.snapshot().faults.main).toContain("「b.txt」");
  await pass(3000);
  expect(heir.note("")).toMatchObject({ state: "failed" });
  heir.store.discard("main", none!.id);
  await side.setLink({ phase: "ready" });
  await pass(3000);
  expect(await arrived("到了")).toEqual(["到了", "二", "一", "旁边的"]);
  side.close();
  heir.close();
  await pass(1000);
  expect(Array.from({ length: storage.length }, (_, index) => storage.key(index))).not.toContainEqual(
    expect.stringMatching(/^halvex\.outbox/),
  );
});

test("of a message that had arrived when its window ended nothing is left to come back later", async () => {
  const storage = memoryStorage();
  const { store, answers, close, enter, pass } = await begin({ storage });
  const unheard = () => new Promise(() => {});
  answers["chat.history"] = unheard;
  answers["chat.send"] = (_, real) => real().then(unheard);
  void store.send("main", "到了");
  await pass(20);
  close();
  await pass(20_000); // the reply has ended, and brings no news any more
  const heir = await enter({ answers: {} });
  await pass(3000);
  expect(heir.last(1)).toMatchObject([{ text: "到了" }]);
  expect(heir.store.work.outbox.of("main")).toEqual([]);
});

test("on a full disk the person hears that what waits goes with the window", async () => {
  const { store, setLink, pass } = await begin({ full: true });
  const told = () => store.snapshot().faults.main;
  await setLink({ phase: "offline" });
  await store.send("main", "一");
  await pass(0);
  expect(told()).toContain("请不要关掉窗口");
  await setLink({ phase: "ready" });
  await pass(1000);
  expect(told()).toBe("");

  await setLink({ phase: "offline" });
  store.draft("main", "二");
  await pass(2000);
  expect(told()).toContain("请不要关掉窗口");
  await setLink({ phase: "ready" });
  await pass(10_000);
  expect(told()).toBe("");
});

test("no message goes to a Bot of the next gateway", async () => {
  const { store, setLink, pass, asked } = await begin();
  await setLink({ phase: "offline" });
  await store.send("main", "给原来的");
  await setLink({ phase: "connecting", pairing: true });
  await setLink({ phase: "ready", pairing: false });
  await pass(3000);
  expect(asked("chat.send")).toEqual([]);
  expect(store.snapshot().lines.main).toContainEqual(
    expect.objectContaining({ text: "给原来的", send: expect.objectContaining({ state: "failed" }) }),
  );
});

test.each(["main", "room:gweekly"])("an answer in %s tells whether it gets there", async (chat) => {
  const { store, answers, pass } = await begin();
  const card = store.snapshot().lines[chat]!.at(-1)!.id;
  const told = async () => {
    const answer = store.answer(chat, "刷新价格", { answers: card });
    await pass(20_000);
    return Promise.race([answer, "nothing"]);
  };
  expect(await told()).toBe(true);
  answers["chat.send"] = () => Promise.reject(new Error("forbidden"));
  // Pressed again, the card sends what did not get there, however often.
  expect([await told(), await told()]).toEqual([false, false]);
  delete answers["chat.send"];
  expect(await told()).toBe(true);
  const said = store
    .snapshot()
    .lines[chat]!.filter((line) => line.role === "user" && line.text === "刷新价格");
  expect(said).toHaveLength(2);
});
