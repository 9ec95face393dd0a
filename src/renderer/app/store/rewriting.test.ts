import { expect, test } from "vitest";
import type { Attachment } from "../model/attachments.ts";
import { newsSince } from "../model/out-of-sight.ts";
import { simulate } from "./testing.ts";

const main = "agent:main:main";

const picture = { mimeType: "image/jpeg", content: btoa("picture") };
const file: Attachment = {
  id: "1",
  name: "图.png",
  type: "image",
  mimeType: "image/png",
  size: 1,
  origin: "file",
  content: "",
};

async function begin() {
  const world = simulate();
  const window = await world.open({ answers: { inbound: () => picture.content } });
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

test("a message comes back into the composer, and nobody else hears of it until the new one is sent", async () => {
  const { store, state, texts, say, pass, open, asked } = await begin();
  const entry = await say("[回复：早上的话]\n那就周三", [picture]);
  const before = texts();
  const phone = await open();
  const there = () => phone.store.snapshot();
  await pass(2000);
  store.draft("main", "写了一半");
  await store.rewrite("main", entry);
  expect(state()).toMatchObject({
    drafts: { main: "那就周三" },
    replying: { main: { id: "", text: "早上的话" } },
    attached: {
      main: { files: [{ name: "0", type: "image", size: 7, content: picture.content }], coming: 0 },
    },
  });
  expect(texts()).not.toContain("那就周三");
  await pass(6000);
  phone.focus();
  await pass(2000);
  expect(there().lines.main!.flatMap((line) => ("text" in line ? line.text : []))).toEqual(before);
  expect(there().drafts.main, "is the draft of every device").toBe("写了一半");
  phone.store.draft("main", "写了一半，又写了一点");
  await pass(8000);

  store.select("digest");
  store.select("main");
  await store.cancelRewrite("main");
  expect(texts()).toEqual(before);
  expect(state().entry, "marks nothing as new").toBe(undefined);
  expect(state().drafts.main).toBe("写了一半，又写了一点");
  expect([state().rewriting.main, state().attached.main?.files, state().replying.main]).toEqual([
    undefined,
    [],
    undefined,
  ]);
  expect([...asked("sessions.rewind"), ...asked("sessions.branches.switch")]).toEqual([]);

  await store.rewrite("main", entry);
  store.send("main", "那就周四", { attachments: [...state().attached.main!.files] });
  store.attach("main", () => ({ files: [] }));
  store.draft("main", "");
  await pass(60_000);
  expect(state().drafts.main).toBe("写了一半，又写了一点");
  expect([texts().includes("那就周四"), texts().includes("那就周三")]).toEqual([true, false]);

  const other = (await store.branches("main")).find(({ active }) => !active)!;
  await store.switchBranch("main", other.leafEntryId);
  expect(texts()).toEqual(before);
});

test("what came while a message is written anew stays, or is told to be left with the former version", async () => {
  const { store, state, texts, say, pass } = await begin();
  const news = () => newsSince(state().lines.main!, state().rewriting.main ?? {});
  const entry = await say("那就周三");
  const before = texts();
  await store.rewrite("main", entry);
  expect(news()).toBe(0);
  await say("在手机上说的");
  const since = texts().slice(texts().indexOf("在手机上说的"));
  expect(news()).toBe(since.length);
  await store.cancelRewrite("main");
  expect(texts()).toEqual([...before, ...since]);

  await store.rewrite("main", entry);
  await say("又在手机上说的");
  store.send("main", "那就周四");
  await pass(60_000);
  expect(texts()).not.toContain("又在手机上说的");
  expect(texts()).toContain("那就周四");
});

test("what other chats bring waits for the message after the one that is written anew", async () => {
  const { store, state, say, pass } = await begin();
  const entry = await say("那就周三");
  await store.rewrite("main", entry);
  store.select("digest");
  store.forward("main", [{ from: "小满", text: "早报" }]);
  store.addToDraft("main", "", [file]);
  expect(state().drafts.main).toBe("那就周三");
  store.draft("main", "");
  store.send("main", "那就周四");
  await pass(60_000);
  expect(state().drafts.main).toContain("小满：\n> 早报");
  expect(state().attached.main?.files.map(({ name }) => name)).toEqual(["图.png"]);
});

test.each(["written apart", "brought from elsewhere"])(
  "what was set aside, %s, gives way to no other Mac's draft",
  async (how) => {
    const { store, state, say, setLink, open, pass } = await begin();
    const entry = await say("那就周三");
    const other = await open();
    if (how === "written apart") {
      await setLink({ phase: "offline" });
      store.draft("main", "路上写的信");
    }
    await pass(1000);
    await store.rewrite("main", entry);
    if (how !== "written apart") store.addToDraft("main", "路上写的信");
    other.store.draft("main", "家里写的信");
    await pass(10_000);
    await setLink({ phase: "ready" });
    await pass(30_000);
    await store.cancelRewrite("main");
    await pass(30_000);
    expect([state().drafts.main, other.store.snapshot().drafts.main]).toEqual(["路上写的信", "家里写的信"]);
  },
);

test("files that wait alone go with the message after the one that is written anew", async () => {
  const { store, state, say } = await begin();
  const entry = await say("那就周三");
  store.attach("main", () => ({ files: [file] }));
  await store.rewrite("main", entry);
  expect(state().attached.main?.files).toEqual([]);
  await store.cancelRewrite("main");
  expect(state().attached.main?.files).toMatchObject([{ name: "图.png" }]);
});

test("a message is written anew in all windows of a Mac, and what was set aside comes back in all", async () => {
  const { store, storage, state, texts, say, open, pass } = await begin();
  const entry = await say("那就周三");
  store.draft("main", "写了一半");
  await pass(1000);
  const own = await open({ storage, quiet: true });
  await pass(2000);
  own.store.attach("main", () => ({ files: [file] }));
  await own.store.rewrite("main", entry);
  own.store.attach("main", () => ({ files: [{ ...file, name: "新图.png" }] }));
  own.store.draft("main", "那就周四");
  await pass(1000);
  expect(state().drafts.main).toBe("那就周四");
  store.select("main");
  store.send("main", "那就周四");
  store.draft("main", "");
  await pass(60_000);
  expect(texts()).toContain("那就周四");
  expect([state().drafts.main, own.store.snapshot().drafts.main]).toEqual(["写了一半", "写了一半"]);
  expect(own.store.snapshot().attached.main?.files).toMatchObject([{ name: "新图.png" }, { name: "图.png" }]);
});

test("a message that is cut off elsewhere is written anew no more, and its words stay", async () => {
  const { store, state, say, open, pass } = await begin();
  const entry = await say("那就周三");
  await store.rewrite("main", entry);
  store.draft("main", "那就周四");
  const other = await open();
  await pass(2000);
  await other.store.fresh("main", false);
  await pass(5000);
  expect([state().rewriting.main, state().drafts.main]).toEqual([undefined, "那就周四"]);
  expect(state().faults.main).toContain("作为新消息发出去");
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
    const begun = store[act]("main", entry);
    if (act === "rewrite") {
      await begun;
      store.send("main", "那就周四");
      store.draft("main", "");
    }
    await pass(1000);
    close();
    const next = await open({ storage });
    await pass(2000);
    expect(next.store.snapshot().drafts.main).toBe(act === "rewrite" ? "那就周四" : "那就周三");
    await next.store.cancelRewrite("main");
    expect(next.store.snapshot().lines.main!.flatMap((line) => ("text" in line ? line.text : []))).toEqual(
      before,
    );
  },
);

test("a window that closes before the gateway has cut anything loses no word either", async () => {
  const { store, state, storage, texts, say, answers, open, pass, close } = await begin();
  const entry = await say("那就周三");
  const before = texts();
  store.draft("main", "写了一半");
  await store.rewrite("main", entry);
  const { length } = state().lines.main!;
  answers["sessions.rewind"] = () => new Promise(() => {});
  store.send("main", "那就周四");
  store.draft("main", "");
  await pass(1000);
  close();
  const next = await open({ storage });
  await pass(2000);
  expect(next.store.snapshot().drafts.main).toBe("那就周四");
  expect(next.store.snapshot().lines.main, "what is rewritten stays out of sight").toHaveLength(length);
  await next.store.cancelRewrite("main");
  expect(next.store.snapshot().drafts.main).toBe("写了一半");
  expect(next.store.snapshot().lines.main!.flatMap((line) => ("text" in line ? line.text : []))).toEqual(
    before,
  );
});

test("what is said while the conversation is cut waits in the composer", async () => {
  const { store, state, texts, say, answers, asked, pass } = await begin();
  const entry = await say("那就周三");
  answers["sessions.rewind"] = async (_, real) => {
    await pass(3000);
    return real();
  };
  const messages = asked("chat.send").length;
  await store.rewrite("main", entry);
  const sent = store.send("main", "那就周四");
  store.draft("main", "");
  expect(texts().at(-1)).toBe("那就周四");
  await store.send("main", "先打给妈妈");
  expect(state().drafts.main).toBe("先打给妈妈");
  expect(asked("chat.send")).toHaveLength(messages);
  await sent;
  expect(asked("chat.send").slice(messages)).toMatchObject([{ message: "那就周四" }]);
  expect(state().drafts.main).toBe("先打给妈妈");
});

test("what another window says while a chat is cut waits there", async () => {
  const { store, storage, say, answers, open, pass } = await begin();
  const entry = await say("那就周三");
  const other = await open({ storage, quiet: true });
  answers["sessions.rewind"] = async (_, real) => {
    await pass(3000);
    return real();
  };
  const rewritten = store.regenerate("main", entry);
  await pass(100);
  await other.store.send("main", "先打给妈妈");
  expect(other.store.snapshot().drafts.main).toBe("先打给妈妈");
  await rewritten;
  expect(other.asked("chat.send")).toEqual([]);
  await pass(60_000);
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
  const rewritten = expect(store.regenerate("main", entry)).rejects.toThrow("断了");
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
  store.regenerate("main", large);
  await pass(60_000);
  expect(asked("chat.send").at(-1)).toMatchObject({ message: named });

  for (const [words, problem] of [
    ["", "那句话里只有附件，改写一下再发吧"],
    ["还有这张", "那句话带的附件取不回来，改写一下再发吧"],
  ] as const) {
    const last = await say(words, [picture]);
    const before = texts();
    answers.inbound = () => Promise.reject(new Error("没有了"));
    const cuts = asked("sessions.rewind").length;
    await expect(store.regenerate("main", last)).rejects.toThrow(problem);
    expect([texts(), asked("sessions.rewind").length]).toEqual([before, cuts]);
  }
});

test("nothing is cut off when nobody hears that it was", async () => {
  const { store, state, answers, texts, say, pass } = await begin();
  const entry = await say("那就周三");
  const before = texts();
  answers["sessions.rewind"] = async (_, real) => {
    await real();
    throw new Error("断了");
  };
  await expect(store.regenerate("main", entry)).rejects.toThrow("断了");
  expect(texts()).toEqual(before);

  await store.rewrite("main", entry);
  store.send("main", "那就周四", { quote: { id: "x", text: "早" } });
  store.draft("main", "");
  await pass(2000);
  expect([state().drafts.main, state().replying.main, state().faults.main]).toEqual([
    "那就周四",
    { id: "x", text: "早" },
    "没改成：断了",
  ]);
  await store.cancelRewrite("main");
  expect(texts()).toEqual(before);
  expect(state().drafts.main ?? "").toBe("");
});

test("a version is turned to also when nobody hears that it was, and on the other devices soon after", async () => {
  const { store, answers, texts, say, pass, open } = await begin();
  const entry = await say("那就周三");
  const before = texts();
  await store.rewrite("main", entry);
  store.send("main", "那就周四");
  await pass(60_000);
  const other = (await store.branches("main")).find(({ active }) => !active)!;
  answers["sessions.branches.switch"] = async (params, real) => {
    await real(params);
    throw new Error("断了");
  };
  const mac = await open();
  const there = () => mac.store.snapshot().lines.main!.flatMap((line) => ("text" in line ? line.text : []));
  await pass(2000);
  await store.switchBranch("main", other.leafEntryId);
  expect(texts()).toEqual(before);
  expect(there()).not.toEqual(before);
  await pass(25_000);
  expect(there()).toEqual(before);
});

test("without a connection nothing is cut, and the chat takes messages for later", async () => {
  const { store, state, say, asked, setLink, pass } = await begin();
  const entry = await say("那就周三");
  await store.rewrite("main", entry);
  await setLink({ phase: "offline" });
  store.send("main", "那就周四");
  store.draft("main", "");
  await pass(100);
  expect(state().drafts.main).toBe("那就周四");
  await store.cancelRewrite("main");
  await expect(store.regenerate("main", entry)).rejects.toThrow();
  store.send("main", "晚到十分钟");
  await pass(100);
  expect(state().lines.main!.at(-1)).toMatchObject({ text: "晚到十分钟", send: { state: "queued" } });
  expect(asked("sessions.rewind")).toEqual([]);
});

test("nothing is cut while a reply is under way or the disk is full, nor in a room", async () => {
  const { store, world, pass, open, say } = await begin();
  const entry = await say("那就周三");
  const full = await open({ full: true });
  await pass(2000);
  await expect(full.store.regenerate("main", entry)).rejects.toThrow("磁盘满了，先腾出一些空间再改");
  expect(full.asked("sessions.rewind")).toEqual([]);
  await expect(store.rewrite("room:gweekly", "1")).rejects.toThrow("群聊还不能改写");
  await world.request("chat.send", { sessionKey: main, message: "长任务", idempotencyKey: "1" });
  await pass(3000);
  await expect(store.regenerate("main", "1")).rejects.toThrow("它还在回，先停下来再改");
  await expect(store.switchBranch("main", "1")).rejects.toThrow("它还在回，先停下来再切");
  await store.stop("main");
  await pass(3000);
  expect(store.busy("main")).toBe(false);
});
