/*
 * Times the page's store against an imitated gateway whose clock the cases push on with `pass`.
 * Two kinds of time run side by side: `clock.now()` tells the imitated one, which stands for
 * waiting, and `performance.now()` the real one, which is work done. `crowd` opens a store with
 * many Bots and hands it back once their chats are loaded; its counters go on growing afterwards,
 * so a case notes their state before it compares. `longRoom` builds a window of its own, whose
 * answers come without delay. No window is shared between cases.
 */
import { roomId, roomKey, roomLabel } from "../src/renderer/app/model/rooms.ts";
import { keyOf } from "../src/renderer/app/model/session-keys.ts";
import { simulate } from "../src/renderer/app/store/testing.ts";
import { wait } from "../src/shared/clock.ts";

/**
 * Months count from zero here, so this is 27 November, 03:00 UTC.
 */
const start = Date.UTC(2026, 10, 27, 3);
const botOf = (index: number) => `bot-${index}`;

/** Questions and replies in turn; the last one was written just now. */
function transcript(bot: string, count: number, first = 0): Record<string, unknown>[] {
  // Messages stand a minute apart and end before `start`: of 200, the first lies 200 minutes back
  // and the last one minute. `first` moves the number in the text and the id, but neither role nor
  // time, so `transcript(bot, 1, 3000)` is a single question with the id `bot-3000`.
  return Array.from({ length: count }, (_, index) => ({
    role: index % 2 ? "assistant" : "user",
    content: `第 ${first + index} 条：周三出发最合适，机票比周五便宜三成，酒店也还有带景观的房间。`,
    timestamp: start - (count - index) * 60_000,
    __vezuzido: { id: `${bot}-${first + index}` },
  }));
}

/** A window on a gateway with that many Bots and messages in each chat, whose answers take 50 ms. */
async function crowd(bots: number, messages: number) {
  const { clock, pass, open } = simulate({ start });
  const flights = { now: 0, most: 0, bytes: 0 };
  const arrivals: string[] = [];
  const news = new Map<string, Record<string, unknown>[]>();

  async function flight<T>(answer: () => T): Promise<T> {
    // Counted before the wait, so that requests under way together are seen together.
    flights.most = Math.max(flights.most, ++flights.now);
    await wait(clock, 50);
    flights.now--;
    // Made after the wait: the answer holds what is true when it leaves, including news that came
    // in during those 50 ms.
    const answered = answer();
    // Adds the length of the JSON text in UTF-16 units, in which a Chinese character counts as
    // one.
    flights.bytes += JSON.stringify(answered).length;
    return answered;
  }
  const nothing = () => flight(() => ({}));

  const began = performance.now();
  const { store, calls, storage, setLink } = await open({
    answers: {
      "agents.list": () =>
        flight(() => ({
          defaultId: botOf(0),
          agents: Array.from({ length: bots }, (_, index) => ({ id: botOf(index), name: `助手 ${index}` })),
        })),
      "chat.history": ({ agentId, cursor, limit = messages }) => {
        const bot = String(agentId);
        // Without a cursor it is a chat's first load; older pages and deltas would blur the order
        // in which the chats came.
        if (!cursor) arrivals.push(bot);
        return flight(() => {
          const sessionInfo = { hasActiveRun: false };
          const told = news.get(bot) ?? [];
          // A delta brings the latest piece of news alone, or an empty list while there is none.
          // It therefore fits a reader that asks after each message, as `events` does.
          if (cursor === "new")
            return { kind: "delta", messages: told.slice(-1), deltaCursor: "new", sessionInfo };
          const all = [...transcript(bot, messages), ...told];
          // A cursor for older pages is the index at which the last page began. With 3,000
          // messages and a limit of 200 the first page runs from 2800 and hands out "2800"; the
          // next one ends there and begins at 2600. At 0 `hasMore` turns false.
          const end = cursor ? Number(cursor) : all.length;
          const first = Math.max(0, end - Number(limit));
          const page = { messages: all.slice(first, end), hasMore: first > 0, olderCursor: String(first) };
          return cursor ? page : { ...page, deltaCursor: "new", sessionInfo };
        });
      },
      "sessions.list": () => flight(() => ({ sessions: [] })),
      "session.reactions.list": nothing,
      "sessions.subscribe": nothing,
      "sessions.messages.subscribe": nothing,
      "halvex.chat.state": nothing,
      "/session/bots": () => flight(() => []),
      "/session/layout": nothing,
    },
  });
  const all = () => Object.keys(store.snapshot().loaded).length >= bots;
  // Gives up after ten imitated minutes without an error, so the window may come back with chats
  // still unloaded.
  while (!all() && clock.now() < start + 600_000) await pass(50);
  return {
    store,
    storage,
    setLink,
    clock,
    pass,
    calls,
    flights,
    arrivals,
    news,
    took: performance.now() - began,
  };
}

/**
 * Sorts the given list in place. Of an even number it takes the upper of the two in the middle:
 * index 250 of 500. The list must not be empty.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;

async function starting() {
  const { store, clock, calls, flights, arrivals, took } = await crowd(100, 200);
  // A place counts from 1; 0 means that the open chat was not among the loads.
  return {
    "requests in flight at most": flights.most,
    "place of the open chat among the loads": arrivals.indexOf(store.snapshot().selection ?? "") + 1,
    "requests in all": calls.length,
    "until every chat is there, at 50 ms an answer, ms": clock.now() - start,
    "work of the page in that time, ms": took,
  };
}

/** The link was gone for a moment, and nothing changed meanwhile. */
async function returning() {
  const { store, pass, calls, flights, setLink } = await crowd(100, 200);
  await pass(5000);
  // Plain numbers are copied because `flights` and `calls` go on growing. The five seconds before
  // let requests that trail behind the loading count towards the start, not the return.
  const started = { bytes: flights.bytes, calls: calls.length };
  await setLink({ phase: "connecting" });
  await setLink({ phase: "ready" });
  await pass(5000);
  const asked = calls.slice(started.calls);
  const chats = asked.filter(({ name }) => name === "chat.history").map(({ params }) => params.agentId);
  return {
    "requests in all": asked.length,
    "place of the open chat among them": chats.indexOf(store.snapshot().selection) + 1,
    "answers, KB (under 1000)": (flights.bytes - started.bytes) / 1024,
    "answers / those of the start (at most 0.05)": (flights.bytes - started.bytes) / started.bytes,
  };
}

/** What one event costs in a chat of a window with so many Bots. */
async function events(bots: number, messages: number) {
  const { store, pass, news } = await crowd(bots, messages);
  const bot = botOf(bots - 1);
  const sessionKey = keyOf(bot);
  // Eight characters 500 times over, 4,000 in all. Each delta below carries the whole text so far
  // and is eight longer than the one before, from 8 up to 4,000.
  const text = "周三出发最合适。".repeat(500);
  const words = Array.from({ length: 500 }, (_, index) => {
    const began = performance.now();
    const message = { role: "assistant", content: text.slice(0, (index + 1) * 8) };
    store.handle("chat", { sessionKey, runId: "run", state: "delta", message });
    return performance.now() - began;
  });
  // Reads the chat back to its beginning first, so that the new messages meet its full length. The
  // promise is not awaited here, since its answer needs the clock that `pass` moves.
  while (store.hasEarlier(bot)) {
    void store.loadEarlier(bot);
    await pass(1000);
  }
  const pulls: number[] = [];
  for (let index = 0; index < 100; index++) {
    news.set(bot, [...(news.get(bot) ?? []), ...transcript(bot, 1, messages + index)]);
    // Kept to compare by identity: a message that arrives must replace the array of lines, and a
    // round in which it did not would time nothing.
    const before = store.snapshot().lines[bot];
    store.handle("session.message", { sessionKey });
    // The answer is on its way: what is left is the page's work.
    await pass(49);
    // The answer takes 50 ms; 49 have passed, so this last one holds its arrival and what the
    // store does with it.
    const began = performance.now();
    await pass(1);
    pulls.push(performance.now() - began);
    if (store.snapshot().lines[bot] === before) throw new Error("the message did not come");
  }
  // Words are given in microseconds, messages in milliseconds.
  return { word: median(words) * 1000, message: median(pulls) };
}

/** What a key costs while that many other chats hold drafts of 500 characters. */
async function typing(bots: number) {
  const { store } = await crowd(bots, 3000);
  // Starts at 1 because the typing goes into the chat of Bot 0. With one Bot the loop does
  // nothing, which gives the figure to compare with.
  for (let index = 1; index < bots; index++) store.draft(botOf(index), "周三出发。".repeat(100));
  const keys = Array.from({ length: 500 }, (_, index) => {
    const began = performance.now();
    store.draft(botOf(0), "字".repeat(index + 1));
    return performance.now() - began;
  });
  return median(keys) * 1000;
}

/**
 * The windows are opened and measured strictly one after the other, so that no timing holds
 * another's work.
 */
async function oneEvent() {
  const small = await events(1, 3000);
  const large = await events(100, 3000);
  return {
    "a streamed word with 1 Bot, µs": small.word,
    "a streamed word with 100 Bots, µs": large.word,
    "a key with 1 Bot, µs": await typing(1),
    "a key with 100 Bots and drafts, µs": await typing(100),
    "a new message behind 3,000 with 1 Bot, ms": small.message,
    "a new message behind 3,000 with 100 Bots, ms": large.message,
  };
}

async function snapshots() {
  const { store, storage, pass } = await crowd(100, 3000);
  const writing = async () => {
    const began = performance.now();
    await pass(1000);
    return performance.now() - began;
  };
  // The first second after loading has the snapshot to write; the next has no change behind it.
  // Its time is the cost of letting a second pass and is taken off the other figures.
  const first = await writing();
  const idle = await writing();
  const again: number[] = [];
  for (let index = 0; index < 15; index++) {
    const bot = botOf(index);
    // The copy holds the same messages in a new array: to the store one chat has changed, while
    // the amount to write stays the same. A different chat is taken in each round.
    store.patch(({ lines }) => ({ lines: { ...lines, [bot]: [...lines[bot]!] } }));
    again.push(await writing());
  }
  return {
    "the first one, ms": first - idle,
    "after a change in one chat, ms": median(again) - idle,
    characters: storage.getItem("halvex.snapshot")?.length ?? 0,
  };
}

/** What one message costs behind so many lines, in a room of three and in a chat with one Bot. */
async function longRoom(count: number) {
  const members = ["甲", "乙", "丙"];
  const gid = "gbench";
  const room = roomId(gid);
  const { store, pass } = await (async () => {
    const { pass, open } = simulate({ start });
    const label = roomLabel({ gid, name: "群", members });
    // With a count of 3,000 there are 6,000 messages. Each member holds the 3,000 questions, under
    // the same ids, and every third answer: index 1 goes to the first member, 3 to the second, 5
    // to the third. That makes 4,000 messages for each of them.
    const said = new Map<string, Record<string, unknown>[]>(
      members.map((member, place) => [
        roomKey(member, gid),
        // Each question reaches all of them, and one of them answers.
        transcript("all", 2 * count).filter(
          ({ role }, index) => role === "user" || Math.floor(index / 2) % members.length === place,
        ),
      ]),
    );
    said.set(keyOf("甲"), transcript("甲", 2 * count));
    const window = await open({
      answers: {
        "agents.list": () => ({ defaultId: "甲", agents: members.map((id) => ({ id, name: id })) }),
        "sessions.list": () => ({
          sessions: members.map((member) => ({ key: roomKey(member, gid), label, updatedAt: 1 })),
        }),
        "chat.history": ({ sessionKey, cursor, limit = 200 }) => {
          const all = said.get(String(sessionKey)) ?? [];
          const end = cursor ? Number(cursor) : all.length;
          const first = Math.max(0, end - Number(limit));
          const sessionInfo = { hasActiveRun: false };
          return {
            messages: all.slice(first, end),
            ...(first > 0 && { olderCursor: `${first}` }),
            sessionInfo,
          };
        },
        "session.reactions.list": () => ({}),
        "/session/bots": () => [],
      },
    });
    await pass(3000);
    return { ...window, pass };
  })();
  const work = async (chat: string) => {
    store.select(chat);
    // Lets the load that selecting sets off finish before the timing begins.
    await pass(1000);
    const opened = performance.now();
    while (store.hasEarlier(chat)) {
      void store.loadEarlier(chat);
      await pass(1000);
    }
    const reading = performance.now() - opened;
    const times: number[] = [];
    for (let index = 0; index < 15; index++) {
      const began = performance.now();
      // Can be awaited without moving the clock, since the answers of this window do not wait.
      await store.load(chat);
      times.push(performance.now() - began);
    }
    return { lines: store.snapshot().lines[chat]?.length ?? 0, reading, again: median(times) };
  };
  const [alone, together] = [await work("甲"), await work(room)];
  return {
    "lines of the chat": alone.lines,
    "lines of the room": together.lines,
    "reading the chat back to its beginning, ms": alone.reading,
    "reading the room back to its beginning, ms": together.reading,
    "reading the chat's end anew, ms": alone.again,
    "reading the room's end anew, ms": together.again,
  };
}

export const cases = [
  { name: "start with 100 Bots", run: starting },
  { name: "the link comes back with 100 Bots", run: returning },
  { name: "one event in one chat", run: oneEvent },
  { name: "snapshot of 100 chats", run: snapshots },
  { name: "a long room", run: () => longRoom(3000) },
];
