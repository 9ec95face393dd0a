import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DictationEvent } from "../../../shared/records.ts";
import { createDictating } from "./dictating.ts";
import { createHeard } from "./heard.ts";

type Step = [heard: string, field: string, change?: string];

test.each<[string, string, Step[]]>([
  [
    "goes behind what was typed",
    "先说一下 \n",
    [
      ["帮", "先说一下 帮"],
      ["", "先说一下"],
      ["帮我", "先说一下 帮我"],
    ],
  ],
  ["stands alone in an empty field", "", [["帮我", "帮我"]]],
  [
    "waits for what is typed meanwhile",
    "",
    [
      ["", "", "你好"],
      ["帮我", "你好 帮我"],
    ],
  ],
  [
    "leaves a correction, also when earlier words are heard anew",
    "",
    [
      ["查一下名天", "查一下名天", "查一下后天"],
      ["查一下明天东京", "查一下后天东京"],
      ["查一下，明天东京的天气。", "查一下后天东京的天气。"],
    ],
  ],
  [
    "goes on in a field that was emptied",
    "",
    [
      ["I want two", "I want two", ""],
      ["I want to go", "go"],
    ],
  ],
  [
    "goes on behind what was added",
    "",
    [
      ["I want", "I want", "I want, "],
      ["I want to", "I want, to"],
    ],
  ],
])("what is heard %s", (_, typed, steps) => {
  const put = createHeard(typed);
  let field = typed;
  for (const [heard, expected, change] of steps) {
    field = put(heard, field);
    expect(field).toBe(expected);
    field = change ?? field;
  }
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A field, and a shell that answers when it is told to. */
function begin() {
  const listeners = new Set<(event: DictationEvent) => void>();
  const answers: { give(id: string): void; refuse(error: Error): void }[] = [];
  const world = { field: "", problem: "", stopped: [] as string[], listeners, done: 0 };
  const dictating = createDictating(
    {
      dictate: () => new Promise((give, refuse) => answers.push({ give, refuse })),
      stopDictate: async (id) => void world.stopped.push(id),
      onDictate(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    () => ({
      base: () => world.field,
      write: (text) => (world.field = text),
      fail: (message) => (world.problem = message),
      done: () => world.done++,
    }),
  );
  const tell = (id: string, event: Omit<DictationEvent, "id">) => {
    for (const listener of [...listeners]) listener({ id, ...event });
  };
  const settle = () => vi.advanceTimersByTimeAsync(0);
  const answer = async (id: string) => {
    answers.shift()!.give(id);
    await settle();
  };
  const tap = () => {
    dictating.press.down();
    dictating.press.up();
  };
  return { world, dictating, answers, answer, tell, tap, settle };
}

test("a tap begins and a tap ends, with the last words; what was denied is explained", async () => {
  const { world, dictating, answer, answers, tell, tap, settle } = begin();
  tap();
  await answer("1");
  expect(dictating.get().on).toBe(true);
  tell("1", { type: "partial", text: "帮我" });
  tell("other", { type: "partial", text: "别处" });
  tap();
  expect([world.stopped, dictating.get().on]).toEqual([["1"], true]);
  tell("1", { type: "final", text: "帮我查" });
  expect(world).toMatchObject({ field: "帮我查", done: 1 });
  expect([dictating.get().on, world.listeners.size]).toEqual([false, 0]);

  tap();
  await answer("2");
  tell("2", { type: "partial", text: "一下" });
  tell("2", { type: "error", code: "MIC_DENIED", message: "不让用麦克风" });
  expect(world.field).toBe("帮我查 一下");
  expect(world.problem).toMatch(/^不让用麦克风。在「系统设置/);
  tap();
  answers.shift()!.refuse(new Error("这台电脑上用不了听写"));
  await settle();
  expect([world.problem, dictating.get().on]).toEqual(["这台电脑上用不了听写", false]);
});

test.each<[string, (all: ReturnType<typeof begin>) => void]>([
  ["a second tap", ({ tap }) => tap()],
  ["sending", ({ dictating }) => dictating.drop()],
  ["letting go", ({ dictating }) => dictating.press.up()],
  ["leaving the button", ({ dictating }) => dictating.press.leave()],
])("%s before the shell has answered leaves no microphone on", async (way, end) => {
  const all = begin();
  const holds = /go|button/.test(way);
  if (holds) {
    all.dictating.press.down();
    vi.advanceTimersByTime(350);
    expect(all.dictating.get().held).toBe(true);
  } else all.tap();
  end(all);
  expect(all.world.stopped).toEqual([]);
  await all.answer("1");
  expect(all.world.stopped).toEqual(["1"]);
  expect(all.dictating.get().on).toBe(false);
});

test("what was sent does not come back, and a press that is left begins nothing", async () => {
  const { world, dictating, answer, answers, tell, tap } = begin();
  tap();
  await answer("1");
  tell("1", { type: "partial", text: "发走" });
  dictating.drop();
  world.field = "";
  tell("1", { type: "final", text: "发走了" });
  expect(world).toMatchObject({ field: "", stopped: ["1"], done: 0 });

  dictating.press.down();
  vi.advanceTimersByTime(300);
  dictating.press.leave();
  dictating.press.up();
  vi.advanceTimersByTime(300);
  expect(answers).toEqual([]);
});
