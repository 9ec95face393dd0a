/*
 * Folds short sequences of gateway events into a turn with `reduce`, then compares the turn or the
 * line that `face` makes of it. Small helpers build the events, and `fold` hands the turn from one
 * to the next, so an expected time of 8000 points to the eighth event. A turn can also be passed
 * in to start from, as the stage and face cases do. Later tests cover resuming a run, outliving
 * another, the daily seed and the cost of long runs.
 */
import { describe, expect, it, test } from "vitest";
import {
  elapsed,
  type Face,
  face,
  type LiveTurn,
  newTurn,
  nextChange,
  outlives,
  reduce,
  resumed,
  seedOf,
  workingPool,
} from "./live.ts";

const key = "agent:b:main";

type Event = [event: string, data: Record<string, unknown>];

const says = (content: unknown, runId?: string): Event => [
  "chat",
  { state: "delta", message: { role: "assistant", content }, runId },
];
const starts = (toolCallId: string, name: string, args: unknown = {}): Event => [
  "session.tool",
  { data: { phase: "start", toolCallId, name, args } },
];
const ends = (toolCallId: string, more = {}): Event => [
  "agent",
  { stream: "tool", data: { phase: "result", toolCallId, ...more } },
];
const runs = (phase: string, stream = "run_status"): Event => ["agent", { stream, data: { phase } }];

/** Folds the events one after another, a second apart from 1000 on. */
const fold = (events: Event[], first?: LiveTurn): LiveTurn | undefined =>
  events.reduce(
    (turn: LiveTurn | undefined, [event, data], index) => reduce(key, turn, event, data, 1000 * (index + 1)),
    first,
  );

// The card, the reaction, the dispatched call and the call without an id are starts, but
// `toolStep` returns the fresh turn untouched, so `reduce` drops it. The copy of a delivery is
// known by its key alone, even with null in it.
test.each([
  ["a result", ends("c1")],
  ["a stage", runs("retrying")],
  ["a card", starts("c1", "ui__card")],
  ["a reaction", starts("c1", "message", { action: "react" })],
  ["a dispatched call", starts("c1", "dispatch_action", { id: "a:web_search" })],
  ["a call without an id", ["session.tool", { data: { phase: "start", name: "read" } }] as Event],
  ["a copy of a delivery", ["chat", { state: "delta", message: { vezuzidoDeliveryMirror: null } }] as Event],
])("%s begins no turn", (_, event) => {
  expect(fold([event])).toBeUndefined();
});

it("follows a tool step from its start to its end", () => {
  // The second start finds the id already there, and the second end finds the step stopped;
  // otherwise it would set `failed` back to false.
  const turn = fold([
    starts("c1", "read"),
    starts("c1", "read"),
    ends("c1", { isError: true, result: "user_has_control" }),
    ends("c1"),
  ]);
  expect(turn).toMatchObject({ stage: "model", startedAt: 1000 });
  expect(turn?.steps).toEqual([
    {
      id: "c1",
      label: "正在读取文件",
      verb: "reading",
      running: false,
      failed: true,
      note: "你正在操作这个页面",
      at: 1000,
    },
  ]);
});

// Spaces are joined and closing marks removed, then "正在" or just "正" goes in front. The limit of
// 28 applies before that prefix.
test.each([
  [{ text: "  查  资料。。" }, "正在查 资料"],
  [{ text: "在查资料" }, "正在查资料"],
  [{ text: "正在查资料！" }, "正在查资料"],
  [{ text: "字".repeat(40) }, `正在${"字".repeat(28)}`],
])("a Bot's status %j shows as %s", (input, text) => {
  const turn = fold([starts("c1", "dispatch_action", { id: "x:ui__status", args: JSON.stringify(input) })])!;
  expect(face(turn, { now: 1000 })).toMatchObject({ text, kind: "status", mood: "working" });
  // The call now comes bare, with a plain object, yet yields the same cleaned status, so the very
  // same turn returns.
  expect(reduce(key, turn, ...starts("c2", "ui__status", input), 9)).toBe(turn);
});

describe("the text of a reply", () => {
  it("grows, and is held when another message takes its place", () => {
    // "一二" is held first but falls out, as only the last four stay; "[[pass]]" says nothing and
    // isn't held.
    const turn = fold([
      says("一"),
      says("一二"),
      says("三"),
      says("[[pass]]"),
      says("四"),
      says("五"),
      says("六"),
      says("七"),
    ]);
    expect(turn).toMatchObject({ text: "七", held: ["三", "四", "五", "六"], typedAt: 8000, stage: "model" });
    expect(fold([says("一"), says("一二")])).not.toHaveProperty("held");
  });

  it("never shows a mark that is still being written", () => {
    const texts = [
      "好",
      "好[",
      "好[[react:👍",
      "好[[react:👍]]",
      "好[[react:👍]]\n```halvex-fo",
      "好\n```halvex-form\n{",
    ];
    expect(texts.map((_, index) => fold(texts.slice(0, index + 1).map((text) => says(text)))?.text)).toEqual(
      texts.map(() => "好"),
    );
    expect(fold(texts.map((text) => says(text)))).not.toHaveProperty("held");
  });

  it("does not count as typing when it is blank or passes", () => {
    expect(fold([says("[[pass]]")])).toMatchObject({ text: "[[pass]]" });
    expect(face(fold([says("[[pass]]")])!, { now: 1000 }).kind).toBe("generic");
    // The blank text still replaces "一", which is held, but `typedAt` keeps the time of the last
    // real words.
    expect(fold([says("一"), says(" ")])).toMatchObject({ text: "", typedAt: 1000, held: ["一"] });
  });
});

it("takes the first run id and keeps it", () => {
  expect(fold([says("一"), says("一二", "r1"), says("一二三", "r2")])?.runId).toBe("r1");
});

// "constructor" finds no stage because the stages are in a `Map`, not a plain object. The end of a
// compaction counts only while compacting, so that turn stays queued since 0.
test.each([
  [runs("waiting_for_state"), "preparing", 1000],
  [runs("constructor"), "queued", 0],
  [runs("start", "compaction"), "compacting", 1000],
  [runs("end", "compaction"), "queued", 0],
  [runs("model", "lifecycle"), "model", 1000],
])("%j leads to the stage %s", (event, stage, stageAt) => {
  expect(fold([event], newTurn(key, 0, { stage: "queued", stageAt: 0 }))).toMatchObject({ stage, stageAt });
});

describe("the face", () => {
  // A seed of 0.99 picks the last word of both pools: floor(0.99 × 3) is 2 and floor(0.99 × 5) is
  // 4.
  const queued = newTurn(key, 0, { stage: "queued", stageAt: 0, seed: 0.99 });
  const reading = fold([says("一"), starts("c1", "read")], queued)!;

  // `reading` has words from 1000 but a step running since 2000, so it doesn't count as typing. A
  // retry goes before that step. The step of `session_status` has no label, so it only switches
  // the generic words to the working pool.
  it.each([
    ["workers", queued, { workers: ["甲", "乙", "丙"] }, "甲、乙 和 丙 正在工作", "working"],
    ["approval", reading, { approving: true }, "正在等你批准", "waiting"],
    ["typing", fold([says("一")], queued)!, {}, "正在输入…", "typing"],
    ["step", reading, {}, "正在读取文件", "reading"],
    ["stage", fold([runs("retrying")], reading)!, {}, "模型有点忙，正在重试", "thinking"],
    ["generic", queued, {}, "正在整理思路", "thinking"],
    ["generic", fold([starts("c1", "session_status")], queued)!, {}, workingPool[4], "working"],
    ["stage", queued, { now: 2000 }, "正在排队", "thinking"],
  ] satisfies [Face["kind"], LiveTurn, object, string | undefined, Face["mood"]][])(
    "shows %s",
    (kind, turn, context, text, mood) => {
      expect(face(turn, { now: 1999, ...context })).toMatchObject({ kind, text, mood });
    },
  );

  it("changes by itself when a stage takes long", () => {
    // At 2000 the slow stage already shows, so no change is left to wait for; `reading` is at the
    // stage "model", which time alone doesn't alter.
    expect([nextChange(queued, 1999), nextChange(queued, 2000), nextChange(reading, 0)]).toEqual([
      2000,
      undefined,
      undefined,
    ]);
  });

  it.each([
    [59_999, ""],
    [60_000, "1 分钟"],
    [3_600_000, "1 小时"],
    [3_660_000, "1 小时 1 分钟"],
  ])("has shown for %d ms: %s", (now, words) => {
    expect(elapsed({ text: "", mood: "working", kind: "step", since: 0 }, now)).toBe(words);
    expect(elapsed({ text: "", mood: "typing", kind: "typing", since: 0 }, now)).toBe("");
  });
});

it("picks up a run that was under way", () => {
  const run = {
    runId: "B",
    startedAt: 50,
    text: "你好",
    events: [null, { stream: "tool", ts: 70, data: { phase: "start", toolCallId: "c1", name: "read" } }],
  };
  // The current turn follows run "A", so nothing of it is kept and a new one starts at 50. The
  // null event is skipped, and the step takes its time from `ts`, not from 99.
  const fresh = resumed(key, newTurn(key, 0, { runId: "A", text: "旧" }), run, 99);
  expect(fresh).toMatchObject({
    runId: "B",
    startedAt: 50,
    text: "你好",
    typedAt: 99,
    steps: [{ id: "c1", at: 70 }],
  });
  // "别的" doesn't begin with "你好", so the text stays, and replaying the start of c1 adds no second
  // step.
  expect(resumed(key, fresh, { ...run, text: "别的" }, 100)).toMatchObject({
    text: "你好",
    steps: [{ id: "c1" }],
  });
  expect(resumed(key, fresh, { ...run, text: "你好，世界" }, 100)).toMatchObject({ text: "你好，世界" });
  expect(resumed(key, undefined, { runId: 5 }, 1)).toBeUndefined();
  expect(fold([says("你好，世界")], fresh)).not.toHaveProperty("held");
});

// The turn goes on only if the ended run is known, isn't its own, and some other run is active.
test.each([
  ["B", ["A"], true],
  ["A", ["A"], false],
  ["B", [], false],
  [undefined, ["A"], false],
] as const)("after the end of %s with %j active the turn of A goes on: %s", (ended, active, on) => {
  expect(outlives(newTurn(key, 0, { runId: "A" }), ended, active)).toBe(on);
});

it("keeps its generic words for a day", () => {
  const day = 86_400_000;
  expect(seedOf(key, day - 1)).toBe(seedOf(key, 0));
  expect(seedOf(key, day)).not.toBe(seedOf(key, 0));
  // Pins the hash of "a:0" itself, so another way of computing it fails even if it still changes
  // daily.
  expect(seedOf("a", 0)).toBeCloseTo(0.85445, 6);
});

test("a run that goes on for ever gets no slower, and still tells its latest step", () => {
  const calls = Array.from({ length: 20_000 }, (_, index) => starts(`t${index}`, "read", { path: "a" }));
  const before = process.cpuUsage();
  // Of 20,000 starts the last 200 steps stay, t19800 to t19999, so the end still finds its step.
  // Without that bound each start would copy a longer list.
  const turn = fold([...calls, ends("t19999", { isError: true })]);
  // `cpuUsage` counts microseconds, so the limit is three seconds of user CPU time, not of elapsed
  // time.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(3000);
  expect(turn?.steps.at(-1)).toMatchObject({ id: "t19999", failed: true });
});
