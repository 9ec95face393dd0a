/*
 * Drives the whole demo host through its public members, with a clock that the tests move by hand
 * and a Map as storage. Each test opens its own host for a scene, so nothing leaks from one to the
 * next. Answers that depend on simulated delays go through settle, which moves the clock until
 * they arrive; where the moment matters, a test passes time itself.
 */
import { describe, expect, test } from "vitest";
import type { Method } from "../../shared/methods.ts";
import type { Approval, LinkState } from "../../shared/records.ts";
import { demoHost } from "./host.ts";
import { heldClock } from "./world/held-clock.ts";

function open(scene: string, query = "") {
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  const stored = new Map<string, string>();
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  };
  // The page is shared by the host and its reloads: a reload builds a new host on the same storage
  // and clock, so only what was stored survives.
  const page = { address: new URL(`http://here/?demo=${scene}${query}`), storage, clock };
  const host = demoHost(scene, page);
  /** Lets time pass until the answer is there. */
  async function settle<T>(answer: Promise<T>): Promise<T> {
    let open = true;
    const done = answer.finally(() => {
      open = false;
    });
    // Marks a rejection as handled while the loop still runs. The caller gets the same promise
    // below and still sees the error.
    done.catch(() => {});
    // At most 100 rounds of 100 ms, thus ten simulated seconds. An answer that needs longer leaves
    // the await hanging until the test times out.
    for (let round = 0; open && round < 100; round++) {
      clock.pass(100);
      // Timers only resolve promises; the code that awaits them runs in microtasks. Ten turns let
      // such a chain go on and set its next timer before the clock moves again.
      for (let turn = 0; turn < 10; turn++) await Promise.resolve();
    }
    return done;
  }
  return { host, clock, settle, reload: () => demoHost(scene, page) };
}

const scenes =
  "chat empty template form sessions ask pair clip fresh browser approval pairing boot local vault pending update avatars nothing".split(
    " ",
  );

interface Listing {
  agents: { id: string; identity: { name: string; avatar: string } }[];
}

// Walks through the requests in every scene, so a seed that lacks something shows up under the
// name of its scene.
test.each(scenes)("in scene %s a store finds all that it asks for at its start", async (scene) => {
  const { host, settle } = open(scene);
  expect((await host.state()).place).toBe(scene === "update" ? "cloud" : "local");
  // The cast loosens the typed call, so that one helper can take any method with any parameters.
  const call = <T>(method: Method, params?: object) =>
    settle((host.call as (...asked: unknown[]) => Promise<unknown>)(method, params)) as Promise<T>;
  const { agents } = await call<Listing>("agents.list");
  expect(agents).toHaveLength(scene === "empty" ? 1 : 4);
  for (const { id: agentId } of agents) {
    const sessionKey = `agent:${agentId}:main`;
    const chat = { sessionKey, agentId };
    const { messages } = await call<{ messages: unknown[] }>("chat.history", { ...chat, limit: 200 });
    expect(messages.length).toBeGreaterThan(0);
    expect(await call("session.reactions.list", chat)).toHaveProperty("reactions");
    expect(await call("agents.files.get", { agentId, name: "AGENTS.md" })).toHaveProperty("file");
    await call("sessions.messages.subscribe", { key: sessionKey, agentId });
  }
  const { sessions } = await call<{ sessions: object[] }>("sessions.list", { search: "halvex-group" });
  expect(sessions).toHaveLength(3);
  expect(await call("cron.list", { includeDisabled: true })).toHaveProperty("jobs");
  expect(await call("halvex.chat.state", { since: -1 })).toMatchObject({ rev: 0 });
  await call("sessions.subscribe");

  expect(await settle(host.session("/session/bots"))).toContainEqual({ id: "main", primary: true });
  expect(await settle(host.session("/session/layout"))).toMatchObject({ rev: 0 });
  expect(await settle(host.session("/session/status"))).toMatchObject({ runState: "running" });
});

describe("the link", () => {
  // The minute shows that no timer moves these scenes on. The boot scene is not among them, since
  // it turns ready by itself after eight seconds.
  test.each([
    ["chat", "ready"],
    ["pair", "unpaired"],
    ["approval", "approval"],
    ["pairing", "connecting"],
  ])("starts in scene %s as %s and stays so", async (scene, phase) => {
    const { host, clock } = open(scene);
    clock.pass(60_000);
    expect((await host.state()).phase).toBe(phase);
  });

  test("is told of every step of a pairing, until nobody listens", async () => {
    const { host, clock } = open("pair");
    const seen: LinkState["phase"][] = [];
    const stop = host.onState(({ phase }) => seen.push(phase));
    await host.pair("");
    // Exactly the delay that pair() sets before the link is ready.
    clock.pass(2400);
    expect(seen).toEqual(["connecting", "ready"]);
    stop();
    await host.unpair();
    // Unpairing pushes a state as well, so a listener that was still registered would make this
    // three.
    expect(seen).toHaveLength(2);
  });
});

test("what the person allows on this Mac outlives a reload, and a tool can go back to its default", async () => {
  const { host, reload } = open("chat");
  await host.setLocal({ tools: { "shell.run": "never", "notes.add": "ask" }, channels: { shell: true } });
  // Null takes the tool's own entry away and leaves the other tool and the channels as they were.
  await host.setLocal({ tools: { "shell.run": null } });
  expect(await reload().local()).toMatchObject({
    tools: { "notes.add": "ask" },
    channels: { shell: true, mail: false },
  });
  expect((await reload().local()).tools).not.toHaveProperty("shell.run");
});

test("an update is found, fetched and installed", async () => {
  const { host, clock, settle } = open("chat");
  const phases: string[] = [];
  // The download pushes a state for each step of progress; only a change of phase is noted.
  host.onUpdate(({ phase }) => phases.at(-1) !== phase && phases.push(phase));
  await settle(host.checkUpdate());
  // The fetch takes 3.3 seconds on this clock, so four are enough.
  clock.pass(4000);
  expect(phases).toEqual(["checking", "downloading", "ready"]);
  await host.installUpdate();
  expect(await host.update()).toMatchObject({ phase: "latest", version: "0.1.1" });
});

test("a meeting is heard line by line and kept with what was said until its end", async () => {
  const { host, clock } = open("chat");
  const statuses = new Set<string | undefined>();
  host.onMeeting((meeting) => statuses.add(meeting?.status));
  const { id } = await host.meetingStart({ bot: "main" });
  // A second start while a meeting runs gives back the running one.
  expect((await host.meetingStart({})).id).toBe(id);
  clock.pass(12_000);
  expect(await host.meeting()).toMatchObject({ lines: [{}, {}], partial: { me: expect.any(String) } });
  expect(await host.meetingStop()).toMatchObject({ id, lines: [{}, {}] });
  clock.pass(60_000);
  // A set keeps each status once, in the order of its first appearance. The undefined one comes
  // from a push without a meeting.
  expect([...statuses]).toEqual(["starting", "recording", undefined]);
  // The meeting just ended comes first with its two lines, before a seeded one with three.
  expect((await host.meetings()).map(({ count }) => count)).toEqual([2, 3]);
  await host.meetingDelete(id);
  expect(await host.meetingRecord(id)).toBeNull();
});

test("speaking ends with what was heard, also when another window begins to listen", async () => {
  const { host, clock } = open("chat");
  const said: string[] = [];
  const first = await host.dictate("zh-CN");
  host.onDictate(({ id, type, text }) => {
    // Level events are left out, as they tell only of loudness and would bury the order of the
    // others.
    if (type !== "level") said.push(`${id === first ? 1 : 2} ${type} ${text ?? ""}`.trim());
  });
  clock.pass(800);
  const second = await host.dictate("zh-CN");
  clock.pass(300);
  await host.stopDictate(first);
  await host.stopDictate(second);
  clock.pass(5000);
  const whole = "帮我查一下明天东京的天气";
  // The second dictation is ready before the first gives its final text, so events of both
  // interleave and only the id tells them apart.
  expect(said).toEqual(["1 ready", "1 partial 帮我", "2 ready", `1 final ${whole}`, `2 final ${whole}`]);
});

test("an approval is answered once and leaves one mark", async () => {
  const { host, clock } = open("vault");
  const cards: Approval[] = [];
  const outcomes: string[] = [];
  host.onApproval((card) => cards.push(card));
  host.onTrail(({ outcome }) => outcomes.push(outcome));
  clock.pass(900);
  // The vault is seeded with two logins for the same site, v1 and v2, so the card offers a choice.
  expect(cards[0]?.candidates).toHaveLength(2);
  const { id = "" } = cards[0] ?? {};
  await host.decide(id, { decision: "once", choice: "v1" });
  // The card is already answered, so this late denial must leave no second outcome.
  await host.decide(id, { decision: "deny" });
  expect(outcomes).toEqual(["allowed"]);
});

test("what the demo lacks or refuses fails in words that a person can read", async () => {
  // The flag in the address makes the page list answer with 504. That status has no wording of its
  // own, so the reply's text reaches the person.
  const { host, settle } = open("chat", "&pagesfail");
  // The casts get names past the type checker that the host doesn't know.
  await expect(settle(host.call("sessions.teleport" as "agents.list"))).rejects.toThrow(
    "演示里没有 sessions.teleport",
  );
  await expect(settle(host.session("/session/nowhere" as "/session/bots"))).rejects.toThrow(
    "云端还不支持这个操作",
  );
  await expect(settle(host.session("/session/pages"))).rejects.toThrow("云端没有回结果");
});

test("every file of the seeded chats can be opened", async () => {
  const { host, settle } = open("chat");
  for (const [bot, count] of Object.entries({ main: 5, gallery: 1 })) {
    const sessionKey = `agent:${bot}:main`;
    const { artifacts } = (await settle(host.call("artifacts.list", { sessionKey }))) as {
      artifacts: { id: string }[];
    };
    expect(artifacts).toHaveLength(count);
    // Listing alone would not show a missing body, so each file is read as well.
    for (const { id } of artifacts) expect(await settle(host.read(sessionKey, id))).not.toBe("");
  }
  const ref = "media://inbound/白板_1---00000001-aaaa-4bbb-8ccc-000000000001.png";
  // The answer is base64; decoded, it must begin with the PNG signature.
  expect(atob(await settle(host.inbound(ref)))).toMatch(/^\x89PNG/);
});
