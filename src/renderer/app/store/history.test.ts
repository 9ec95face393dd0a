import { expect, test } from "vitest";
import type { ChatLine } from "../model/lines.ts";
import { groups } from "../surroundings/reactions.ts";
import { simulate } from "./testing.ts";

const main = { sessionKey: "agent:main:main", agentId: "main" };

/** A Bot with a chat of so many numbered messages. */
async function chatOf(count: number) {
  const world = simulate();
  const say = async (text: string) => world.world.request("chat.inject", { ...main, message: text });
  await world.world.request("sessions.reset", { key: main.sessionKey });
  for (let number = 1; number <= count; number++) await say(`第 ${number} 句`);
  return { ...world, say };
}

const texts = (lines: readonly ChatLine[] = []) =>
  lines.map((line) => Number("text" in line && /\d+/.exec(line.text)?.[0]));

const upTo = (last: number, first = 1) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

test("older messages stay when the link comes back, without a gap", async () => {
  const { open, pass, say, world } = await chatOf(450);
  const { store, setLink, asked, answers } = await open();
  await pass(1000);
  const shown = () => texts(store.snapshot().lines.main);
  expect(shown()).toEqual(upTo(450, 251));
  expect(await store.loadEarlier("main")).toBe(200);
  await setLink({ phase: "connecting" });
  for (let number = 451; number <= 500; number++) await say(`第 ${number} 句`);
  const before = store.snapshot().lines.main![0];
  const line = store.snapshot().lines.main!.at(-1)!.id;
  await world.request("session.reactions.set", { ...main, messageId: line, emoji: "👍" });
  const known = asked("chat.history").length;
  await setLink({ phase: "ready" });
  await pass(1000);
  const caughtUp = asked("chat.history").slice(known);
  expect(caughtUp.filter(({ sessionKey, cursor }) => sessionKey === main.sessionKey && !cursor)).toEqual([]);
  expect(groups(`main|${line}`).map(({ emoji }) => emoji)).toEqual(["👍"]);
  expect(shown()).toEqual(upTo(500, 51));
  expect(store.snapshot().lines.main![0]).toBe(before);
  expect(await store.loadEarlier("main")).toBe(50);
  expect(shown()).toEqual(upTo(500));
  expect(store.hasEarlier("main")).toBe(false);

  // The gateway can't say what is new, and the last page no longer reaches what is held.
  answers["chat.history"] = ({ cursor, ...params }, real) =>
    real(String(cursor).startsWith("older:") ? { ...params, cursor } : params);
  await setLink({ phase: "connecting" });
  for (let number = 501; number <= 750; number++) await say(`第 ${number} 句`);
  await setLink({ phase: "ready" });
  await pass(1000);
  expect(shown()).toEqual(upTo(750, 551));
  while (store.hasEarlier("main")) await store.loadEarlier("main");
  expect(shown()).toEqual(upTo(750));
  const pages = asked("chat.history").filter(({ sessionKey }) => sessionKey === "agent:main:main");
  expect(pages.every(({ maxChars }) => maxChars === 20_000)).toBe(true);
});

test("a long answer is read to its end, and again when the link comes back", async () => {
  const { open, pass, say } = await chatOf(1);
  const { store, setLink } = await open();
  await pass(1000);
  const answer = `第 2 句${"很长".repeat(15_000)}完`;
  await say(answer);
  await pass(3000);
  const last = () => store.snapshot().lines.main!.at(-1);
  expect(last()).toMatchObject({ text: answer });
  await setLink({ phase: "connecting" });
  await say("第 3 句");
  await setLink({ phase: "ready" });
  await pass(3000);
  expect(store.snapshot().lines.main!.at(-2)).toMatchObject({ text: answer });
});

test("an open chat reads on through long work until somebody speaks", async () => {
  const { open, pass } = simulate();
  const work = (page: number) => [
    {
      id: `${page}`,
      role: "assistant",
      content: [{ type: "toolCall", id: `t${page}`, name: "exec", arguments: { command: "ls" } }],
    },
  ];
  const { store } = await open({
    answers: {
      "chat.history": ({ cursor = 0 }) => {
        const page = Number(cursor);
        const first = page === 12;
        return {
          messages: first ? [{ id: "0", role: "user", content: "逐份核对" }] : work(page + 1),
          hasMore: !first,
          olderCursor: `${page + 1}`,
        };
      },
    },
  });
  await pass(3000);
  store.select("main");
  await pass(1000);
  expect(store.snapshot().lines.main![0]).toMatchObject({ text: "逐份核对" });
});

test("a long chat lets go of whole pages when it is left, and brings them back", async () => {
  const { open, pass, say } = await chatOf(3500);
  const { store, setLink } = await open();
  await pass(1000);
  await say("第 3501 句");
  await pass(1000);
  while (store.hasEarlier("main")) await store.loadEarlier("main");
  expect(store.snapshot().lines.main).toHaveLength(3501);
  store.select("digest");
  const kept = texts(store.snapshot().lines.main);
  expect(kept).toEqual(upTo(3501, 701));
  store.select("main");
  while (store.hasEarlier("main")) await store.loadEarlier("main");
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(3501));
  const leave = () => {
    store.select("digest");
    store.rest("main");
  };
  leave();
  await pass(500_000);
  store.select("main");
  leave();
  await setLink({ phase: "connecting" });
  await pass(700_000);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(3501, 701));
  await setLink({ phase: "ready" });
  await pass(600_000);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(3501, 3301));
  store.select("main");
  expect(await store.loadEarlier("main")).toBe(200);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(3501, 3101));
});

test("a chat opens with something to read, and a page that fails is asked for again", async () => {
  const { open, pass } = await chatOf(40);
  const { store, asked, answers } = await open({
    answers: { "chat.history": (params, real) => real({ ...params, limit: 2 }) },
  });
  await pass(1000);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(40, 33));
  const { "chat.history": small } = answers;
  answers["chat.history"] = () => Promise.reject(new Error("断了"));
  expect(await store.loadEarlier("main")).toBe(0);
  answers["chat.history"] = small!;
  expect(await store.loadEarlier("main")).toBe(2);
  const [, before] = asked("chat.history").slice(-2);
  expect(before).toMatchObject({ cursor: expect.any(String), agentId: "main" });
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(40, 31));
});

test("pulls never overlap, ask for news alone, and start over when the gateway can't say what is new", async () => {
  const { open, pass, say } = await chatOf(10);
  const { store, asked, answers } = await open();
  await pass(1000);
  const pulls = () => asked("chat.history").filter(({ agentId }) => agentId === "main");
  const first = pulls().length;
  await say("第 11 句");
  for (let time = 0; time < 3; time++) store.nudge("main");
  await pass(1000);
  const news = pulls().slice(first);
  expect(news.length).toBeLessThanOrEqual(2);
  expect(news.every(({ cursor }) => cursor)).toBe(true);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(11));

  answers["chat.history"] = ({ cursor }, real) => (cursor ? Promise.reject(new Error("断了")) : real());
  await say("第 12 句");
  await pass(1000);
  expect(texts(store.snapshot().lines.main)).toEqual(upTo(12));
});

test("what was asked of a transcript that is gone is no answer for the next", async () => {
  const { open, pass, world, say } = await chatOf(10);
  let answer = () => {};
  const late = new Promise<void>((done) => {
    answer = done;
  });
  const { store, answers } = await open();
  await pass(1000);
  answers["chat.history"] = async (_, real) => {
    const old = await real();
    await late;
    return old;
  };
  store.load("main");
  await pass(100);
  delete answers["chat.history"];
  await world.request("sessions.reset", { key: main.sessionKey });
  await say("第 1 句");
  store.forget("main");
  const reloaded = store.load("main");
  answer();
  await reloaded;
  expect(texts(store.snapshot().lines.main)).toEqual([1]);
});
