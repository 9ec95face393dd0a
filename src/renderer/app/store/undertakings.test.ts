import { describe, expect, test } from "vitest";
import { record, records } from "../../../shared/read.ts";
import { inletKinds } from "../inlets.ts";
import type { Blueprint } from "../model/template.ts";
import { keysOf, memoryStorage } from "../surroundings/surroundings.ts";
import { type Answer, simulate } from "./testing.ts";

const look = { shape: "gem", color: "mint" } as const;

const template: Blueprint = {
  kind: "halvex-bot-template",
  version: 1,
  name: "早报员",
  look,
  about: "每天做早报",
  files: { "SOUL.md": "话不多" },
  routines: ["早报", "晚报"].map((name) => ({
    name,
    message: `做${name}`,
    schedule: '{"kind":"cron","expr":"0 8 * * *"}',
    outcome: false,
    enabled: true,
  })),
  skills: [],
};

async function begin() {
  const world = simulate();
  const storage = memoryStorage();
  const window = await world.open({ storage });
  await world.pass(2000);
  /** Never heard of again from then on. */
  const stopsAt = (method: string, times = 1) => {
    let left = times;
    window.answers[method] = async (_, real) => {
      if (--left > 0) return real();
      await real();
      return new Promise(() => {});
    };
  };
  const next = async (answers: Record<string, Answer> = {}, later = 0) => {
    await world.pass(1000);
    window.close();
    world.clock.pass(later);
    const heir = await world.open({ storage, answers });
    await world.pass(20_000);
    return {
      ...heir,
      ask: async (method: string, params = {}) => record(await world.world.request(method, params)),
    };
  };
  return { ...world, ...window, stopsAt, next };
}

test.each([
  ["agents.create", 1],
  ["chat.inject", 1],
  ["agents.files.set", 2],
  ["cron.add", 1],
  ["cron.add", 2],
])(
  "a Bot from a template is whole, and there once, though its window ended at %s %i",
  async (method, times) => {
    const { store, stopsAt, next } = await begin();
    stopsAt(method, times);
    store.installTemplate(template);
    const { store: heir, ask } = await next();
    const made = heir.snapshot().bots.filter(({ name }) => name === "早报员");
    expect(made).toHaveLength(1);
    const agentId = made[0]!.id;
    const { jobs } = await ask("cron.list", { agentId, includeDisabled: true });
    expect(records(jobs).map(({ name }) => name)).toEqual(["早报", "晚报"]);
    expect(heir.snapshot().lines[agentId]).toHaveLength(1);
    expect(heir.snapshot().faults[agentId] ?? "").toBe("");
  },
);

test("whoever comes back hours later to a Bot that was half made is told so", async () => {
  const { store, stopsAt, next } = await begin();
  stopsAt("agents.files.set", 2);
  store.installTemplate(template);
  const { store: heir, asked } = await next({}, 3_600_000);
  const made = heir.snapshot().bots.find(({ name }) => name === "早报员")!;
  expect(heir.snapshot().faults[made.id]).toContain("没建完");
  expect(asked("cron.add")).toEqual([]);
});

test("a room gets all of its members, though its window ended with the first", async () => {
  const { store, stopsAt, next } = await begin();
  stopsAt("sessions.create");
  store.createRoom("旅行", ["main", "digest"]);
  const { store: heir, asked } = await next();
  expect(heir.snapshot().bots.filter(({ name }) => name === "旅行")).toMatchObject([
    { members: ["main", "digest"] },
  ]);
  expect(asked("sessions.create").map(({ agentId }) => agentId)).toEqual(["digest"]);
});

test.each([
  ["sessions.patch", "renameRoom", "开店", { name: "开店" }],
  ["sessions.delete", "setRoomMembers", ["main", "analyst"], { members: ["main", "analyst"] }],
] as const)(
  "a room is the same for all of its members, though its window ended at %s",
  async (method, act, to, room) => {
    const { store, stopsAt, next } = await begin();
    const said = store.snapshot().lines["room:gweekly"]!.filter(({ role }) => role === "user").length;
    stopsAt(method);
    (store[act] as (id: string, to: unknown) => void)("room:gweekly", to);
    const { store: heir, ask } = await next();
    expect(heir.room("room:gweekly")).toMatchObject(room);
    const { sessions } = await ask("sessions.list", { search: "halvex-group", limit: 500 });
    const labels = records(sessions).filter(({ key }) => String(key).endsWith("group-gweekly"));
    expect(new Set(labels.map(({ label }) => label)).size).toBe(1);
    const lines = heir.snapshot().lines["room:gweekly"]!;
    expect(said).toBeGreaterThan(0);
    expect(lines.filter(({ role }) => role === "user")).toHaveLength(said);
  },
);

test("who has left a room elsewhere stays out of it, though a window ended as another member joined", async () => {
  const { store, stopsAt, world, pass, next } = await begin();
  await world.request("agents.create", { name: "writer", avatar: "", agentId: "writer" });
  stopsAt("sessions.create");
  store.setRoomMembers("room:gweekly", (now) => [...now, "writer"]);
  await pass(1000);
  await world.request("sessions.delete", { key: "agent:digest:group-gweekly" });
  const { store: heir } = await next();
  expect(heir.room("room:gweekly")?.members.toSorted()).toEqual(["analyst", "main", "writer"]);
});

test("a room is removed for all of its members, though the application ended after the first", async () => {
  const { store, answers, next } = await begin();
  let first = true;
  answers["sessions.delete"] = (_, real) => {
    if (!first) return new Promise(() => {});
    first = false;
    return real();
  };
  store.removeRoom("room:gweekly");
  const { ask } = await next();
  const { sessions } = await ask("sessions.list", { search: "halvex-group", limit: 500 });
  expect(records(sessions).filter(({ key }) => String(key).endsWith("group-gweekly"))).toEqual([]);
});

test("the new main Bot takes the pin of the old one, though its window ended or a listing told first", async () => {
  const { store, answers, next } = await begin();
  store.togglePin("analyst");
  answers["/session/bots/primary"] = async (_, real) => {
    await real();
    await store.refresh();
    return {};
  };
  await store.setPrimary("digest");
  expect(store.pinned()).toEqual(["digest", "analyst"]);
  answers["/session/bots/primary"] = async (_, real) => {
    await real();
    return new Promise(() => {});
  };
  store.setPrimary("main");
  const { store: heir } = await next();
  expect(heir.snapshot().defaultId).toBe("main");
  expect(heir.pinned()).toEqual(["main", "analyst"]);
});

describe("what wants a token is connected though the window ended", () => {
  const typed = { name: "linear", url: "https://mcp.linear.example", token: "secret" };
  const telegram = inletKinds.find(({ id }) => id === "telegram")!;
  const token = `12345:${"a".repeat(35)}`;
  const bot = { id: "main", name: "知夏" };

  test("while the gateway started anew for its token", async () => {
    const { store, pass, next, storage } = await begin();
    store.addServer(typed);
    store.connectInlet(bot, telegram, { bot: token });
    await pass(1000);
    const noted = keysOf(storage).map((key) => storage.getItem(key));
    expect(noted.join()).toContain("CONNECTOR_LINEAR");
    expect(noted.join()).not.toMatch(/secret"|12345:/);
    const { store: heir, ask } = await next();
    const { config } = await ask("config.get");
    expect(config).toMatchObject({
      mcp: { servers: { linear: { headers: { Authorization: `Bearer $\{CONNECTOR_LINEAR}` } } } },
      channels: { telegram: { accounts: { "halvex-main": { botToken: { source: "env" } } } } },
    });
    expect(heir.snapshot().faults).toEqual({});
  });

  test("or else the person is told what is missing", async () => {
    const { store, answers, pass, next } = await begin();
    answers["/session/connectors/secret-linear"] = () => new Promise(() => {});
    store.addServer(typed);
    await pass(1000);
    const { store: heir, asked } = await next();
    expect(heir.snapshot().faults.main).toContain("「linear」上次没加完");
    expect(asked("config.patch")).toEqual([]);
  });
});
