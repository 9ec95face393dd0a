import { expect, test } from "vitest";
import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { type BotLine, speakerOf } from "../../src/renderer/app/model/lines.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { unread } from "../../src/renderer/app/model/status.ts";
import { simulate } from "../../src/renderer/app/store/testing.ts";
import { mineOf, reactionKey } from "../../src/renderer/app/surroundings/reactions.ts";
import { forgetSent, sentFor } from "../../src/renderer/app/surroundings/sent.ts";
import { memoryStorage } from "../../src/renderer/app/surroundings/surroundings.ts";
import { list, record } from "../../src/shared/read.ts";
import { tellingIn } from "../ui/sidebar/telling.ts";
import { loadSeen } from "./marks.ts";
import { createStore } from "./store.ts";
import { noFiles } from "./waiting-files.ts";

/** The pages of a phone, which find the files that the one before has kept. */
const phones = () => {
  const files = noFiles();
  return simulate({ make: (options) => createStore({ ...options, files }) });
};

const photo: Attachment = {
  id: "photo",
  name: "发票.png",
  type: "image",
  mimeType: "image/png",
  content: "aGFsdmV4",
  size: 6,
  origin: "file",
};
const room = "room:gweekly";

const faultIn = ({ snapshot }: ReturnType<typeof createStore>, chat: string): string =>
  snapshot().faults[chat] ?? "";

const texts = ({ snapshot }: ReturnType<typeof createStore>, chat: string): string[] =>
  (snapshot().lines[chat] ?? []).map((line) => ("text" in line ? line.text : line.role));

test("a gateway that fails every second call still shows all chats", async () => {
  const { open, pass } = phones();
  let calls = 0;
  const answer = async (_: unknown, real: () => Promise<unknown>) => {
    calls += 1;
    if (calls % 2 === 1) throw new Error("今天不行");
    return real();
  };
  const { store } = await open({ answers: new Proxy({}, { get: () => answer }) });
  await pass(60_000);
  const { bots, loaded } = store.snapshot();
  expect(bots.length).toBeGreaterThan(3);
  expect(bots.filter(({ id }) => !loaded[id])).toEqual([]);
});

test("what was said before a long task is there, and nobody counts as new", async () => {
  const { open, pass } = phones();
  const said = (role: string, content: string) => ({ role, content });
  const steps = Array.from({ length: 900 }, () => said("toolResult", "ok"));
  const old = Array.from({ length: 300 }, (_, count) => said("user", `第 ${count} 次`));
  const all = [...old, said("user", "都查一遍"), ...steps, said("assistant", "查完了")].map(
    (message, place) => ({ ...message, timestamp: place + 1, __vezuzido: { id: `m${place}` } }),
  );
  const { store } = await open({
    answers: {
      "chat.history"({ sessionKey, limit, cursor }, real) {
        if (sessionKey !== "agent:main:main") return real();
        const end = cursor === undefined ? all.length : Number(cursor);
        const start = Math.max(0, end - Number(limit));
        return { messages: all.slice(start, end), hasMore: start > 0, olderCursor: `${start}` };
      },
    },
  });
  await pass(3000);
  expect(texts(store, "main").slice(-2)).toEqual(["都查一遍", "查完了"]);
  expect(store.hasBegun("main")).toBe(true);
  while (store.hasEarlier("main")) await store.loadEarlier("main");
  expect(texts(store, "main")).toHaveLength(302);
});

test("a chat at work comes to rest, although nothing tells of the end", async () => {
  const { open, pass } = phones();
  const { store, answers } = await open({
    answers: {
      async "chat.send"(_, real) {
        await real();
        return "好";
      },
    },
  });
  await pass(3000);
  store.handle = () => {};
  await store.send("main", "你好");
  await pass(2000);
  expect(store.busy("main")).toBe(true);
  await pass(240_000);
  expect(store.busy("main")).toBe(false);
  expect(texts(store, "main").at(-1)).toContain("收到");

  // Nor does the gateway know better.
  answers["chat.history"] = async (_, real) => ({ ...record(await real()), sessionInfo: "?" });
  await store.send("main", "你好");
  await pass(240_000);
  expect(store.busy("main")).toBe(true);
  await store.stop("main");
  await pass(5000);
  expect(store.busy("main")).toBe(false);
});

test("what a Bot said stays in sight while the transcript can't be read", async () => {
  const { open, pass } = phones();
  const { store, answers } = await open();
  await pass(3000);
  await store.send("main", "你好");
  answers["chat.history"] = () => Promise.reject(new Error("今天不行"));
  await pass(40_000);
  expect(store.snapshot().live["agent:main:main"]?.text).toContain("收到");
  delete answers["chat.history"];
  await pass(60_000);
  expect(store.busy("main")).toBe(false);
  expect(texts(store, "main").at(-1)).toContain("收到");
});

test("a message arrives once when the link breaks before the answer", async () => {
  const { open, pass } = phones();
  const phone = await open({
    answers: {
      async "chat.send"(_, real) {
        await real();
        if (phone.asked("chat.send").length > 1) return real();
        await phone.setLink({ phase: "connecting" });
        throw new Error("连接断了，没有等到回答");
      },
      reconnect: () => phone.setLink({ phase: "ready" }),
    },
  });
  await pass(3000);
  await phone.store.send("main", "只说一次");
  await pass(60_000);
  expect(phone.asked("chat.send")).toHaveLength(2);
  expect(texts(phone.store, "main").filter((text) => text === "只说一次")).toHaveLength(1);
  expect(phone.store.snapshot().drafts.main).toBeFalsy();
  expect(phone.store.busy("main")).toBe(false);
});

test.each([
  ["waits", false],
  ["sends it again", true],
])(
  "a message that arrived before the link broke for long is said once when the person %s",
  async (_, again) => {
    const { open, pass } = phones();
    const phone = await open();
    const { store, answers, setLink } = phone;
    await pass(3000);
    answers["chat.send"] = async (_, real) => {
      await real();
      await setLink({ phase: "offline" });
      throw new Error("连接断了，没有等到回答");
    };
    answers.reconnect = () => Promise.reject(new Error("连不上"));
    expect(await store.send("main", "只说一次")).toBe(false);
    expect(store.snapshot().drafts.main).toBe("只说一次");
    expect(store.snapshot().faults.main).toBe("连不上");
    store.draft("main", "只说一次\n\n还有一句");
    await pass(30_000);

    delete answers["chat.send"];
    answers.reconnect = () => setLink({ phase: "ready" });
    if (again) void store.send("main", "只说一次");
    else await setLink({ phase: "ready" });
    await pass(10_000);
    expect(texts(store, "main").filter((text) => text === "只说一次")).toHaveLength(1);
    expect(store.snapshot().drafts.main).toBe("还有一句");
    expect(store.snapshot().faults.main).toBe("");
    expect(store.busy("main")).toBe(false);
  },
);

test.each([false, true])(
  "nothing written is lost with the page, nor said twice (arrived: %s)",
  async (arrived) => {
    const { open, pass } = phones();
    const first = await open();
    const { store, answers, storage } = first;
    await pass(3000);
    store.draft("digest", "明天再说");
    store.reply("digest", { id: "1", text: "摘要" });
    answers["chat.send"] = async (_, real) => {
      if (arrived) await real();
      return new Promise(() => {});
    };
    store.attach("digest", () => [{ ...photo, id: "later" }]);
    void store.send("main", "在隧道里写的", { attachments: [photo] });
    void store.send("gallery", "", { attachments: [{ ...photo, id: "alone" }] });
    await pass(2000);
    first.close();
    // It had noted nothing of what they carried.
    await forgetSent();

    const { store: next } = await open({ storage });
    const { drafts, replying } = next.snapshot();
    expect([drafts.digest, replying.digest?.text]).toEqual(["明天再说", "摘要"]);
    await pass(10_000);
    expect(next.snapshot().drafts.main).toBe(arrived ? "" : "在隧道里写的");
    const waiting = (chat: string) => next.snapshot().files[chat]?.map(({ id }) => id) ?? [];
    expect(["digest", "main", "gallery"].map(waiting)).toEqual([
      ["later"],
      arrived ? [] : ["photo"],
      arrived ? [] : ["alone"],
    ]);
    const last = next.snapshot().lines.main?.findLast((line) => line.role === "user");
    expect(last && sentFor("main", last)?.map(({ name }) => name)).toEqual(
      arrived ? [photo.name] : undefined,
    );
    next.draft("main", "");
    await pass(1000);
    expect((await open({ storage })).store.snapshot().drafts.main ?? "").toBe("");
  },
);

test("what is written on a phone stays there, whatever a Mac writes", async () => {
  const { open, pass, world, clock } = phones();
  const { store, asked } = await open();
  await pass(3000);
  store.draft("digest", "写了一半");
  const draft = { text: "早", t: clock.now() };
  await world.request("halvex.chat.patch", { chat: "digest", device: "mac", draft });
  await pass(30_000);
  expect(store.snapshot().drafts.digest).toBe("写了一半");
  expect(asked("halvex.chat.patch").filter((told) => "draft" in told)).toEqual([]);
});

test("a page that opens without a link shows the chat as it stood, and as unsent what did not go out", async () => {
  const { open, pass } = phones();
  const { store, answers, storage, setLink, close } = await open();
  await pass(3000);
  const before = texts(store, "digest");
  await setLink({ phase: "offline" });
  answers.reconnect = () => new Promise(() => {});
  void store.send("digest", "在隧道里写的");
  await pass(3000);
  close();

  const away = { reconnect: () => Promise.reject(new Error("连不上")) };
  const { store: next } = await open({ storage, link: { phase: "offline" }, answers: away });
  const shown = () => [texts(next, "digest"), next.snapshot().drafts.digest, next.snapshot().faults.digest];
  expect(shown()).toEqual([before, "在隧道里写的", "上次离开时它还在路上"]);
  next.draft("digest", "");
  await next.loadEarlier("digest");
  await next.send("digest", "再写一句");
  expect(shown()).toEqual([before, "再写一句", "连不上"]);
});

test("what came back unsent is told until the person deletes it, a photo alone by its name", async () => {
  const { open, pass } = phones();
  const { store, answers, storage, setLink, close } = await open();
  await pass(3000);
  answers["chat.send"] = async () => {
    await setLink({ phase: "offline" });
    throw new Error("连接断了，没有等到回答");
  };
  answers.reconnect = () => Promise.reject(new Error("连不上"));
  await store.send("main", "不要了");
  await store.send("digest", "", { attachments: [photo] });
  store.draft("main", "");
  await pass(1000);
  close();
  const { store: next } = await open({ storage, link: { phase: "offline" } });
  const told = (chat: string) => tellingIn(next.snapshot(), next, chat).stuck?.text;
  expect([told("main"), faultIn(next, "main"), told("digest")]).toEqual([undefined, "", photo.name]);
});

test("a photo that went with the page is missed aloud", async () => {
  const { open, pass } = simulate({ make: (options) => createStore({ ...options, files: noFiles() }) });
  const { store, answers, storage, close } = await open();
  await pass(3000);
  answers["chat.send"] = () => new Promise(() => {});
  void store.send("main", "看看这张", { attachments: [photo] });
  await pass(1000);
  close();
  expect(faultIn((await open({ storage })).store, "main")).toContain("附件没有留住");
});

test("a page that ends as it gets out of sight leaves no picture of a message that came back", async () => {
  const hidden: (() => void)[] = [];
  const { open, pass } = simulate({
    make: ({ files: _, view, ...options }) =>
      createStore({ ...options, view: { ...view!, onVisibility: (hear) => hidden.push(hear) } }),
  });
  const { store, answers, storage, setLink, close } = await open();
  await pass(3000);
  await setLink({ phase: "offline" });
  answers.reconnect = () => pass(3000).then(() => Promise.reject(new Error("连不上")));
  await store.send("main", "在隧道里写的");
  for (const hear of hidden) hear();
  close();
  const { store: next } = await open({ storage, link: { phase: "offline" } });
  expect(texts(next, "main")).not.toContain("在隧道里写的");
  expect(next.snapshot().drafts.main).toBe("在隧道里写的");
});

test("a message that the gateway refuses comes back with a reason in Chinese", async () => {
  const { open, pass } = phones();
  const { store, answers } = await open();
  await pass(3000);
  answers["chat.send"] = () => Promise.reject(new Error("rate limit exceeded"));
  expect(await store.send("main", "在吗")).toBe(false);
  const { drafts, faults } = store.snapshot();
  expect([drafts.main, faults.main]).toEqual(["在吗", "模型那边现在太忙了，等一会儿再试。"]);
});

const sessionKey = "agent:main:main";

test("what is written behind words that had arrived unnoticed goes alone", async () => {
  const { open, pass } = phones();
  const { store, answers, asked, setLink } = await open();
  await pass(3000);
  answers["chat.send"] = async (_, real) => {
    await real();
    await setLink({ phase: "offline" });
    throw new Error("连接断了，没有等到回答");
  };
  answers.reconnect = () => Promise.reject(new Error("连不上"));
  await store.send("main", "买牛奶", { attachments: [photo] });
  delete answers["chat.send"];
  answers.reconnect = () => setLink({ phase: "ready" });
  // As the composer does.
  store.draft("main", "");
  store.attach("main", () => []);
  void store.send("main", "买牛奶\n还有面包", { attachments: [photo, { ...photo, id: "bread" }] });
  await pass(10_000);
  const last = record(asked("chat.send").at(-1));
  expect([last.message, list(last.attachments).length]).toEqual(["还有面包", 1]);
  const said = store
    .snapshot()
    .lines.main?.filter((line) => line.role === "user")
    .slice(-2);
  expect(said?.map(({ text }) => text)).toEqual(["买牛奶", "还有面包"]);
  expect(store.snapshot().drafts.main).toBe("");
});

test("words that had arrived unnoticed leave the composer also when a card is answered first", async () => {
  const { open, pass } = phones();
  const { store, answers, setLink } = await open();
  await pass(3000);
  answers["chat.send"] = async (_, real) => {
    await real();
    await setLink({ phase: "offline" });
    throw new Error("连接断了，没有等到回答");
  };
  answers.reconnect = () => Promise.reject(new Error("连不上"));
  await store.send("main", "买牛奶");
  delete answers["chat.send"];
  answers.reconnect = () => setLink({ phase: "ready" });
  await store.send("main", "周二", { answers: "q" });
  expect(store.snapshot().drafts.main).toBe("");
  await pass(10_000);
  expect(texts(store, "main")).toEqual(expect.arrayContaining(["买牛奶", "周二"]));
});

test("an answer that did not get through gives way to another one to the same question alone", async () => {
  const { open, pass } = phones();
  const { store, answers } = await open();
  await pass(3000);
  answers["chat.send"] = () => Promise.reject(new Error("没有等到回答"));
  for (const [text, asked] of [
    ["周二", "when"],
    ["周三", "when"],
    ["两个人", "how many"],
  ] as const)
    await store.send("main", text, { answers: asked });
  expect(store.snapshot().drafts.main).toBe("两个人\n\n周三");
});

test.each([
  ["周三", ""],
  ["周三\n\n带上伞", "带上伞"],
  ["周三下午", "周三下午"],
])(
  "a card answered in a tunnel, and again after it, leaves of 「%s」 in the composer 「%s」",
  async (stands, left) => {
    const { open, pass } = phones();
    const away = { reconnect: () => Promise.reject(new Error("连不上")) };
    const { store, storage, close } = await open({ link: { phase: "offline" }, answers: away });
    for (const text of ["周二", "周三"]) await store.send("main", text, { answers: "when" });
    expect(store.snapshot().drafts.main).toBe("周三");
    store.draft("main", stands);
    await pass(1000);
    close();
    const { store: next, asked } = await open({ storage });
    expect(faultIn(next, "main")).toBe("");
    await pass(3000);
    expect(await next.send("main", "周四", { answers: "when" })).toBe(true);
    expect([next.snapshot().drafts.main, asked("chat.send").map(({ message }) => message)]).toEqual([
      left,
      ["周四"],
    ]);
  },
);

test("what was begun with one gateway does not go on with the next", async () => {
  const { open, pass } = phones();
  const phone = await open();
  await pass(3000);
  const said = phone.store.send(room, "大家好");
  await pass(200);
  expect(phone.asked("chat.send")).toHaveLength(1);
  await phone.setLink({ phase: "connecting", pairing: true });
  phone.answers["chat.history"] = () => ({ messages: [] });
  phone.answers["sessions.list"] = () => ({ sessions: [] });
  await phone.setLink({ phase: "ready", pairing: false });
  await pass(400_000);
  await said;
  expect(phone.asked("chat.send")).toHaveLength(1);
  expect(texts(phone.store, "main")).toEqual([]);
});

test("what was written for a gateway waits until that one is there again", async () => {
  const { open, pass } = phones();
  const { store, answers, setLink } = await open();
  await pass(3000);
  store.draft("main", "只给它看");
  store.attach("main", () => [photo]);
  answers["chat.send"] = () => new Promise(() => {});
  void store.send("digest", "还在路上");
  await pass(1000);
  const other = { messages: [{ role: "user", content: "别人的", timestamp: 1, id: "1" }] };
  answers["chat.history"] = () => other;
  const join = async () => {
    await setLink({ phase: "unpaired" });
    await setLink({ phase: "ready" });
    await pass(5000);
    const { drafts, files } = store.snapshot();
    return [drafts.main || drafts.digest, files.main?.length ?? 0];
  };
  expect(await join()).toEqual([undefined, 0]);
  delete answers["chat.history"];
  expect(await join()).toEqual(["只给它看", 1]);
  expect(store.snapshot().drafts.digest).toBe("还在路上");
});

test.each([
  ["goes on", 60_000],
  ["tells who was not asked", 600_000],
])("a room %s when the page was away for %d ms", async (_, away) => {
  const { open, pass } = phones();
  const first = await open();
  await pass(3000);
  const members = first.store.room(room)!.members;
  void first.store.send(room, "周报怎么写");
  await pass(200);
  first.close();
  await pass(away);
  const { store, asked } = await open({ storage: first.storage });
  await pass(60_000);
  const told = new Set(asked("chat.send").map(({ agentId }) => agentId));
  expect(members.slice(1).filter((member) => told.has(member))).toEqual(
    away > 300_000 ? [] : members.slice(1),
  );
  expect(store.snapshot().faults[room] ?? "").toContain(away > 300_000 ? "还没收到这条消息" : "");
  expect(texts(store, room).filter((text) => text === "周报怎么写")).toHaveLength(1);
});

test("a room goes on to its next member when an answer ended while the link was away", async () => {
  const { open, pass } = phones();
  const { store, asked, setLink } = await open();
  await pass(3000);
  void store.send(room, "大家好");
  await pass(200);
  await setLink({ phase: "connecting" });
  await pass(20_000);
  await setLink({ phase: "ready" });
  await pass(60_000);
  expect(asked("chat.send").map(({ agentId }) => agentId)).toEqual(store.room(room)!.members);
  expect(store.busy(room)).toBe(false);
});

test("a room hears members whom somebody else asks after a failure", async () => {
  const { open, pass, world } = phones();
  const phone = await open();
  await pass(3000);
  phone.answers["chat.send"] = () => Promise.reject(new Error("今天不行"));
  await phone.store.send(room, "大家好");
  expect(phone.store.snapshot().drafts[room]).toBe("大家好");
  const [member = ""] = phone.store.room(room)!.members;
  await world.request("chat.send", {
    sessionKey: `agent:${member}:group-gweekly`,
    agentId: member,
    message: "在吗",
    idempotencyKey: "k",
  });
  await pass(30_000);
  expect(texts(phone.store, room).at(-1)).toContain("在吗");
  expect(phone.store.busy(room)).toBe(false);
});

test.each(["digest", room])(
  "%s shows while it is open what another device asks there, before anybody answers, and is emptied with it",
  async (chat) => {
    const { open, pass, world } = phones();
    const { store } = await open();
    await pass(3000);
    store.select(chat);
    await pass(3000);
    const { handle } = store;
    store.handle = (event, payload) => void (event === "sessions.changed" && handle(event, payload));
    const keys = store.room(chat)?.members.map((member) => `agent:${member}:group-gweekly`) ?? [keyOf(chat)];
    await world.request("chat.send", { sessionKey: keys[0], message: "在吗", idempotencyKey: "k" });
    await pass(100);
    expect(texts(store, chat)).toContain("在吗");
    await pass(30_000);
    for (const key of keys) await world.request("sessions.reset", { key });
    await pass(1000);
    expect(texts(store, chat)).toEqual([]);
  },
);

test("what the person does on their Mac shows on the phone within seconds", async () => {
  const { open, pass, world } = phones();
  const { store } = await open();
  await pass(3000);
  const [first, ...others] = store.snapshot().lines.main ?? [];
  const hide = (on: boolean) => world.request("halvex.chat.patch", { chat: "main", hide: first?.id, on });
  const ids = () => store.snapshot().lines.main?.map(({ id }) => id);
  await hide(true);
  await pass(6000);
  expect(ids()).toEqual(others.map(({ id }) => id));
  await hide(false);
  await world.request("agents.create", { name: "小秋", avatar: "", agentId: "autumn" });
  await world.request("chat.inject", { sessionKey: "agent:autumn:main", message: "我来了" });
  await world.request("agents.update", { agentId: "digest", name: "早报" });
  await pass(6000);
  expect(ids()).toEqual([first, ...others].map((line) => line?.id));
  expect(store.names()).toMatchObject({ autumn: "小秋", digest: "早报" });
  expect(texts(store, "autumn")).toEqual(["我来了"]);
});

test.each([
  ["draft", "digest", false],
  ["draft", "digest", true],
  ["message", "digest", true],
  ["draft", room, false],
  ["draft", room, true],
])(
  "a %s to %s, which is deleted elsewhere, waits for no other of its name (offline: %s)",
  async (kind, chat, offline) => {
    const { open, pass, world } = phones();
    const { store, storage, answers, setLink } = await open();
    const other = await open();
    await pass(3000);
    const [{ name } = { name: "" }] = store.snapshot().bots.filter(({ id }) => id === chat);
    if (offline) await setLink({ phase: "offline" });
    answers.reconnect = () => new Promise(() => {});
    if (kind === "message") {
      answers.reconnect = () => Promise.reject(new Error("连不上"));
      void store.send(chat, "只给你的话");
    } else {
      store.draft(chat, "只给你的话");
      store.attach(chat, () => [photo]);
    }
    if (chat === room) void other.store.removeRoom(room);
    else await world.request("agents.delete", { agentId: chat, deleteFiles: true });
    await pass(3000);
    if (offline) await setLink({ phase: "ready" });
    await pass(3000);
    const { drafts, files } = store.snapshot();
    expect([drafts[chat], files[chat] ?? []]).toEqual(["", []]);
    const next = (await open({ storage })).store;
    expect(next.snapshot().drafts[chat] ?? "").toBe("");
    const file = kind === "message" ? "" : `\n附件：「${photo.name}」`;
    expect(next.snapshot().farewell).toBe(`「${name}」在别处删掉了。刚才写的：只给你的话${file}`);
    expect(other.store.snapshot().farewell).toBe("");
  },
);

test("of a Bot that the person deletes here nothing is told, though the answer gets lost", async () => {
  const { open, pass } = phones();
  const { store } = await open({
    answers: {
      async "agents.delete"(_, real) {
        await real();
        throw new Error("没有等到回答");
      },
    },
  });
  await pass(3000);
  store.draft("digest", "不要了");
  await Promise.all([store.remove("digest"), pass(5000)]);
  expect([store.snapshot().drafts.digest, store.snapshot().farewell]).toEqual(["", ""]);
});

test("what was read on one device is read on the others", async () => {
  const { open, pass, world } = phones();
  const both = [await open(), await open()];
  await pass(3000);
  const news = () =>
    both.map(({ store }) => unread(store.snapshot().lines.digest, store.snapshot().seen.digest));
  const ask = (message: string) =>
    world.request("chat.send", {
      sessionKey: "agent:digest:main",
      agentId: "digest",
      message,
      idempotencyKey: message,
    });
  await ask("电脑上问的");
  await pass(30_000);
  expect(news()).toEqual([1, 1]);
  // Whoever looks at its details, or hides another chat, has read nothing.
  both[0]!.store.select("digest");
  await pass(6000);
  expect(news()).toEqual([1, 1]);
  both[0]!.store.cover(false);
  await pass(6000);
  expect(news()).toEqual([0, 0]);
  // A phone that joins later shows what is still unread.
  both[0]!.store.cover(true);
  await ask("还有呢");
  await pass(30_000);
  both.push(await open());
  await pass(9000);
  expect(news()).toEqual([1, 1, 1]);
  both[0]!.store.cover(false);
  // The greeting of a new Bot, too.
  const told = () => both[0]!.asked("halvex.chat.patch").filter(({ chat }) => chat === "autumn");
  await world.request("agents.create", { name: "小秋", avatar: "", agentId: "autumn" });
  await world.request("chat.inject", { sessionKey: "agent:autumn:main", message: "我来了" });
  await pass(6000);
  expect(told()).toEqual([]);
  both[0]!.store.select("autumn");
  await pass(1000);
  expect(told()).toMatchObject([{ seen: { at: expect.any(Number) } }]);
});

test.each(["digest", room])(
  "what is marked as unread in %s is so on all devices until it is opened",
  async (chat) => {
    const { open, pass, world } = phones();
    const both = [await open(), await open()];
    await pass(3000);
    const [one, other] = both.map(({ store }) => store);
    const news = () =>
      both.map(({ store }) => unread(store.snapshot().lines[chat], store.snapshot().seen[chat]));
    one!.select(chat);
    one!.cover(false);
    one!.markUnread(chat);
    // The chat in view is read again now and then.
    await pass(50_000);
    expect(news()).toEqual([1, 1]);
    other!.select(chat);
    other!.cover(false);
    await pass(6000);
    expect(news()).toEqual([0, 0]);
    const at = 1;
    await world.request("halvex.chat.patch", { chat, device: "mac", seen: { at, unread: true } });
    await pass(50_000);
    expect(Math.min(...news())).toBeGreaterThan(0);
  },
);

test("an emoji that is put on or taken off elsewhere goes so here, in a room too", async () => {
  const { open, pass, world } = phones();
  const phone = await open();
  await pass(3000);
  for (const chat of ["digest", room]) {
    phone.store.select(chat);
    await pass(3000);
    const line = phone.store.snapshot().lines[chat]!.findLast((one) => one.role === "bot")!;
    const member = line.speaker ?? chat;
    const about = {
      sessionKey: chat === room ? `agent:${member}:group-gweekly` : `agent:${chat}:main`,
      agentId: member,
      messageId: chat === room ? line.id.slice(member.length + 1) : line.id,
      emoji: "🎉",
    };
    const mine = () => mineOf(reactionKey(chat, line.id), "🎉");
    await world.request("session.reactions.set", about);
    await pass(100);
    expect(mine()).toBe("🎉");
    await phone.setLink({ phase: "offline" });
    await world.request("session.reactions.set", { ...about, remove: true });
    await phone.setLink({ phase: "ready" });
    await pass(5000);
    expect(mine()).toBeUndefined();
  }
});

test("an emoji that is put on without a link is there for good once it is back, and the Bot knows", async () => {
  const { open, pass } = phones();
  const { store, asked, answers, setLink } = await open();
  await pass(3000);
  store.select("digest");
  await pass(3000);
  await setLink({ phase: "connecting" });
  answers.reconnect = () => pass(2000).then(() => setLink({ phase: "ready" }));
  const line = store.snapshot().lines.digest!.findLast((one) => one.role === "bot")!;
  void store.react("digest", line, "🎉");
  await pass(30_000);
  expect(mineOf(reactionKey("digest", line.id))).toBe("🎉");
  expect(asked("chat.send")).toHaveLength(1);
  // What nobody hears of shows as it was.
  answers.reconnect = () => Promise.reject(new Error("连不上"));
  for (const emoji of ["👍", undefined]) {
    await setLink({ phase: "offline" });
    await store.react("digest", line, emoji);
    await pass(100);
    expect(mineOf(reactionKey("digest", line.id))).toBe("🎉");
  }
});

test("what comes while the list covers the open chat is new", async () => {
  const { open, pass, world } = phones();
  const { store } = await open();
  await pass(3000);
  const news = () => unread(store.snapshot().lines.main, store.snapshot().seen.main);
  store.select("main");
  store.cover(true);
  await world.request("chat.send", {
    sessionKey: "agent:main:main",
    agentId: "main",
    message: "电脑上问的",
    idempotencyKey: "k",
  });
  await pass(1500);
  // What another device asked stands there as soon as the Bot is at work.
  expect(store.busy("main")).toBe(true);
  expect(texts(store, "main").at(-1)).toBe("电脑上问的");
  await pass(20_000);
  expect(news()).toBe(1);
  store.cover(false);
  expect(news()).toBe(0);
});

test("those who are named in a room answer one after the other, knowing what was said", async () => {
  const { open, pass } = phones();
  const phone = await open();
  await pass(3000);
  const { store } = phone;
  const [first = "", second = ""] = store.room(room)!.members;
  const names = store.names();
  const said = store.send(room, `@${names[second]} @${names[first]} 周会改到周四`);
  await pass(60_000);
  await said;
  const letters = phone.asked("chat.send");
  expect(letters.map(({ agentId }) => agentId)).toEqual([first, second]);
  expect(letters[1]!.message).toContain(`[group-context: ${names[first]}：我先接一下`);
  expect(store.snapshot().lines[room]?.slice(-2)).toMatchObject([{ speaker: first }, { speaker: second }]);

  const again = store.send(room, "大家怎么看");
  await pass(500);
  await store.stop(room);
  await pass(60_000);
  await again;

  // A name that two of them bear calls both, and so does the one that a Bot had before.
  void store.update(second, { name: names[first] });
  await pass(3000);
  void store.send(room, `@${names[first]} 在吗`);
  await pass(60_000);
  void store.send(room, `@${names[second]} 在吗`);
  await pass(60_000);
  // The answer to a question is for who asked it.
  void store.send(room, "周二", { answers: "q", to: second });
  await pass(60_000);
  // So is what quotes a member's words.
  const quote = store.snapshot().lines[room]!.findLast((line) => speakerOf(line) === second) as BotLine;
  void store.send(room, "具体几点", { quote });
  await pass(60_000);
  const asked = phone.asked("chat.send").map(({ agentId }) => agentId);
  expect(asked.slice(2)).toEqual([first, first, second, first, second, second, second]);
});

test("without a link a room's members stay, and none are changed later", async () => {
  const { open, pass } = phones();
  const { store, setLink, asked } = await open();
  await pass(3000);
  await setLink({ phase: "offline" });
  await expect(store.setRoomMembers(room, ([...now]) => now.slice(1))).rejects.toThrow("没有改动");
  await setLink({ phase: "ready" });
  await pass(3000);
  expect(asked("sessions.delete")).toEqual([]);
});

test("a room goes on without the member who was deleted on another device", async () => {
  const { open, pass, world } = phones();
  const { store, asked } = await open();
  await pass(3000);
  const [first, gone = "", last] = store.room(room)!.members;
  await world.request("agents.delete", { agentId: gone });
  await pass(3000);
  void store.send(room, "大家好");
  await pass(60_000);
  expect(asked("chat.send").map(({ agentId }) => agentId)).toEqual([first, last]);
  expect(store.snapshot().lines[room]!.some((line) => speakerOf(line) === gone)).toBe(false);
});

test("all whom another device has asked in a room are stopped", async () => {
  const { open, pass, push } = phones();
  const { store, asked } = await open();
  await pass(3000);
  const { members } = store.room(room)!;
  for (const member of members) {
    const payload = { runId: member, sessionKey: `agent:${member}:group-gweekly`, state: "delta" };
    push("event", { event: "chat", payload: { ...payload, message: { role: "assistant", content: "我" } } });
  }
  expect(store.busy(room)).toBe(true);
  void store.stop(room);
  await pass(100);
  expect(asked("chat.abort").map(({ agentId }) => agentId)).toEqual(members);
});

test("a room that can't be stopped says so until it is", async () => {
  const { open, pass } = phones();
  const { store, setLink } = await open();
  await pass(3000);
  void store.send(room, "大家好");
  await pass(500);
  await setLink({ phase: "connecting" });
  await store.stop(room);
  expect([store.busy(room), faultIn(store, room)]).toEqual([true, "没能停下来：还没连上云电脑"]);
  await setLink({ phase: "ready" });
  void store.stop(room);
  await pass(3000);
  expect([store.busy(room), faultIn(store, room)]).toEqual([false, ""]);
});

test("a room's message that is stopped before it has left comes back", async () => {
  const { open, pass } = phones();
  const { store, answers, asked, setLink } = await open();
  await pass(3000);
  await setLink({ phase: "connecting" });
  answers.reconnect = () => pass(20_000).then(() => setLink({ phase: "ready" }));
  const sent = store.send(room, "先别发");
  await store.stop(room);
  expect(store.busy(room)).toBe(false);
  expect(await sent).toBe(false);
  expect([store.snapshot().drafts[room], faultIn(store, room)]).toEqual(["先别发", "已经停下了"]);
  expect(asked("chat.send")).toEqual([]);
});

test("a room that is stopped on another device asks nobody else", async () => {
  const { open, pass, world } = phones();
  const { store, asked } = await open();
  await pass(3000);
  const [first = ""] = store.room(room)!.members;
  void store.send(room, "大家好");
  await pass(500);
  await world.request("chat.abort", { sessionKey: `agent:${first}:group-gweekly`, agentId: first });
  await pass(60_000);
  expect(asked("chat.send")).toHaveLength(1);
  expect(store.busy(room)).toBe(false);
});

test("all members of a room who did not answer are named, in the list until the person has looked", async () => {
  const { open, pass, push } = phones();
  const { store, answers } = await open();
  await pass(3000);
  const { members } = store.room(room)!;
  answers["chat.send"] = ({ sessionKey }) => {
    const payload = { sessionKey, state: "error", errorMessage: "429 rate limit" };
    void pass(100).then(() => push("event", { event: "chat", payload }));
    return {};
  };
  store.select(room);
  void store.send(room, "大家好");
  store.cover(true);
  await pass(5000);
  const names = members.map((id) => store.names()[id]).join("、");
  expect(store.snapshot().faults[room]).toContain(`${names}没有回答。`);
  const told = () => tellingIn(store.snapshot(), store, room);
  expect(told()).toMatchObject({ stuck: { why: "failed" }, alarming: true });
  expect(told().stuck?.text).toContain(names);
  store.cover(false);
  store.cover(true);
  expect(told()).toEqual({ unread: 0, alarming: false });
});

test("a Bot may have any name, such as one that every record knows", async () => {
  const { open, pass, world } = phones();
  for (const agentId of ["constructor", "valueOf"])
    await world.request("agents.create", { name: agentId, avatar: "", agentId });
  const { store } = await open();
  await pass(3000);
  const { bots } = store.snapshot();
  expect(bots.map(({ id }) => id)).toEqual(expect.arrayContaining(["constructor", "valueOf"]));
  for (const { id } of bots) expect(tellingIn(store.snapshot(), store, id).stuck).toBeUndefined();
});

test("a chat tells of what a Mac asks for it, until that is answered or has run out", async () => {
  const { open, pass, push, clock } = phones();
  const question = (id: string, pluginId: string, sessionKey: string) => ({
    id,
    expiresAtMs: clock.now() + 60_000,
    request: { pluginId, title: "在 Mac 上运行命令", sessionKey },
  });
  const { store, setLink } = await open({
    answers: { "plugin.approval.list": () => [question("1", "halvex-mac", sessionKey)] },
  });
  const asked = () => store.snapshot().asked.map(({ id, chat }) => `${id} ${chat}`);
  await pass(100);
  const raise = (payload: unknown) => push("event", { event: "plugin.approval.requested", payload });
  raise(question("2", "halvex-mac", "agent:main:group-gweekly"));
  raise(question("3", "halvex-tools", sessionKey));
  expect(asked()).toEqual(["1 main", `2 ${room}`]);
  expect(tellingIn(store.snapshot(), store, room).waits).toBe("在 Mac 上运行命令");
  push("event", { event: "plugin.approval.resolved", payload: { id: "1", decision: "deny" } });
  expect(asked()).toEqual([`2 ${room}`]);
  // It was answered while the phone was away.
  await setLink({ phase: "offline" });
  await setLink({ phase: "ready" });
  await pass(100);
  expect(asked()).toEqual(["1 main"]);
  await pass(60_000);
  expect(asked()).toEqual([]);
});

test("what an earlier version had seen stays seen, and no more", () => {
  const storage = memoryStorage();
  const stored = { "halvex.seen": { main: "new" }, "halvex.seen.main": "old", "halvex.seen.digest": "5" };
  for (const [key, value] of Object.entries(stored)) storage.setItem(key, JSON.stringify(value));
  expect(loadSeen(storage)).toEqual({ main: "new", digest: "5" });
});
