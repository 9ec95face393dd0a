import { expect, test } from "vitest";
import { wait } from "../../../shared/clock.ts";
import type { ChatLine } from "../model/lines.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import type { Store } from "./ops.ts";
import { type Answer, simulate } from "./testing.ts";

const chat = "digest";

const lastOf = (store: Store, id = chat): ChatLine => store.snapshot().lines[id]!.at(-1)!;

/** Two Macs of one person, both with the main chat open. */
async function begin(latency = 0) {
  const world = simulate({ latency });
  const [one, other] = [await world.open(), await world.open()];
  await world.pass(2000 + 10 * latency);
  const say = (message: string, sessionKey = `agent:${chat}:main`) =>
    world.world.request("chat.inject", { sessionKey, message });
  return { ...world, one, other, say };
}

test("of many lines that are deleted at once the other Mac hears each, and of none that came back", async () => {
  const { one, other, pass } = await begin(100);
  const lines = one.store.snapshot().lines[chat]!.map(({ id }) => id);
  const many = [...lines, ...Array.from({ length: 20 }, (_, at) => `former${at}`)];
  one.store.hideLines(chat, many);
  one.store.hideLines(chat, lines, false);
  await pass(9000);
  expect(other.store.snapshot().hiddenLines[chat]?.toSorted()).toEqual(many.slice(lines.length).toSorted());
  expect(one.store.snapshot().hiddenLines[chat]).toHaveLength(20);
});

test("draft, pin, hidden line and seen mark made on one Mac appear on the other", async () => {
  const { one, other, pass, say } = await begin();
  const [first, second] = one.store.snapshot().lines[chat]!;
  one.store.draft(chat, "明天几点");
  one.store.reply(chat, { id: first!.id, text: "早报" });
  one.store.pinLine(chat, lastOf(one.store), "后一条");
  one.store.pinLine(chat, first!, "前一条");
  one.store.hideLine(chat, second!.id);
  await pass(7000);
  expect(other.store.snapshot()).toMatchObject({
    drafts: { [chat]: "明天几点" },
    replying: { [chat]: { id: first!.id, text: "早报" } },
    hiddenLines: { [chat]: [second!.id] },
    pinned: { [chat]: [{ id: first!.id, text: "前一条" }, { text: "后一条" }] },
  });

  await say("新的一期");
  await pass(1000);
  const news = lastOf(other.store).id;
  expect(other.store.snapshot().seen[chat]).not.toBe(news);
  one.store.markSeen(chat);
  other.store.pinLine(chat, first!, "", false);
  other.store.hideLine(chat, second!.id, false);
  other.store.draft(chat, "");
  await pass(7000);
  expect(other.store.snapshot().seen[chat]).toBe(news);
  expect(one.store.snapshot()).toMatchObject({
    drafts: { [chat]: "" },
    hiddenLines: { [chat]: [] },
    pinned: { [chat]: [{ text: "后一条" }] },
  });

  one.store.markUnread(chat);
  await pass(6000);
  expect(other.store.snapshot().seen[chat]).toBe(one.store.snapshot().seen[chat]);
  expect(other.store.snapshot().seen[chat]).not.toBe(news);
  other.store.select(chat);
  await pass(6000);
  expect(one.store.snapshot().seen[chat]).toBe(news);
});

test("a guest and the owner write, delete and arrange each for themselves", async () => {
  const { one, pass, open } = await begin();
  const guest = await open({ link: { phase: "ready", place: "cloud", access: "limited" } });
  await pass(3000);
  const [first, second] = one.store.snapshot().lines[chat]!;
  const mark = (store: Store, own: ChatLine, words: string, hidden: string) => {
    store.draft(chat, words);
    store.hideLine(chat, own.id);
    store.hide(hidden);
  };
  mark(one.store, first!, "预算的事", "gallery");
  mark(guest.store, second!, "别人不该看的", "analyst");
  await pass(30_000);
  const { drafts, hiddenLines, prefs } = one.store.snapshot();
  expect([drafts[chat], hiddenLines[chat], prefs.hidden]).toEqual(["预算的事", [first!.id], ["gallery"]]);
  const theirs = guest.store.snapshot();
  expect([theirs.drafts[chat], theirs.hiddenLines[chat], theirs.prefs.hidden]).toEqual([
    "别人不该看的",
    [second!.id],
    ["analyst"],
  ]);
});

test.each([
  [0, "open"],
  [300, "open"],
  [0, "closed"],
  [300, "closed"],
])("a Mac that joins later (%i ms) shows what is still unread in an %s chat", async (latency, place) => {
  const { one, open, pass, say } = await begin(latency);
  one.store.markSeen(chat);
  const before = one.store.snapshot().seen[chat];
  say("新的一期");
  await pass(5000);
  if (place === "open") {
    one.store.select(chat);
    one.store.markUnread(chat);
    await pass(5000);
  }
  const late = await open();
  await pass(8000);
  for (const { store } of [one, late]) expect(store.snapshot().seen[chat]).toBe(before);
  expect(late.asked("halvex.chat.patch").filter((change) => change.chat !== "main")).toEqual([]);
});

test("news counts as read once the person is back, also below a message that did not go out", async () => {
  const { one, pass, say } = await begin();
  one.store.select(chat);
  one.answers["chat.send"] = () => Promise.reject(new Error("forbidden"));
  await one.store.send(chat, "好");
  one.seat.focused = false;
  await say("新的一期");
  await pass(3000);
  const news = one.store.snapshot().lines[chat]!.findLast(({ role }) => role === "bot")!.id;
  expect(one.store.snapshot().seen[chat]).not.toBe(news);
  one.focus();
  await pass(1000);
  expect(one.store.snapshot().seen[chat]).toBe(news);
});

test.each([chat, "room:gweekly"])(
  "nothing is marked as new in %s to who looks on while they write from another device",
  async (chat) => {
    const { one, other, pass } = await begin();
    for (const { store } of [one, other]) store.select(chat);
    await pass(1000);
    expect(other.store.snapshot().entry?.id).toBe(chat);
    one.store.send(chat, "几点开会");
    await pass(20_000);
    expect(lastOf(other.store, chat).role).toBe("bot");
    expect(other.store.snapshot().entry).toBeUndefined();
  },
);

test("what is marked as unread is so in every window, until one opens it again or writes in it", async () => {
  const { one, other, open, pass } = await begin();
  const popOut = await open({ storage: one.storage, quiet: true });
  const all = [one, other, popOut];
  for (const { store } of all) store.select(chat);
  await pass(6000);
  const last = lastOf(one.store).id;
  const seen = () => all.map(({ store }) => store.snapshot().seen[chat]);
  expect(seen()).toEqual([last, last, last]);
  popOut.seat.focused = false;
  for (const read of [() => other.store.select(chat), () => one.store.send(chat, "好")]) {
    one.store.markUnread(chat);
    await pass(6000);
    for (const { store } of all) store.nudge(chat);
    await pass(6000);
    expect(new Set(seen()).size).toBe(1);
    expect(seen()).not.toContain(lastOf(one.store).id);
    read();
    await pass(20_000);
    expect(new Set(seen())).toEqual(new Set([lastOf(one.store).id]));
  }
});

test("another Mac's draft never takes the words from under the person's fingers", async () => {
  const { one, other, pass } = await begin();
  other.store.draft(chat, "别处写的");
  await pass(3000);
  one.store.draft(chat, "正在写");
  await pass(3000);
  expect(one.store.snapshot().drafts[chat]).toBe("正在写");
  await pass(20_000);
  expect(other.store.snapshot().drafts[chat]).toBe("正在写");
});

test("who goes on in another window leaves nothing behind in the first", async () => {
  const { one, open, pass, clock } = await begin();
  const popOut = await open({ storage: one.storage, quiet: true });
  one.store.draft(chat, "两边都有");
  await pass(1000);
  expect(popOut.store.snapshot().drafts[chat]).toBe("两边都有");
  clock.pass(-3_600_000); // it went wrong, and was set right
  popOut.store.draft(chat, "两边都有，接着写");
  await pass(1000);
  expect(one.store.snapshot().drafts[chat]).toBe("两边都有，接着写");
  popOut.store.draft(chat, "改成别的");
  await pass(1000);
  expect(one.store.snapshot().drafts[chat]).toBe("改成别的");
  popOut.store.draft(chat, "");
  await pass(1000);
  expect(one.store.snapshot().drafts[chat]).toBe("");
});

test("who sends a draft from another window and writes on at once leaves nothing behind in the first", async () => {
  const { one, open, pass } = await begin();
  const popOut = await open({ storage: one.storage, quiet: true });
  one.store.draft(chat, "第一句");
  await pass(1000);
  popOut.store.draft(chat, "");
  popOut.store.draft(chat, "第二句");
  popOut.store.keepDraft(chat);
  await pass(1000);
  expect(one.store.snapshot().drafts[chat]).toBe("第二句");
});

test("what was changed without a connection is told once there is one", async () => {
  const { one, other, pass } = await begin();
  const line = lastOf(one.store);
  other.store.draft(chat, "较早的草稿");
  await one.setLink({ phase: "offline" });
  await pass(5000);
  one.store.pinLine(chat, line, "记住");
  one.store.hideLine(chat, "digest-1");
  one.store.draft(chat, "离线写的");
  await pass(10_000);
  await one.setLink({ phase: "ready" });
  await pass(10_000);
  // Of what was written apart each keeps its own.
  for (const [{ store }, words] of [
    [one, "离线写的"],
    [other, "较早的草稿"],
  ] as const) {
    expect(store.snapshot()).toMatchObject({
      drafts: { [chat]: words },
      hiddenLines: { [chat]: ["digest-1"] },
      pinned: { [chat]: [{ id: line.id, text: "记住" }] },
    });
  }
});

test("a change that the gateway did not take is told again", async () => {
  const { one, other, pass } = await begin();
  const line = lastOf(one.store);
  one.answers["halvex.chat.patch"] = async (_, real) => {
    delete one.answers["halvex.chat.patch"];
    await real({});
  };
  one.store.pinLine(chat, line, "记住");
  await pass(15_000);
  expect(other.store.snapshot().pinned[chat]).toMatchObject([{ id: line.id, text: "记住" }]);
});

test("all but the composer hear of a draft as it begins and ends, and of each change in another chat", async () => {
  const { store } = (await begin()).one;
  let heard = false;
  store.subscribe(() => {
    heard = true;
  });
  const told = (chat: string) =>
    ["明", "明天", "明天见", " ", ""].map((text) => {
      heard = false;
      store.draft(chat, text);
      return heard;
    });
  expect(told(store.snapshot().selection!)).toEqual([true, false, false, true, true]);
  expect(told(chat)).toEqual([true, true, true, true, true]);
});

test("an answer that is older than the person's last change takes nothing back", async () => {
  const { one, pass } = await begin();
  one.store.hideLine(chat, "1");
  one.store.hideLine(chat, "2");
  const shown: unknown[] = [];
  one.store.subscribe(() => shown.push(one.store.snapshot().hiddenLines[chat]));
  await pass(6000);
  expect(one.store.snapshot().hiddenLines[chat]).toEqual(["1", "2"]);
  expect(shown).toEqual([]);
});

test("a room's seen marks stay here, but for the end of an unread mark", async () => {
  const { one, other, pass } = await begin();
  const room = "room:gweekly";
  const told = () => one.asked("halvex.chat.patch").filter((change) => change.chat === room);
  const line = (id: string, at: number): ChatLine => ({ id, at, role: "bot", text: id, files: [] });
  for (const { store } of [one, other]) {
    store.patch(({ lines }) => ({ lines: { ...lines, [room]: [line("a", 10), line("b", 20)] } }));
  }
  one.store.markSeen(room);
  await pass(1000);
  expect(told()).toEqual([]);
  one.store.markUnread(room);
  await pass(6000);
  expect(other.store.snapshot().seen[room]).toBe("a");
  one.store.markSeen(room);
  await pass(6000);
  expect(told().map(({ seen }) => seen)).toEqual([{ at: 10, unread: true }, { at: 20 }]);
  expect([one, other].map(({ store }) => store.snapshot().seen[room])).toEqual(["b", "b"]);
});

test("what is written and sent in a chat's own window stays in no composer, at whichever moment the main one tells", async () => {
  const { open, pass, clock } = simulate();
  const storage = memoryStorage();
  const slow: Answer = async (_, real) => {
    await wait(clock, 200);
    const answer = await real();
    await wait(clock, 200);
    return answer;
  };
  const answers = { "halvex.chat.patch": slow };
  await open({ storage, answers });
  await pass(3000);
  const { store } = await open({ storage, answers, quiet: true });
  const elsewhere = await open();
  for (const window of [store, elsewhere.store]) window.select(chat);
  await pass(2300);
  const words = "大家问我一下时间好不好谢谢你们啊";
  for (let end = 1; end <= words.length; end++) {
    store.draft(chat, words.slice(0, end));
    await pass(500);
  }
  store.draft(chat, "");
  store.send(chat, words);
  await pass(15_000);
  expect(elsewhere.store.snapshot().drafts[chat] ?? "").toBe("");
});

test("words that a former version had kept beside a draft, or untold in it, stand in the composer", async () => {
  const { other, open, pass } = await begin();
  other.store.draft(chat, "别处写的");
  await pass(5000);
  const storage = memoryStorage();
  storage.setItem(`halvex.draft.${chat}`, JSON.stringify({ text: "这里写的", t: 1, begun: "a" }));
  storage.setItem("halvex.overwritten.analyst", JSON.stringify("这里原来写着：早"));
  const { store } = await open({ storage });
  await pass(30_000);
  expect(store.snapshot().drafts).toMatchObject({ [chat]: "这里写的", analyst: "这里原来写着：早" });
});
