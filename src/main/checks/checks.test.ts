/*
 * Runs the self-checks against a simulated gateway on a held clock and judges them by what they
 * log and send. The world and the check feed each other: calls go to the world, and its events go
 * back to check.hear.
 */
import { expect, test } from "vitest";
import { roomLabel } from "../../renderer/app/model/rooms.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { createWorld } from "../../renderer/demo/world/world.ts";
import { createSelfCheck } from "./selfcheck.ts";

/** Runs a check against the simulated gateway until it has said its last line. */
async function run(name: string, last: RegExp, { refuse = "", room = undefined as string | undefined } = {}) {
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  const lines: string[] = [];
  const sent: string[] = [];
  // The arrow looks up check only when an event comes, so it may name a constant declared below.
  // An event during createWorld itself would throw.
  const world = createWorld({ clock, random: () => 0.4, emit: (event) => check.hear(event) });
  const check = createSelfCheck({
    environment: { HALVEX_SELFTEST: name, HALVEX_ROOM_TEXT: room },
    clock,
    async call(method, ...[params]) {
      // Refused before it is noted, so a refused chat.send doesn't count as sent.
      if (method === refuse) throw new Error("refused");
      if (method === "chat.send") sent.push((params as { message: string }).message);
      return (await world.request(method, { ...params })) as never;
    },
    log: (line) => lines.push(line),
    watch: () => ({ start: async () => {}, stop() {} }),
    showQuick: () => lines.push("quick"),
    checks: () => import("./checks.ts"),
  });
  // Counted before the leftover is planted, so an equal count at the end proves that the leftover
  // went too, not just the check's own chats.
  const before = await sessions();
  // An earlier check was interrupted.
  const left = { key: "agent:main:group-left", agentId: "main" };
  // The group check's leftover carries the name a room has after its renaming; the others carry
  // the label of the checks' own chats.
  const label = name === "group" ? roomLabel({ name: "自检群2", members: ["main"] }) : "halvex-selftest";
  if (/^(group|room|react|card)$/.test(name)) await world.request("sessions.create", { ...left, label });
  async function sessions() {
    const { sessions } = (await world.request("sessions.list", {})) as { sessions: unknown[] };
    return sessions.length;
  }
  // Going online twice must still run the check once.
  check.online();
  check.online();
  await expect
    .poll(
      () => {
        // Each poll moves the held clock on by a second, so the settling time and longer waits
        // cost hardly any real time.
        clock.pass(1000);
        return lines.at(-1);
      },
      { interval: 1, timeout: 10_000 },
    )
    .toMatch(last);
  expect(await sessions()).toBe(before);
  return { sent, told: lines.join("\n") };
}

test("whoever reacts to an answer, asks for cards or opens a room sees what the Bots make of it", async () => {
  const react = await run("react", /cleaned/);
  // One question and two reactions.
  expect(react.sent).toHaveLength(3);
  expect(react.told).toMatch(/^\[reactcheck\] answer \{"id":"[^"]+","text":"[^"]+"\}$/m);
  expect(react.told).toMatch(/^\[reactcheck\] 👎 shown \["user:用一句话/m);

  expect((await run("card", /cleaned/)).told).toMatch(/^\[cardcheck\] calls \[.*\] \["user","assistant"/m);

  const { sent, told } = await run("room", /cleaned/, { room: "谁来？" });
  // Two messages, each sent to two Bots.
  expect(sent).toHaveLength(4);
  expect(told).toMatch(/^\[roomcheck\] reply 谁来？ \S+ \d+s \S/m);
  expect(told).toMatch(/^\[roomcheck\] merged \["用户：谁来？"/m);
});

test("a check ends and cleans up, whatever the gateway refuses", async () => {
  const { told } = await run("react", /cleaned/, { refuse: "chat.send" });
  expect(told).toBe("[reactcheck] failed refused\n[reactcheck] cleaned");
  // The group check carries on after a refused step, so its search still succeeds.
  expect((await run("group", /delete/, { refuse: "sessions.create" })).told).toMatch(
    /^\[groupcheck\] create failed refused\n\[groupcheck\] list search ok/,
  );
  expect(await run("quick", /quick/)).toEqual({ sent: [], told: "quick" });
  // This text names no check, so it would go out as a message, but finding the first Bot already
  // fails.
  expect((await run("你好", /./, { refuse: "agents.list" })).told).toMatch(/^\[selftest\] failed .*refused$/);
});
