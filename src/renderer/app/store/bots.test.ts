import { expect, test } from "vitest";
import { connectInlet, inletKinds, loadInlets } from "../inlets.ts";
import type { BotLine } from "../model/lines.ts";
import { checkInOf } from "../model/routines.ts";
import { setCheckIn } from "../routines.ts";
import { groups } from "../surroundings/reactions.ts";
import { type Answer, simulate } from "./testing.ts";

async function enter(answers: Record<string, Answer> = {}) {
  const { clock, pass, open } = simulate();
  return { clock, pass, ...(await open({ answers })) };
}

const broken = () => {
  throw new Error("断线了");
};

const line: BotLine = { role: "bot", id: "l1", text: "周三出发", files: [] };
const look = { shape: "gem", color: "mint" } as const;

test("a draft warms the Bot up, and wakes a resting link", async () => {
  const { store, asked, setLink } = await enter();
  store.draft("main", "");
  expect(asked("halvex.warm")).toEqual([]);
  store.draft("main", "你");
  expect(asked("halvex.warm")).toEqual([{ sessionKey: "agent:main:main" }]);
  await setLink({ phase: "resting" });
  store.draft("main", "");
  expect(asked("reconnect")).toEqual([]);
  store.draft("main", "你好");
  expect(asked("reconnect")).toHaveLength(1);
});

test.each([
  ["研究助理", /^bot-[\da-f]{6}$/],
  ["Research Bot 2", /^research-bot-2$/],
  ["- _", /^bot-[\da-f]{6}$/],
])("a new Bot named %s greets from its own chat", async (name, id) => {
  const { store, pass } = await enter();
  const { selection: open } = store.snapshot();
  const made = await store.create(name, look);
  expect(made).toMatch(id);
  // Whoever asked for it goes there, if they still wait for it.
  expect(store.snapshot().selection).toBe(open);
  store.select(made);
  await pass(0);
  expect(store.snapshot().lines[made]).toMatchObject([{ role: "bot", text: expect.stringContaining(name) }]);
});

test("a Bot whose making was heard of by nobody is there once, and greets", async () => {
  const { store, setLink, pass, answers } = await enter();
  answers["agents.create"] = async (_, real) => {
    await real();
    await setLink({ phase: "connecting" });
    throw new Error("连接断了，没有等到回答");
  };
  const made = store.create("助理", look);
  await pass(3000);
  await setLink({ phase: "ready" });
  await pass(3000);
  const { bots, lines } = store.snapshot();
  expect(bots.filter(({ name }) => name === "助理")).toHaveLength(1);
  expect(lines[await made]).toHaveLength(1);
  answers["agents.create"] = broken;
  await expect(store.create("助理二", look)).rejects.toThrow("断线了");
});

test("a Bot that was only half made is listed, so that it can be deleted", async () => {
  const { store } = await enter({ "chat.inject": broken });
  await expect(store.create("助理", look)).rejects.toThrow("「助理」没建完（断线了），在左边右键可以删掉它");
  expect(store.snapshot().bots).toContainEqual(expect.objectContaining({ name: "助理" }));
});

test("a Bot goes only once it neither reports nor answers elsewhere", async () => {
  const { store, pass, answers } = await enter({
    /** Some routines name no more than the session that they run in. */
    async "cron.list"(params, real) {
      const { jobs } = (await real(params)) as { jobs: object[] };
      return { jobs: jobs.map((job) => ({ ...job, agentId: undefined })) };
    },
  });
  const { host } = store;
  await setCheckIn(store, "digest", "daily");
  const bot = { id: "digest", name: "小满" };
  void connectInlet(store, "cloud", bot, inletKinds[1]!, { bot: `12345:${"a".repeat(35)}` });
  await pass(10_000);
  const left = async () => [
    checkInOf(await host.call("cron.list", { includeDisabled: true }), "digest"),
    (await loadInlets(host, "digest")).status.telegram,
    store.snapshot().bots.some(({ id }) => id === "digest"),
  ];
  expect(await left()).toMatchObject([{ enabled: true }, { enabled: true }, true]);
  answers["cron.remove"] = broken;
  await expect(store.remove("digest")).rejects.toThrow("断线了");
  expect(await left()).toMatchObject([{ enabled: true }, { enabled: true }, true]);
  delete answers["cron.remove"];
  answers["agents.delete"] = broken;
  await expect(store.remove("digest")).rejects.toThrow(/^断线了。.*「主动汇报」、Telegram/);
  expect(await left()).toEqual([null, undefined, true]);
  delete answers["agents.delete"];
  await store.remove("digest");
  expect(await left()).toEqual([null, undefined, false]);
});

test("a published template makes a Bot of another name, with its profile", async () => {
  const { store } = await enter();
  const { id: source, problems } = await store.installTemplate({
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
  expect(problems).toEqual(["例行「早报」的时间读不出来"]);
  const code = (await store.publishTemplate(await store.templateOf(source))).split("/").at(-1)!;
  const template = await store.fetchTemplate(code);
  expect(template).toMatchObject({ name: "研究", look, about: "查资料", starters: ["查一下"] });
  const { id } = await store.installTemplate(template);
  const third = await store.installTemplate(template);
  const { bots, profiles } = store.snapshot();
  expect(bots.filter(({ name }) => name.startsWith("研究")).map((bot) => [bot.id, bot.name])).toEqual([
    [source, "研究"],
    [id, "研究 2"],
    [third.id, "研究 3"],
  ]);
  expect(profiles[id]).toEqual({ about: "查资料", starters: ["查一下"] });
  await store.saveAbout(id, "写报告");
  expect(store.snapshot().profiles[id]).toEqual({ about: "写报告", starters: ["查一下"] });
  await expect(store.templateOf("gone")).rejects.toThrow("找不到这个 Bot");
});

test("a Bot's job stays known while it can't be read", async () => {
  const { store, answers } = await enter();
  await store.loadProfile("main");
  const { profiles } = store.snapshot();
  expect(profiles.main?.about).toContain("帮我管日程");
  answers["agents.files.get"] = broken;
  await store.loadProfile("main");
  expect(store.snapshot().profiles).toEqual(profiles);
  await expect(store.saveAbout("main", "")).rejects.toThrow("断线了");
});

test("a reaction reaches the gateway and the Bot; taking it back is no message", async () => {
  const { store, asked } = await enter();
  const shown = () => groups("main|l1").map(({ emoji, mine }) => [emoji, mine]);
  await store.react("main", line, "👍");
  expect([shown(), store.busy("main")]).toEqual([[["👍", true]], true]);
  expect(asked("chat.send")).toMatchObject([{ message: expect.stringMatching(/👍 id=l1 .*周三出发/) }]);
  await store.react("main", line, "👍");
  await store.react("main", line);
  expect([shown(), asked("chat.send").length]).toEqual([[], 1]);
  expect(asked("session.reactions.set")).toMatchObject([{ emoji: "👍" }, { emoji: "👍", remove: true }]);
});

test("the last of several quick reactions stands, and the reply at work goes on", async () => {
  const { store, asked, pass } = await enter();
  await store.send("main", "你好");
  await pass(1000);
  const turn = store.turn("agent:main:main");
  const quick = { ...line, id: "l2" };
  await Promise.all(["👍", "🎉"].map((emoji) => store.react("main", quick, emoji)));
  expect(groups("main|l2").map(({ emoji }) => emoji)).toEqual(["🎉"]);
  expect(asked("session.reactions.set").map(({ emoji, remove }) => [emoji, remove === true])).toEqual([
    ["👍", false],
    ["👍", true],
    ["🎉", false],
  ]);
  expect(asked("chat.send")).toHaveLength(2);
  expect(store.turn("agent:main:main").startedAt).toBe(turn.startedAt);
});

test("a reaction that fails is taken back as far as the gateway holds it", async () => {
  const { store } = await enter({
    "chat.send": broken,
    "session.reactions.set": ({ emoji }, real) => (emoji === "👎" ? broken() : real()),
  });
  const other = { ...line, id: "l3" };
  await store.react("main", other, "👍");
  expect([store.snapshot().faults.main, store.busy("main")]).toEqual(["断线了", false]);
  await store.react("main", other, "👎");
  expect([groups("main|l3"), store.snapshot().faults.main]).toEqual([[], "表情没点上：断线了"]);
  store.react("main", other, "👍");
  expect(store.snapshot().faults.main).toBe("");
});

test("a member that hears of a reaction can be asked meanwhile, and every window shows its answer", async () => {
  const { pass, open } = simulate();
  const [here, there] = [await open(), await open()];
  await pass(1000);
  const room = "room:gweekly";
  const lines = () => here.store.snapshot().lines[room] ?? [];
  const workers = () => here.store.snapshot().live[`agent:${room}:main`]?.workers;
  here.store.react(room, lines().find((one) => one.role === "bot")!, "👍");
  await pass(100);
  here.store.send(room, "@知夏 继续");
  await pass(100);
  expect(workers()).toEqual(["main"]);
  await pass(20_000);
  expect([workers(), here.store.snapshot().faults[room]]).toEqual([undefined, ""]);
  expect(lines().slice(-2)).toMatchObject([{ text: "@知夏 继续" }, { role: "bot", speaker: "main" }]);
  expect(there.store.snapshot().lines[room]).toEqual(lines());
});
