/*
 * Checks how a live turn begins, is taken over, and ends, against a simulated gateway whose time
 * moves only as the tests pass it. Turns arise in two ways: send asks the gateway directly, past
 * the window's store, as another device would, while put writes a turn straight into the store.
 * The tests then read the snapshot for the live turn, the settled state, failures and lines.
 */
import { describe, expect, test } from "vitest";
import { record } from "../../../shared/read.ts";
import { type LiveTurn, newTurn } from "../model/live.ts";
import { simulate } from "./testing.ts";

const key = "agent:main:main";
const main = { sessionKey: key, agentId: "main" };

/**
 * The first second lets the window finish opening, so that each test starts from a quiet state.
 */
async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(1000);
  const { store } = window;
  let sent = 0;
  return {
    ...world,
    ...window,
    // A function, because each patch brings a new snapshot.
    live: () => store.snapshot().live[key],
    /** A turn of this window's own. */
    put: (more?: Partial<LiveTurn>) =>
      store.patch({ live: { [key]: newTurn(key, world.clock.now(), more) } }),
    async send(message: string): Promise<string> {
      // The counter gives every message its own key; with a repeated one a message could pass for
      // another attempt at the first.
      const params = { ...main, message, idempotencyKey: `k${sent++}` };
      return String(record(await world.world.request("chat.send", params)).runId);
    },
  };
}

test("a reply that another device asked for shows as it grows, and ends in the chat", async () => {
  const { store, live, send, pass, seat, notices, openNotice, asked } = await begin();
  // Notices are expected only while the person looks elsewhere.
  seat.focused = false;
  await send("你好");
  await pass(2500);
  expect(live()?.text).toMatch(/^收到/);
  await pass(10_000);
  expect(live()).toBeUndefined();
  expect(store.snapshot().settled.main?.ok).toBe(true);
  expect(store.snapshot().lines.main?.at(-1)).toMatchObject({ role: "bot" });
  expect(notices).toEqual([{ title: "知夏", body: expect.stringMatching(/^收到：「你好」。 现在/) }]);
  await send("[halvex-event]");
  await pass(15_000);
  // Still the one from before: the reply to an event message brings no notice.
  expect(notices).toHaveLength(1);
  openNotice();
  expect(asked("quick-open")).toEqual([{ args: ["main"] }]); // its window may be minimised
});

test("no notice tells of a reply that the person reads on another device", async () => {
  const { open, send, pass, seat, notices } = await begin();
  seat.focused = false;
  const other = await open();
  await pass(1000);
  // The second window has the chat open and stands for the other device; the first stays out of
  // focus throughout.
  other.store.select("main");
  for (const words of ["你好", "还有呢", "谢谢"]) {
    await send(words);
    await pass(16_000);
  }
  expect(notices).toEqual([]);
});

test("a reply that ended while the link was down shows all that it did", async () => {
  const { store, live, send, pass, setLink } = await begin();
  await send("你好");
  await pass(1000);
  // The run ends within these ten seconds, so the window hears nothing of it and must get the
  // steps and the answer from the transcript.
  await setLink({ phase: "connecting" });
  await pass(10_000);
  await setLink({ phase: "ready" });
  await pass(1000);
  expect(live()).toBeUndefined();
  const roles = store
    .snapshot()
    .lines.main?.slice(-3)
    .map(({ role }) => role);
  expect(roles).toEqual(["user", "steps", "bot"]);
});

test("a failed run leaves its words until one succeeds", async () => {
  const { store, send, pass, seat, notices } = await begin();
  seat.focused = false;
  await send("模拟出错");
  await pass(5000);
  // The raw words of the failure are kept for the chat, while the notice tells it in plain ones.
  expect(store.snapshot().failures.main?.raw).toMatch(/short break/);
  expect(store.snapshot().settled.main?.ok).toBe(false);
  expect(notices[0]?.body).toBe("没做完：模型那边现在太忙了，等一会儿再试。");
  await send("你好");
  await pass(15_000);
  expect(store.snapshot().failures.main).toBeUndefined();
  expect(store.snapshot().settled.main?.ok).toBe(true);
});

test("the run that waits behind another takes over its turn", async () => {
  const { store, live, put, send, pass } = await begin();
  put();
  const first = await send("第一件事");
  // The turn was put without a run; claiming ties it to the first one.
  store.claim(key, first);
  await pass(1000);
  const second = await send("第二件事");
  const seen = new Set<string | undefined>();
  // At most 300 steps of 100 ms, so a turn that doesn't end fails the test after 30 simulated
  // seconds instead of looping on.
  for (let time = 0; live() && time < 300; time++) {
    seen.add(live()?.runId);
    // The end of the first run must not settle the chat while the second still waits.
    if (live()?.runId === first) expect(store.snapshot().settled.main).toBeUndefined();
    await pass(100);
  }
  // A set keeps the order of insertion, so this also proves that the turn passed from first to
  // second without a moment lacking a run.
  expect([...seen]).toEqual([first, second]);
  expect(store.snapshot().settled.main?.ok).toBe(true);
});

describe("a turn whose end was missed", () => {
  // The two times lie on either side of the grace given to a turn with a known run. A turn without
  // a run id is not ended by such a report, even after a minute.
  test.each([
    [{ runId: "r" }, 2000, true],
    [{ runId: "r" }, 3000, false],
    [{}, 60_000, true],
  ])("%o, reported idle after %i ms, goes on: %s", async (more, ms, goesOn) => {
    const { store, live, put, pass } = await begin();
    put(more);
    await pass(ms);
    store.settle("main", false);
    await pass(100);
    expect(live() !== undefined).toBe(goesOn);
  });

  // The limit lies between 119 and 121 seconds of silence. Beyond it, the turn ends only where the
  // session is listed with no active run and as done; a session missing from the list proves
  // nothing.
  test.each([
    [{ hasActiveRun: false, status: "done" }, 119_000, true],
    [{ hasActiveRun: false, status: "done" }, 121_000, false],
    [{ hasActiveRun: true, status: "done" }, 121_000, true],
    [{ hasActiveRun: false, status: "queued" }, 121_000, true],
    [undefined, 121_000, true],
  ])("its session %o, silent for %i ms, goes on: %s", async (row, ms, goesOn) => {
    const { store, live, put, clock, pass, answers } = await begin();
    answers["sessions.list"] = () => ({ sessions: row ? [{ key, ...row }] : [] });
    // Dates the turn back instead of letting the time pass, so nothing else can happen to it
    // meanwhile.
    put({ startedAt: clock.now() - ms });
    await store.checkLive();
    await pass(0);
    expect(live() !== undefined).toBe(goesOn);
  });

  test("is found out once the link is back", async () => {
    const { live, send, pass, setLink } = await begin();
    await send("你好");
    await pass(1500);
    expect(live()).toBeDefined();
    await setLink({ phase: "connecting" });
    await pass(20_000);
    // Twenty seconds without a link prove nothing about the run, so the turn stays until the
    // gateway can be asked.
    expect(live()).toBeDefined();
    await setLink({ phase: "ready" });
    await pass(1000);
    expect(live()).toBeUndefined();
  });
});

test.each([
  ["nothing", [], "回到一半断了"],
  ["that it has nothing to say", [{ id: "a", role: "assistant", content: "[[pass]]" }], undefined],
])("of a run that ended unheard and left %s, the chat says %o", async (_, answer, raw) => {
  const { store, live, put, pass, answers } = await begin();
  // The transcript is fixed: either the question is its last message, which counts as broken off,
  // or the pass follows, which counts as an answer though it shows no words.
  answers["chat.history"] = () => ({
    messages: [{ id: "q", role: "user", content: "把表做了" }, ...answer],
    hasMore: false,
    sessionInfo: { hasActiveRun: false },
  });
  put({ runId: "r" });
  // Longer than the grace tested above, so that the report of idleness is believed.
  await pass(3000);
  store.settle("main", false);
  await pass(5000);
  expect([live(), store.snapshot().failures.main?.raw]).toEqual([undefined, raw]);
});

test("an answer that was on its way as another device asked ends nothing", async () => {
  const { store, live, send, pass, clock, answers } = await begin();
  // Holds the load back by 300 ms, so that it began before the question and finishes while the
  // reply is under way.
  answers["session.reactions.list"] = () => new Promise((done) => clock.after(300, () => done({})));
  store.load("main");
  await pass(100);
  await send("你好");
  await pass(100);
  expect(live()).toBeDefined();
  // Looks every 20 ms, since a turn that vanished and came back would go unnoticed at the end.
  for (let ms = 0; ms < 600; ms += 20) {
    await pass(20);
    expect(live(), `after ${ms} ms`).toBeDefined();
  }
});

test("a run that goes on began when it did, also by a clock that is ahead of the gateway's", async () => {
  const { store, live, clock, setLink } = await begin();
  await setLink({ ahead: 600_000 });
  // The start is given in the gateway's time: 602 s ago, less the 600 s between the clocks, leaves
  // 2 s.
  store.resume("main", { runId: "r", startedAt: clock.now() - 602_000, text: "" });
  expect(live()?.startedAt).toBe(clock.now() - 2000);
});

test("a face that changes by time alone is seen anew", async () => {
  const { store, live, put, pass } = await begin();
  put({ stage: "queued" });
  const turn = live();
  store.remind(key);
  await pass(1900);
  expect(live()).toBe(turn);
  await pass(200);
  expect(live()).toEqual(turn);
  // Same content in a new object: whoever compares by identity sees a change, though only time has
  // passed. It comes between 1900 and 2100 ms.
  expect(live()).not.toBe(turn);
});
