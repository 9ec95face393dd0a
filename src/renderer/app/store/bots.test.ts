import { expect, test } from "vitest";
import type { Host } from "../../../shared/channels.ts";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createWorld } from "../../demo/world/world.ts";
import type { BotLine } from "../model/lines.ts";
import { newTurn } from "../model/live.ts";
import { createBotCare } from "./bots.ts";
import { createCore } from "./core.ts";
import type { Store } from "./ops.ts";
import { memoryStorage } from "./page.ts";
import { groups } from "./reactions.ts";
import type { StoreState } from "./state.ts";

type Params = Record<string, unknown>;

/** What a Bot has, on the simulated gateway; the rest of the store only notes that it was called. */
function open(fail: (method: string, params: Params) => string | undefined = () => undefined) {
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  let drawn = 0;
  const random = () => {
    drawn = (drawn + 0.618_034) % 1;
    return drawn;
  };
  const world = createWorld({ clock, random, emit() {} });
  const calls: [string, Params][] = [];
  const done: string[] = [];
  const host = {
    async call(method: string, params: Params) {
      calls.push([method, params]);
      const failure = fail(method, params);
      if (failure) throw new Error(failure);
      return world.request(method, params);
    },
    session: async (path: string, init?: object) => (await world.cloud(path, init)).body,
    reconnect: async () => void done.push("reconnect"),
  } as Partial<Host> as Host;
  const empty = { live: {}, faults: {}, drafts: {}, profiles: {}, routines: {}, checkIns: {}, artifacts: {} };
  const bots = ["研究", "研究 2"].map((name) => ({ id: name, name }));
  const state = { ...empty, link: { phase: "ready" }, bots } as unknown as StoreState;
  const core = createCore(
    { host, clock, storage: memoryStorage(), random, uuid: () => "0a1b2c3d-0000" },
    state,
  );
  const note = (name: string) => async (id?: string) => void done.push(`${name} ${id ?? ""}`.trim());
  const others = {
    refresh: note("refresh"),
    select: note("select"),
    prime: note("prime"),
    queueDraft: note("queueDraft"),
    claim: note("claim"),
  };
  const store = Object.assign(core as Store, others, createBotCare(core as Store));
  const made = (method: string) => calls.filter(([name]) => name === method).map(([, params]) => params);
  return { store, world, clock, calls, made, done };
}

const line: BotLine = { role: "bot", id: "l1", text: "周三出发", files: [] };
const look = { shape: "gem", color: "mint" } as const;

test("a draft warms the Bot up, and wakes a resting link", () => {
  const { store, clock, done } = open();
  store.draft("main", "");
  expect(done).toEqual([]);
  store.draft("main", "你");
  expect(done).toEqual(["queueDraft main", "prime main"]);
  expect(store.work.typedAt.get("main")).toBe(clock.now());
  store.patch({ link: { phase: "resting", place: "cloud" } });
  store.draft("main", "你好");
  store.draft("main", "");
  expect(done.slice(2)).toEqual(["queueDraft main", "reconnect", "prime main", "queueDraft main"]);
});

test.each([
  ["研究助理", "bot-0a1b2c"],
  ["Research Bot 2", "research-bot-2"],
  ["- _", "bot-0a1b2c"],
])("a new Bot named %s greets from its own chat", async (name, id) => {
  const { store, world, done } = open();
  expect(await store.create(name, look)).toBe(id);
  expect(done).toEqual(["refresh", `select ${id}`]);
  const { messages } = (await world.request("chat.history", { sessionKey: `agent:${id}:main` })) as {
    messages: unknown[];
  };
  expect(JSON.stringify(messages)).toContain(`我是 ${name}`);
});

test("a Bot that was only half made is listed, so that it can be deleted", async () => {
  const { store, done } = open((method) => (method === "chat.inject" ? "断线了" : undefined));
  await expect(store.create("助理", look)).rejects.toThrow("「助理」没建完（断线了），在左边右键可以删掉它");
  expect(done).toEqual(["refresh"]);
});

test("a published template makes a Bot of another name, with its profile", async () => {
  const { store } = open();
  const { id: source } = await store.installTemplate({
    kind: "halvex-bot-template",
    version: 1,
    name: "研究",
    look,
    about: "查资料",
    files: {},
    routines: [{ name: "早报", message: "写早报", schedule: "?", outcome: false, enabled: true }],
    skills: [],
    starters: ["查一下"],
  });
  store.patch(({ bots }) => ({ bots: [...bots, { id: source, name: "研究 3", look }] }));
  const code = (await store.publishTemplate(source)).split("/").at(-1)!;
  const template = await store.fetchTemplate(code);
  expect(template).toMatchObject({ name: "研究 3", look, about: "查资料", starters: ["查一下"] });
  const { id, problems } = await store.installTemplate({ ...template, name: "研究" });
  expect([id === source, problems]).toEqual([false, []]);
  expect(store.snapshot().profiles[id]).toEqual({ about: "查资料", starters: ["查一下"] });
  await store.saveAbout(id, "写报告");
  expect(store.snapshot().profiles[id]).toEqual({ about: "写报告", starters: ["查一下"] });
  await expect(store.publishTemplate("gone")).rejects.toThrow("找不到这个 Bot");
});

test("what a Bot wrote about itself stays known while it can't be read", async () => {
  let broken = false;
  const { store } = open(() => (broken ? "断线了" : undefined));
  await Promise.all([store.loadProfile("main"), store.loadArtifacts("main"), store.loadRoutines("main")]);
  const { profiles, artifacts, routines } = store.snapshot();
  expect([profiles.main?.about, artifacts.main?.length, routines.main?.length]).toEqual([
    expect.stringContaining("帮我管日程"),
    expect.any(Number),
    2,
  ]);
  broken = true;
  await Promise.all([store.loadProfile("main"), store.loadArtifacts("main"), store.loadRoutines("main")]);
  expect(store.snapshot()).toMatchObject({ profiles, artifacts, routines });
  await expect(store.saveAbout("main", "")).rejects.toThrow("断线了");
});

test("a check-in is made once, then changed and switched off", async () => {
  const { store, made } = open();
  await store.setCheckIn("main", "off");
  expect([made("cron.add"), made("cron.update"), store.snapshot().checkIns.main]).toEqual([[], [], null]);
  await store.setCheckIn("main", "weekly");
  expect(made("cron.add")).toMatchObject([
    {
      agentId: "main",
      schedule: { kind: "cron", expr: "0 9 * * 1", staggerMs: 600_000 },
      sessionTarget: "session:agent:main:main",
      declarationKey: "halvex:checkin:0a1b2c3d-0000",
    },
  ]);
  await store.setCheckIn("main", "weekdays");
  expect(store.snapshot().checkIns.main).toMatchObject({ cadence: "weekdays", hour: 9, minute: 0 });
  await store.setCheckIn("main", "off");
  expect(store.snapshot().checkIns.main).toMatchObject({ cadence: "off", enabled: false });
});

test("a routine is switched, run and removed", async () => {
  const { store, clock, made } = open();
  await store.toggleRoutine("main", "r2", false);
  const shown = () => store.snapshot().routines.main?.map(({ id, enabled }) => [id, enabled]);
  expect(shown()).toEqual([
    ["r2", false],
    ["r3", false],
  ]);
  await store.runRoutine("main", "r2");
  const listings = made("cron.list").length;
  clock.pass(1500);
  expect(made("cron.list")).toHaveLength(listings + 1);
  await store.removeRoutine("main", "r3");
  expect(shown()).toEqual([["r2", false]]);
  expect(await store.routineRuns("r1")).toHaveLength(2);
});

test("a reaction reaches the gateway and the Bot; taking it back is no message", async () => {
  const { store, made } = open();
  const shown = () => groups("main|l1").map(({ emoji, mine }) => [emoji, mine]);
  await store.react("main", line, "👍");
  expect([shown(), Object.keys(store.snapshot().live)]).toEqual([[["👍", true]], ["agent:main:main"]]);
  expect(made("chat.send")).toMatchObject([{ message: expect.stringMatching(/👍 id=l1 .*周三出发/) }]);
  await store.react("main", line, "👍");
  await store.react("main", line);
  expect([shown(), made("chat.send").length]).toEqual([[], 1]);
  expect(made("session.reactions.set")).toMatchObject([{ emoji: "👍" }, { emoji: "👍", remove: true }]);
});

test("the last of several quick reactions stands", async () => {
  const { store, made } = open();
  const turn = newTurn("", 0);
  store.patch({ live: { "agent:main:main": turn } });
  const quick = { ...line, id: "l2", reaction: "👀" };
  await Promise.all(["👍", "🎉"].map((emoji) => store.react("main", quick, emoji)));
  expect(groups("main|l2").map(({ emoji }) => emoji)).toEqual(["🎉"]);
  expect(made("session.reactions.set").map(({ emoji, remove }) => [emoji, remove === true])).toEqual([
    ["👀", true],
    ["👍", false],
    ["👍", true],
    ["🎉", false],
  ]);
  expect(made("chat.send")).toHaveLength(1);
  expect(store.snapshot().live["agent:main:main"]).toBe(turn);
});

test("a reaction that fails is taken back as far as the gateway holds it", async () => {
  const { store, made } = open((method, { emoji }) =>
    method === "chat.send" || emoji === "👎" ? "断线了" : undefined,
  );
  const other = { ...line, id: "l3" };
  await store.react("main", other, "👍");
  const { faults, live } = store.snapshot();
  expect([faults, live]).toEqual([{ main: "断线了" }, {}]);
  await store.react("main", other, "👎");
  expect(groups("main|l3")).toEqual([]);
  expect(store.snapshot().faults.main).toBe("表情没点上：断线了");
  expect(made("chat.send")).toHaveLength(1);
});
