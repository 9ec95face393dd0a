import { expect, test } from "vitest";
import { settled, simulate } from "./testing.ts";

const ids = (bots: readonly { id: string }[]) => bots.map(({ id }) => id);

/** Whatever is asked takes 80 ms; tells how much was under way at most. */
function slowly(pass: (ms: number) => Promise<void>) {
  const waiting: (() => void)[] = [];
  const seen = { most: 0, rounds: 0 };
  return {
    seen,
    answer: (body: unknown) => async () => {
      await new Promise<void>((done) => waiting.push(done));
      return body;
    },
    async run() {
      await settled();
      while (waiting.length > 0) {
        seen.most = Math.max(seen.most, waiting.length);
        seen.rounds++;
        for (const done of waiting.splice(0)) done();
        await pass(80);
      }
    },
  };
}

test("a hundred Bots are brought up to date a few requests at a time, the open chat first", async () => {
  const { open, pass } = simulate();
  const agents = Array.from({ length: 100 }, (_, index) => ({ id: `bot${index}` }));
  const messages = [{ role: "user", content: "在吗", timestamp: 1, __vezuzido: { id: "1" } }];
  const { seen, answer, run } = slowly(pass);
  const { store, asked, setLink } = await open({
    link: { phase: "connecting", place: "cloud" },
    answers: {
      "agents.list": answer({ agents, defaultId: "bot0" }),
      "sessions.list": answer({ sessions: [] }),
      "/session/bots": answer([]),
      "sessions.subscribe": answer({}),
      "sessions.messages.subscribe": answer({}),
      "chat.history": answer({ messages, deltaCursor: "1" }),
      "session.reactions.list": answer({ reactions: {} }),
    },
  });
  store.patch({ selection: "bot70" });
  await setLink({ phase: "ready" });
  await run();
  const read = asked("chat.history").map(({ agentId }) => agentId);
  expect(read[0]).toBe("bot70");
  expect(new Set(read).size).toBe(100);
  expect(read).toHaveLength(100);
  expect(Object.keys(store.snapshot().loaded)).toHaveLength(100);
  expect(seen.most).toBeLessThanOrEqual(7);
});

test("the snapshot stands until the Bots are listed, and goes when it was another place's", async () => {
  const { open, pass } = simulate();
  const { storage, store: before, close } = await open();
  await pass(1000);
  before.select("digest");
  await pass(2000);
  close();

  const again = await open({ storage, link: { phase: "connecting", place: "cloud" } });
  const { selection, bots, lines, listed, defaultId } = again.store.snapshot();
  expect([selection, listed, defaultId]).toEqual(["digest", false, "main"]);
  expect(ids(bots)).toEqual(["main", "analyst", "digest", "gallery", "room:gweekly"]);
  expect(lines.digest?.length).toBeGreaterThan(0);
  expect(again.store.work.rooms.get("gweekly")?.name).toBe("周会小组");
  again.close();

  const moved = await open({ storage, link: { phase: "connecting", place: "local" } });
  expect(moved.store.snapshot()).toMatchObject({ bots: [], lines: {}, selection: undefined });
  await moved.setLink({ phase: "ready" });
  await pass(1000);
  expect(moved.store.snapshot()).toMatchObject({ selection: "main", listed: true });
  const entry = { id: "1", at: 1, title: "运行 ls", command: "shell.run", category: "shell" } as const;
  moved.store.addTrail({ ...entry, outcome: "allowed" });
  await moved.setLink({ phase: "unpaired", reason: "钥匙串没有打开" });
  expect(moved.store.snapshot().trails).toHaveLength(1);
  await moved.setLink({ phase: "unpaired", reason: undefined });
  await pass(2000);
  expect(moved.store.snapshot()).toMatchObject({
    bots: [],
    lines: {},
    loaded: {},
    listed: false,
    trails: [],
  });
  expect([storage.getItem("halvex.snapshot"), storage.getItem("halvex.trail")]).toEqual([null, null]);
});

test("each listing keeps what it could not learn anew, and whatever did not change", async () => {
  const { open, pass } = simulate();
  const { store, answers } = await open();
  await pass(1000);
  const before = store.snapshot().bots;
  answers["sessions.list"] = () => Promise.reject(new Error("断了"));
  await store.refresh();
  expect(store.snapshot().bots).toBe(before);

  delete answers["sessions.list"];
  answers["agents.list"] = async () => ({ agents: "?" });
  await store.refresh();
  expect(store.snapshot().bots).toBe(before);

  answers["agents.list"] = async (_, real) => {
    const { agents } = (await real()) as { agents: { id: string }[] };
    return { agents: agents.filter(({ id }) => id !== "main"), defaultId: "digest" };
  };
  await store.refresh();
  const { bots, selection, defaultId } = store.snapshot();
  expect([selection, defaultId]).toEqual(["digest", "digest"]);
  expect(bots[0]).toBe(before[1]);
  expect(bots.at(-1)).toMatchObject({
    id: "room:gweekly",
    members: ["analyst", "digest"],
    look: before[1]?.look,
  });
});

test.each([
  ["moves to this Mac", { phase: "connecting", place: "local" }],
  ["joins another gateway", { phase: "connecting", pairing: true }],
] as const)(
  "nothing of its Bots stays when the person %s, and nothing goes to the next ones",
  async (_, link) => {
    const { open, pass } = simulate();
    const { store, setLink, asked, storage } = await open();
    await pass(2000);
    store.patch({ rewriting: { main: { leaf: "1" } }, watching: { id: "main", teach: false } });
    await setLink({ phase: "offline" });
    await store.send("main", "给原来的");
    await setLink(link);
    const nothing = { bots: [], lines: {}, listed: false, watching: undefined, rewriting: {} };
    expect(store.snapshot()).toMatchObject(nothing);
    expect(storage.getItem("halvex.snapshot")).toBeNull();
    await setLink({ phase: "ready", pairing: false });
    await pass(5000);
    expect(store.snapshot()).toMatchObject({ listed: true, selection: "main" });
    expect(store.snapshot().lines.main?.at(-1)).toMatchObject({
      text: "给原来的",
      send: { state: "failed" },
    });
    expect(asked("chat.send")).toEqual([]);
  },
);

test("a move that breaks no connection lists the Bots anew", async () => {
  const { open, pass } = simulate();
  const { store, setLink, asked } = await open();
  await pass(2000);
  await setLink({ place: "local" });
  await pass(2000);
  expect(asked("agents.list")).toHaveLength(2);
  expect(store.snapshot()).toMatchObject({ listed: true, selection: "main" });
});

test("a gateway that has just begun is asked for its Bots and their chats until it answers", async () => {
  const { open, pass } = simulate();
  const troubles = { "agents.list": 2, "chat.history": 5 };
  const late = (name: keyof typeof troubles) => (_: unknown, real: () => Promise<unknown>) =>
    troubles[name]-- > 0 ? Promise.reject(new Error("正在启动")) : real();
  const answers = { "agents.list": late("agents.list"), "chat.history": late("chat.history") };
  const { store } = await open({ answers });
  await pass(60_000);
  const { bots, loaded } = store.snapshot();
  expect(bots.length).toBeGreaterThan(0);
  expect(ids(bots).filter((id) => !loaded[id])).toEqual([]);
});

test("a slow cloud service delays no listing, and its primary Bot counts once it is known, for that gateway", async () => {
  const { open, pass } = simulate();
  let tell = (_: unknown) => {};
  const answers = { "/session/bots": () => new Promise((done) => (tell = done)) };
  const { store, setLink } = await open({ answers });
  await pass(2900);
  expect(store.snapshot().listed).toBe(false);
  await pass(200);
  expect(store.snapshot()).toMatchObject({ listed: true, defaultId: "main" });
  tell([{ id: "gone" }, { id: "digest", primary: true }]);
  await pass(4000);
  expect(store.snapshot().defaultId).toBe("digest");

  answers["/session/bots"] = () => Promise.reject(new Error("没有云端"));
  await setLink({ phase: "unpaired" });
  await setLink({ phase: "ready" });
  await pass(4000);
  expect(store.snapshot()).toMatchObject({ listed: true, defaultId: "main" });
});

test("a new Bot with the id of a deleted one begins afresh", async () => {
  const { open, pass } = simulate();
  const { store, asked } = await open();
  const look = { shape: "gem", color: "mint" } as const;
  const id = await store.create("Research", look);
  await store.saveAbout(id, "查资料");
  await store.send(id, "查一下");
  await pass(100);
  expect(store.busy(id)).toBe(true);
  await store.remove(id);
  const { lines, profiles, selection, faults } = store.snapshot();
  expect([lines[id], profiles[id], selection]).toEqual([undefined, undefined, "main"]);
  expect(faults.main ?? "", "the person knows").toBe("");
  await pass(10_000);
  expect(store.busy(id)).toBe(false);
  expect(await store.create("Research", look)).toBe(id);
  await pass(1000);
  expect(store.snapshot().lines[id]).toHaveLength(1);
  expect(asked("sessions.messages.subscribe").filter(({ agentId }) => agentId === id)).toHaveLength(2);
});
