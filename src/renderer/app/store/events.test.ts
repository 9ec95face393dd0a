/*
 * Hands gateway events to the store of a simulated window and checks what they change: approvals,
 * the number of listings, live turns, faults and reactions. Events go straight to store.handle,
 * and time is let pass where an effect comes later. Some tests first put cards, lines, runs or
 * waiting replies into the store by hand, as handle looks these up.
 */
import { expect, test } from "vitest";
import type { Approval, GatewayEvent } from "../../../shared/records.ts";
import { newTurn } from "../model/live.ts";
import { tellingOf } from "../model/telling.ts";
import { reactionKey, summaries } from "../surroundings/reactions.ts";
import { simulate } from "./testing.ts";

/**
 * The main chat of the Bot "main", and below it the session in which "analyst" sits in room
 * "gweekly".
 */
const key = "agent:main:main";
const seat = "agent:analyst:group-gweekly";

async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(1000);
  const { store, asked } = window;
  // The state is a function, since each check needs the snapshot of that moment. The listings are
  // counted from the opening of the window, so tests subtract the number they began with.
  return { ...world, ...window, state: () => store.snapshot(), listings: () => asked("agents.list").length };
}

test("an approval goes once it is answered, and is refused when its reply is stopped, whoever asked for it", async () => {
  const { store, state, asked } = await begin();
  // Only card 3 belongs to a session. The others can go by their id alone.
  const card = (id: string) => ({ id, expiresAt: 1, ...(id === "3" && { sessionKey: seat }) }) as Approval;
  store.patch({ approvals: ["exec:1", "plugin:1", "1", "2", "3"].map(card) });
  // The id comes as a number here and becomes "exec:1" with its prefix. The next two events name
  // the same 1, yet each may take only its own card.
  store.handle("exec.approval.resolved", { id: 1 });
  store.handle("plugin.approval.resolved", { id: "1" });
  store.handle("host.approval.settled", { id: "1" });
  // No card belongs to this session, so stopping it must leave 2 and 3 alone.
  store.handle("chat", { sessionKey: key, state: "aborted" });
  expect(state().approvals.map(({ id }) => id)).toEqual(["2", "3"]);
  store.handle("chat", { sessionKey: seat, state: "aborted" });
  expect(state().approvals.map(({ id }) => id)).toEqual(["2"]);
  expect(asked("decide")).toEqual([{ args: ["3", { decision: "deny" }] }]);
});

// The number is how many listings five equal events may cause. A Bot's main chat that is deleted
// asks for one, whereas deleting another session of the same Bot does not.
test.each<[GatewayEvent["event"], object | undefined, number]>([
  ["agent.identity.changed", { agentId: "main" }, 1],
  ["sessions.changed", { agentId: "stranger" }, 1],
  ["sessions.changed", { sessionKey: key, reason: "delete" }, 1],
  ["sessions.changed", { sessionKey: seat, reason: "create" }, 1],
  ["sessions.changed", { sessionKey: key, reason: "update" }, 0],
  ["sessions.changed", { sessionKey: `agent:main:dashboard:${crypto.randomUUID()}`, reason: "delete" }, 0],
  ["host.compact", undefined, 0],
])("%s %o, told again and again, gives %i listing", async (event, payload, count) => {
  const { store, listings, pass } = await begin();
  const before = listings();
  // Told without a pause, the five must be gathered into one listing.
  for (let time = 0; time < 5; time++) store.handle(event, payload);
  await pass(2000);
  expect(listings() - before).toBe(count);
});

test("a chat that is begun afresh in one window is empty in the others", async () => {
  const { state, open, pass } = await begin();
  const { store } = await open();
  await store.fresh("main", false);
  await pass(1000);
  expect(state().lines.main).toEqual([]);
});

test("an event that names only its run reaches the chat once the run is known", async () => {
  const { store, state } = await begin();
  const delta = { runId: "r", state: "delta", message: "好" };
  store.handle("chat", delta);
  // The run is not known yet, so the event is dropped rather than kept for later. The same event
  // is therefore handed over again below.
  expect(state().live[key]).toBeUndefined();
  store.work.runs.set("r", key);
  store.handle("chat", delta);
  expect(state().live[key]).toMatchObject({ text: "好", runId: "r" });
});

test("a room made by a Bot is listed, and its reply goes on", async () => {
  const { store, state, listings, pass } = await begin();
  const before = listings();
  const made = { name: "ui__group", toolCallId: "t" };
  // A tool's step needs a live turn to be added to, so one is begun by hand.
  store.patch({ live: { [key]: newTurn(key, 0) } });
  store.handle("session.tool", { sessionKey: key, data: { ...made, phase: "start" } });
  store.handle("session.tool", { sessionKey: key, data: { ...made, phase: "result" } });
  await pass(100);
  // Start and result carry the same call id: together they give one listing and one step.
  expect(listings() - before).toBe(1);
  expect(state().live[key]?.steps).toHaveLength(1);
});

test("what a member's run comes to is the room's", async () => {
  const { store, state } = await begin();
  let replied = 0;
  // One reply is being waited for. The first failure uses up that place, so the second, equal one
  // must not call the listener again.
  store.work.waiting.set(seat, [new Set([() => void replied++])]);
  const failed = { sessionKey: seat, state: "error", errorMessage: "LLM request timed out." };
  store.handle("chat", failed);
  store.handle("chat", failed);
  expect(replied).toBe(1);
  // A second member fails, and the room's one fault now names both.
  store.handle("chat", { ...failed, sessionKey: "agent:digest:group-gweekly" });
  expect(state().faults["room:gweekly"]).toMatch(
    /^阿衡、小满没有回答。等了太久没有回应。.*可以 @ 一下再说一次。$/,
  );
  store.handle("chat", { ...failed, errorMessage: "insufficient_quota" });
  expect(state().faults["room:gweekly"]).toMatch(/没有回答。这周的积分用完了。$/);
  // The failure of a member is told as the room's fault and leaves the failures of the state
  // empty.
  expect(state().failures).toEqual({});
  // Nobody was there.
  const told = () => tellingOf(state(), "room:gweekly").stuck;
  expect(told()).toMatchObject({ why: "failed", text: state().faults["room:gweekly"] });
  // Selecting the room counts as having seen it, so it is no longer told as stuck.
  store.select("room:gweekly");
  expect(told()).toBeUndefined();
});

test("in a room a Bot's line shows its new reactions, the person's line those of every member", async () => {
  const { store } = await begin();
  const room = "room:gweekly";
  store.patch({
    lines: {
      [room]: [
        { id: "mine", role: "user", text: "", files: [] },
        { id: "analyst-1", role: "bot", text: "", files: [] },
      ],
    },
  });
  // Ties a message in the member's transcript to a line of the room, reports its reactions, and
  // returns what that line then shows, such as "👍2".
  const tell = (member: string, message: string, line: string, ...emojis: string[]) => {
    const sessionKey = `agent:${member}:group-gweekly`;
    store.work.roomLines.set(`${sessionKey}|${message}`, line);
    const by = line === "mine" ? `agent:${member}` : "owner";
    const reactions = emojis.map((emoji) => ({ emoji, count: 1, identities: [{ id: by }] }));
    store.handle("session.reaction", { sessionKey, messageId: message, reactions });
    return summaries(reactionKey(room, line)).map(({ emoji, count }) => `${emoji}${count}`);
  };
  expect(tell("analyst", "1", "analyst-1", "👍")).toEqual(["👍1"]);
  // On a Bot's line the new report replaces the old one, so 👍 is gone.
  expect(tell("analyst", "1", "analyst-1", "🎉")).toEqual(["🎉1"]);
  expect(tell("analyst", "2", "mine", "👍")).toEqual(["👍1"]);
  // On the person's line the members add up: 👍 from analyst and digest makes two, 👀 from digest
  // one. The empty report of analyst after this takes away only its own 👍.
  expect(tell("digest", "2", "mine", "👍", "👀")).toEqual(["👍2", "👀1"]);
  expect(tell("analyst", "2", "mine")).toEqual(["👍1", "👀1"]);
  // No line of the room has this id, so nothing is noted for it.
  expect(tell("analyst", "3", "nowhere", "👍")).toEqual([]);
});
