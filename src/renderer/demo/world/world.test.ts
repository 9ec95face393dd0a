/*
 * The tests drive a simulated world through its request, cloud and file doors and check what comes
 * back against the events it emitted on the way. Each test builds a world of its own with begin(),
 * so nothing carries over between them. Replies take time on a held clock: a test sends, moves the
 * clock with pass() and then reads the history or the last chat events. How far the clock is moved
 * decides whether a reply is seen halfway or at its end, so those numbers depend on the pace of
 * the replies.
 */
import { describe, expect, test } from "vitest";
import type { GatewayEvent } from "../../../shared/records.ts";
import { envelope, roomKey } from "../../app/model/rooms.ts";
import type { WorldOptions } from "./contract.ts";
import { heldClock } from "./held-clock.ts";
import type { Message, Stored } from "./message.ts";
import { createWorld } from "./world.ts";

const main = { sessionKey: "agent:main:main", agentId: "main" };

interface ChatEvent {
  sessionKey: string;
  runId: string;
  state: string;
  message?: { content: string };
  errorMessage?: string;
}

interface History {
  kind?: string;
  messages: Stored[];
  hasMore: boolean;
  olderCursor?: string;
  deltaCursor: string;
  inFlightRun?: { runId: string; text: string };
}

/**
 * Builds a world with a clock, a random source and an event list that the test controls, and short
 * ways to talk to it. The options in `more` are spread last and so win over these, as when a test
 * picks another scene or answers a permission.
 */
function begin(more?: Partial<WorldOptions>) {
  // Months count from zero in Date.UTC, so 10 is November.
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  const events: GatewayEvent[] = [];
  let drawn = 0;
  // Adds the same step each time and keeps the fraction, which gives about 0.618, 0.236, 0.854 and
  // so on. The draws are spread out, yet the same in every run.
  const random = () => {
    drawn = (drawn + 0.618_034) % 1;
    return drawn;
  };
  const world = createWorld({ clock, random, emit: (event) => events.push(event), ...more });
  const ask = <T = unknown>(method: string, params: object = {}) =>
    world.request(method, { ...params }) as Promise<T>;
  const history = (params: object = {}) => ask<History>("chat.history", { ...main, ...params });
  // Numbers the idempotency keys k0, k1 and so on, so that two sends count as two messages unless
  // a test passes the same key itself; params come last for that reason.
  let sent = 0;
  const send = (message: string, params: object = {}) =>
    ask<{ runId: string }>("chat.send", { ...main, message, idempotencyKey: `k${sent++}`, ...params });
  const chats = () =>
    events.filter(({ event }) => event === "chat").map(({ payload }) => payload as ChatEvent);
  return { clock, events, world, ask, history, send, chats };
}

/**
 * Joins the text parts of a message without a separator; parts that carry no text add nothing.
 */
const textOf = ({ content }: Message) =>
  typeof content === "string" ? content : content.map((part) => ("text" in part ? part.text : "")).join("");

describe("a conversation", () => {
  test("a message sent twice is answered once, and the transcript holds what was streamed", async () => {
    const { clock, history, send, chats } = begin();
    // This cursor is taken before anything is sent, so the delta asked for with it later has to
    // begin with the person's own message.
    const { deltaCursor } = await history();
    const first = await send("你好", { idempotencyKey: "same" });
    expect(await send("你好", { idempotencyKey: "same" })).toEqual(first);
    // After 2200 ms the reply is under way but not finished, which is the only time the history
    // carries an inFlightRun.
    clock.pass(2200);
    const { inFlightRun } = await history();
    expect(inFlightRun).toMatchObject({ ...first, text: expect.stringMatching(/^收到/) });
    clock.pass(10_000);
    const { kind, messages } = await history({ cursor: deltaCursor });
    expect(kind).toBe("delta");
    expect(messages[0]).toMatchObject({ role: "user", content: "你好", idempotencyKey: "same" });
    expect(chats().at(-1)).toMatchObject({ ...first, state: "final" });
    // The event before the final one is the last piece of the stream and holds the text so far,
    // not just what was added. It must equal the stored reply, or the text would jump when the
    // stream ends.
    expect(chats().at(-2)?.message?.content).toBe(textOf(messages.at(-1)!));
  });

  test("a second message waits for the reply at work; stopping ends both and keeps what was read", async () => {
    const { clock, events, history, send, ask, chats } = begin();
    const one = await send("第一件事");
    clock.pass(1000);
    const two = await send("第二件事");
    // The order matters: the run at work comes first, the waiting one behind it.
    expect(events.findLast(({ event }) => event === "sessions.changed")?.payload).toMatchObject({
      activeRunIds: [one.runId, two.runId],
    });
    clock.pass(1200);
    const read = chats().at(-1)?.message?.content;
    await ask("chat.abort", main);
    // A whole minute passes so that a timer left over from either run would show itself as an
    // event after the two aborted ones.
    clock.pass(60_000);
    expect(chats().slice(-2)).toMatchObject([
      { runId: one.runId, state: "aborted" },
      { runId: two.runId, state: "aborted" },
    ]);
    const last = (await history()).messages.at(-1)!;
    // The stored reply is cut where the stream stood when it was stopped: the same text that the
    // last chat event had shown.
    expect([last.stopReason, textOf(last)]).toEqual(["aborted", read]);
    // A stopped queue must take new work, so one more message has to reach its final state.
    await send("谢谢");
    clock.pass(5000);
    expect(chats().at(-1)?.state).toBe("final");
  });

  test("is paged back without a gap, and a cursor from before a rewind answers in full", async () => {
    const { history, ask } = begin();
    const whole = (await history()).messages;
    const pages: Stored[][] = [];
    let cursor: string | undefined;
    // The first round has no cursor and gets the newest page. Each later page is older than the
    // one before, so it goes to the front, and the loop ends when a page names no olderCursor.
    do {
      const page = await history({ limit: 9, cursor });
      pages.unshift(page.messages);
      cursor = page.olderCursor;
    } while (cursor);
    expect(pages.flat()).toEqual(whole);
    expect(new Set(whole.map(({ id }) => id)).size).toBe(whole.length);

    const { deltaCursor } = await history();
    // Rewinding to the last message of the person takes it out of the chat and hands its text back
    // to the editor.
    const asked = whole.findLast(({ role }) => role === "user")!;
    expect(await ask("sessions.rewind", { ...main, entryId: asked.id })).toMatchObject({
      editorText: textOf(asked),
    });
    // A full answer has no kind, whereas a delta says so. The rewind took messages away, so adding
    // to what the old cursor stood for would be wrong.
    expect((await history({ cursor: deltaCursor })).kind).toBeUndefined();
    const { branches } = await ask<{ branches: { leafEntryId: string; active: boolean }[] }>(
      "sessions.branches.list",
      main,
    );
    // After the rewind the branch that isn't active is the one with the whole conversation;
    // switching to its leaf must restore every message, ids included.
    const { leafEntryId } = branches.find(({ active }) => !active)!;
    await ask("sessions.branches.switch", { ...main, leafEntryId });
    expect((await history()).messages).toEqual(whole);
  });

  // The word after the colon picks the failure. "constructor" is there because every plain object
  // inherits a property of that name: it must count as an unknown failure and get the general
  // words.
  test.each([
    ["模拟出错", /short break/],
    ["模拟出错：quota", /halvex_quota/],
    ["模拟出错: constructor", /short break/],
  ])("%s fails in the words of that failure", async (message, words) => {
    const { clock, send, history, chats } = begin();
    await send(message);
    clock.pass(1200);
    expect(chats().at(-1)).toMatchObject({ state: "error", errorMessage: expect.stringMatching(words) });
    expect((await history()).messages.at(-1)).toMatchObject({
      stopReason: "error",
      errorMessage: expect.stringMatching(words),
    });
  });

  test.each([
    "你好",
    "谢谢",
    "后台查一下机票",
    "发布网页",
    "改一下网页",
    "调研三个笔记软件",
    "实测一下，慢一点",
    "[halvex-kickoff]",
    "[reaction: 👎 id=main-5 | no]",
  ])("whatever is read while %s is answered stands in the transcript at the end", async (message) => {
    const { clock, send, history, chats } = begin();
    await send(message);
    clock.pass(60_000);
    expect(chats().at(-1)?.state).toBe("final");
    const { messages, inFlightRun } = await history();
    expect(inFlightRun).toBeUndefined();
    // Takes the last piece of the stream that had any content. Some replies may stream none, and
    // then there is nothing to compare.
    const last = chats().findLast(({ state, message }) => state === "delta" && message?.content);
    // On an array, toContain looks for an equal item, so one whole message must have this text; a
    // part of a longer one would not do.
    if (last) expect(messages.map(textOf)).toContain(last.message?.content);
  });

  // The same key is used for both deliveries. Had the failed one been remembered under it, the
  // second would count as a repeat and add nothing. The clock stands still, so the one new message
  // is the person's own.
  test("a first delivery that is lost leaves nothing behind, the second goes through", async () => {
    const { send, history } = begin();
    const before = (await history()).messages.length;
    await expect(send("这句发不出去", { idempotencyKey: "x" })).rejects.toThrow("网络断了一下");
    await send("这句发不出去", { idempotencyKey: "x" });
    expect((await history()).messages).toHaveLength(before + 1);
  });

  test("a background task works in a thread of its own and reports back", async () => {
    const { clock, send, ask, history } = begin();
    await send("放到后台慢慢查");
    clock.pass(1000);
    // Asks for the list anew at each call, since the status of the thread changes between the two
    // looks.
    const threads = async () =>
      (
        await ask<{ sessions: { key: string; parentSessionKey?: string; status: string }[] }>("sessions.list")
      ).sessions.filter(({ parentSessionKey }) => parentSessionKey === main.sessionKey);
    const [thread] = await threads();
    expect(thread).toMatchObject({ status: "running" });
    // The main chat must name the thread's key while the task still runs, so that the person can
    // find the way there.
    expect(JSON.stringify((await history()).messages.at(-1))).toContain(thread!.key);
    clock.pass(12_000);
    expect((await threads())[0]).toMatchObject({ status: "done" });
    expect(textOf((await history()).messages.at(-1)!)).toContain("机票查好了");
  });

  test.each([
    [true, /整理好了/],
    [false, /没有动/],
  ])("says what became of the downloads when the person answers %s", async (agreed, words) => {
    const { clock, send, history } = begin({ ask: async () => agreed });
    await send("整理下载");
    clock.pass(9000);
    // The person's answer is a promise, and moving the clock settles none. This await gives its
    // callbacks a turn before the clock goes on; without it, the second pass could come too early
    // for what the answer sets going.
    await Promise.resolve();
    clock.pass(6000);
    expect(textOf((await history()).messages.at(-1)!)).toMatch(words);
  });

  test("files come back as they were sent", async () => {
    const { send, history, world, ask } = begin();
    const attachments = [
      { type: "image", mimeType: "image/png", fileName: "图 1.png", content: btoa("PNG") },
    ];
    await send("看看这张", { attachments });
    const { id, __vezuzido } = (await history()).messages.at(-1)!;
    // Without media the fallback lets the test fail at the file name below instead of throwing
    // here.
    const { url, fileName } = __vezuzido?.media?.[0] ?? { url: "" };
    expect(fileName).toBe("图 1.png");
    // Drops the first 16 characters of the url and encodes the rest, because file() decodes
    // whatever follows the inbound path.
    const file = world.file(`/halvex/media/inbound/${encodeURIComponent(url.slice(16))}`);
    expect(new TextDecoder().decode(file?.bytes)).toBe("PNG");
    expect(await ask("sessions.rewind", { ...main, entryId: id })).toMatchObject({
      editorAttachments: [{ mimeType: "image/png", data: btoa("PNG") }],
    });
  });
});

test("a search finds what people read, and nothing of how it is written", async () => {
  const { ask } = begin({ scene: "form" });
  const find = async (query: string) =>
    (await ask<{ results: { snippet: string }[] }>("sessions.search", { query })).results;
  expect((await find("先定几样")).length).toBeGreaterThan(0);
  // With its quotation marks the word stands only in the notation of the form, not in what people
  // see of it.
  expect(await find('"submit"')).toEqual([]);
});

test("in a room only those speak whom a message concerns", async () => {
  const { clock, ask } = begin();
  const room = { gid: "gweekly", name: "周会小组", members: ["main", "analyst", "digest"] };
  // Sends the text as one member of the room receives it, in that member's own session, and
  // returns the last message there. The message doubles as the idempotency key, which works
  // because no member gets the same text twice.
  const say = async (me: string, text: string, address: "open" | "named" = "open") => {
    const chat = { sessionKey: roomKey(me, room.gid), agentId: me };
    const message = envelope({ text, room, me, names: {}, context: [], address });
    await ask("chat.send", { ...chat, message, idempotencyKey: message });
    clock.pass(10_000);
    return textOf((await ask<History>("chat.history", chat)).messages.at(-1)!);
  };
  expect(await say("main", "大家下周有空吗")).toContain("「大家下周有空吗」");
  // The open question that main has just answered gets a pass from digest, which speaks only once
  // it is named. The analyst answers an open message, too, when it is about data.
  expect(await say("digest", "大家下周有空吗")).toBe("[[pass]]");
  expect(await say("digest", "你呢", "named")).toContain("「你呢」");
  expect(await say("analyst", "订单的报表谁来做")).toContain("数据这块我来");
});

describe("what several devices change", () => {
  test("each learns what the others did since it last asked", async () => {
    const { ask } = begin();
    const start = await ask<{ rev: number }>("halvex.chat.state", { since: -1 });
    await ask("halvex.chat.patch", { chat: "main", device: "a", pin: "main-3", on: true, text: "记住" });
    const { rev } = await ask<{ rev: number }>("halvex.chat.patch", { chat: "digest", seen: { at: 5 } });
    // Whoever has already seen the latest revision gets no chats at all, just the word that
    // nothing changed.
    expect(await ask("halvex.chat.state", { since: rev })).toEqual({ rev, same: true });
    expect(await ask("halvex.chat.state", { since: rev - 1 })).toMatchObject({
      chats: { digest: { seen: { at: 5 } } },
    });
    const all = await ask<{ chats: object }>("halvex.chat.state", { since: start.rev });
    expect(Object.keys(all.chats)).toEqual(["main", "digest"]);
  });

  test("nobody writes over what another has just changed", async () => {
    const { ask, world } = begin();
    const file = { agentId: "main", name: "AGENTS.md" };
    const read = await ask<{ file: { hash: string } }>("agents.files.get", file);
    const expectedHash = read.file.hash;
    await ask("agents.files.set", { ...file, content: "一", expectedHash });
    // The first write changed the file, so the hash read before it is stale. Claiming that the
    // file is missing must fail as well, for it exists.
    await expect(ask("agents.files.set", { ...file, content: "二", expectedHash })).rejects.toThrow("别处");
    await expect(
      ask("agents.files.set", { ...file, content: "二", expectedMissing: true }),
    ).rejects.toThrow();

    const layout = { pins: ["digest"] };
    const put = () => world.cloud("/session/layout", { method: "PUT", body: { baseRev: 0, layout } });
    // The awaits run from left to right, so the second write starts after the first has raised the
    // revision from 0 to 1, and its baseRev of 0 is then refused with 409.
    expect([(await put()).status, (await put()).status]).toEqual([200, 409]);
    expect((await world.cloud("/session/layout")).body).toMatchObject({ rev: 1, ...layout });
  });

  test("a backup brings back the chats and Bots of its time, and what it took away can be brought back, too", async () => {
    const { ask, clock, history, send, world } = begin();
    const talk = async () => JSON.stringify((await history()).messages);
    // Looks up the backup by its kind at the moment of restoring, as a restore itself adds one:
    // the "undo" used below.
    const restore = async (kind: string) => {
      const { backups } = (await world.cloud("/session/backups")).body as {
        backups: { id: string; kind: string }[];
      };
      const { id } = backups.find((one) => one.kind === kind)!;
      const path = `/session/restart?mode=reset&backup=${encodeURIComponent(id)}`;
      expect((await world.cloud(path, { method: "POST" })).status).toBe(200);
    };
    await send("先说的");
    // Leaves time for the reply to end and for the "previous" backup to hold this talk, but not
    // what is said next.
    clock.pass(1_300_000);
    const before = await history();
    await send("后说的");
    await ask("agents.delete", { agentId: "digest" });
    await ask("halvex.chat.patch", { chat: "main", hide: before.messages[0]!.id, on: true });
    await restore("previous");
    expect(await talk()).toBe(JSON.stringify(before.messages));
    expect(await ask("agents.list")).toMatchObject({
      agents: expect.arrayContaining([expect.objectContaining({ id: "digest" })]),
    });
    expect(await ask("halvex.chat.state", { since: 1 })).toMatchObject({ chats: { main: { hidden: {} } } });
    // Whoever knows what came later is told all anew.
    expect((await history({ cursor: before.deltaCursor })).kind).not.toBe("delta");
    await restore("undo");
    expect(await talk()).toContain("后说的");
    // The daily backup dates from before the first message, so the main chat comes back empty.
    await restore("daily");
    expect(await talk()).toBe("[]");
  });

  test("a new Bot never gets the id of another", async () => {
    const { ask } = begin();
    const create = (agentId?: string) =>
      ask<{ agentId: string }>("agents.create", { name: "Helper", agentId });
    await create();
    await ask("agents.delete", { agentId: "analyst" });
    await create("digest");
    const { agents } = await ask<{ agents: { id: string }[] }>("agents.list");
    const ids = agents.map(({ id }) => id);
    // Two Bots created and one deleted leave one more than at the start. An id given twice would
    // make the set smaller than 5.
    expect(new Set(ids).size).toBe(5);
  });
});

test("what is not there says so", async () => {
  const { ask, world } = begin();
  await expect(ask("sessions.teleport")).rejects.toThrow("unknown method: sessions.teleport");
  // Every object inherits "constructor", so this fails if methods are looked up without asking for
  // own properties.
  await expect(ask("constructor")).rejects.toThrow("unknown method");
  expect((await world.cloud("/session/nowhere")).status).toBe(404);
  expect(world.file("/halvex/media/inbound/nothing.png")).toBeNull();
});
