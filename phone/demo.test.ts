/*
 * Checks the phone's simulated host from outside: what its agents reply to messages, and which
 * approval cards wait in a scene. Each case opens a fresh host on a held clock, makes its call or
 * subscribes, and then moves time by hand, so no test waits for real seconds.
 */
import { expect, test } from "vitest";
import { heldClock } from "../src/renderer/demo/world/held-clock.ts";
import type { Approval } from "../src/shared/records.ts";
import { phoneDemo } from "./demo.ts";
import { envelope, reactionMessage } from "./model/messages.ts";

function open(scene: string) {
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  const storage = { getItem: () => null, setItem() {} };
  const host = phoneDemo(scene, { address: new URL("http://here/"), storage, clock });
  /** Lets so many seconds pass. */
  async function pass(seconds: number) {
    // Moves in tenths, with ten microtask turns after each, so that promises settled by one timer
    // can set the next before time goes on.
    for (let tenth = 0; tenth < seconds * 10; tenth++) {
      clock.pass(100);
      for (let turn = 0; turn < 10; turn++) await Promise.resolve();
    }
  }
  return { host, pass };
}

const room = { gid: "gweekly", name: "周会小组", members: ["main", "analyst", "digest"] };
const inRoom = (me: string, text: string) => envelope({ text, room, me, names: {}, context: [] });

test.each([
  ["agent:main:main", "谢谢，模拟出错", "收到：「谢谢，模拟出错」。\n\n这是演示模式"],
  ["agent:main:main", reactionMessage("👎", "main-1", "好"), "哪里不合适？跟我说，我来改。"],
  ["agent:analyst:group-gweekly", inRoom("analyst", "早"), "数据这块我来，「早」"],
  ["agent:digest:group-gweekly", inRoom("digest", "早"), "[[pass]]"],
])("%s answers a phone's message", async (sessionKey, message, answer) => {
  const { host, pass } = open("empty-handed");
  const agentId = sessionKey.split(":")[1]!;
  void host.call("chat.send", { sessionKey, agentId, message, idempotencyKey: "k" });
  await pass(15);
  // The promise is taken first and awaited only after time has moved, since an answer that waits
  // for the held clock could not come otherwise.
  const history = host.call("chat.history", { sessionKey, agentId, limit: 5 });
  await pass(1);
  // Both sides are compared as JSON, where a line break is written \n; the slice takes off the
  // quotes around the answer.
  expect(JSON.stringify(await history)).toContain(JSON.stringify(answer).slice(1, -1));
});

test.each([
  ["chat", "ap-g"],
  ["local", "ap1"],
  ["vault", "ap2"],
  ["ask", ""],
])("in scene %s the card %s waits", async (scene, wanted) => {
  const { host, pass } = open(scene);
  const cards: Approval[] = [];
  host.onApproval((card) => cards.push(card));
  await pass(1);
  // An empty string means no card at all; a second card would show up after a comma.
  expect(cards.map(({ id }) => id).join()).toBe(wanted);
});
