import { expect, test } from "vitest";
import { unread } from "../model/status.ts";
import { runRoutine } from "../routines.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { simulate } from "./testing.ts";

const main = "agent:main:main";

async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(2000);
  return { ...world, ...window, state: () => window.store.snapshot() };
}

test("a Bot hands over before its conversation is cleared", async () => {
  const { store, state, asked, pass } = await begin();
  await store.rewrite("main", state().lines.main!.findLast(({ role }) => role === "user")!.id);
  store.fresh("main");
  await pass(2000);
  expect(asked("sessions.reset")).toEqual([]);
  await pass(20_000);
  expect(asked("sessions.reset")).toEqual([{ key: main, agentId: "main", reason: "new" }]);
  expect(state().lines.main).toEqual([]);
  expect(state().rewriting.main, "nothing is left to go back to").toBe(undefined);
  await store.fresh("digest", false);
  expect(asked("chat.send")).toHaveLength(1);
  expect(state().lines.digest).toEqual([]);
});

test.each([
  ["the person goes on talking", "新的话", ({ store }) => store.send("main", "还有一件事")],
  ["the Bots live elsewhere by then", "换了地方", ({ setLink }) => setLink({ place: "local" })],
] as [string, string, (window: Awaited<ReturnType<typeof begin>>) => Promise<void>][])(
  "no conversation is cleared when %s",
  async (_, reason, meanwhile) => {
    const window = await begin();
    const { store, pass, asked } = window;
    const cleared = expect(store.fresh("main")).rejects.toThrow(reason);
    await pass(1000);
    await meanwhile(window);
    await pass(200_000);
    await cleared;
    expect(asked("sessions.reset")).toEqual([]);
  },
);

test("no conversation is cleared of which the Bot could not note what it needs", async () => {
  const { store, answers, pass, asked, world } = await begin();
  answers["chat.send"] = async (_, real) => {
    const answer = await real();
    await world.request("chat.abort", { sessionKey: main });
    return answer;
  };
  const cleared = expect(store.fresh("main")).rejects.toThrow("没有清空");
  await pass(12_000);
  await cleared;
  expect(asked("sessions.reset")).toEqual([]);
});

test("without a link no conversation is cleared, and nobody waits for it", async () => {
  const { store, setLink, pass, asked } = await begin();
  const cut = expect(store.fresh("main")).rejects.toThrow("没有清空");
  await pass(1000);
  await setLink({ phase: "offline" });
  await pass(5000);
  await cut;
  await expect(store.fresh("main")).rejects.toThrow("还没连上");
  expect(asked("sessions.reset")).toEqual([]);
});

test("whatever a Bot says after its conversation was cleared is unread", async () => {
  const { store, state, pass } = await begin();
  await store.fresh("digest", false);
  await runRoutine(store, "r1");
  await pass(10_000);
  expect(unread(state().lines.digest, state().seen.digest)).toBe(1);
});

test.each([
  ["before the gateway has heard of it", () => new Promise(() => {}), true],
  [
    "before the answer came",
    async (_: unknown, real: () => Promise<unknown>) => {
      await real();
      return new Promise(() => {});
    },
    false,
  ],
])(
  "a conversation whose window ends %s is emptied, or stands there with a word",
  async (_, answer, stands) => {
    const { open, pass } = simulate();
    const storage = memoryStorage();
    const window = await open({ storage, answers: { "sessions.reset": answer } });
    await pass(2000);
    void window.store.fresh("main", false);
    await pass(1000);
    window.close();
    const { store, setLink } = await open({ storage, link: { phase: "connecting" } });
    await pass(150_000);
    await setLink({ phase: "ready" });
    await pass(5000);
    expect(store.snapshot().lines.main!.length > 0).toBe(stands);
    expect(store.snapshot().faults.main?.includes("还是原来的样子") ?? false).toBe(stands);
  },
);
