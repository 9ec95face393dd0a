import { expect, test } from "vitest";
import type { GatewayEvent } from "../../../shared/records.ts";
import type { WorldOptions } from "./contract.ts";
import { heldClock } from "./held-clock.ts";
import { createWorld } from "./world.ts";

const main = { sessionKey: "agent:main:main", agentId: "main" };

interface Chat {
  state: string;
  message?: { content: string };
}

function begin(more?: Partial<WorldOptions>) {
  const clock = heldClock(Date.UTC(2026, 10, 27, 3));
  const events: GatewayEvent[] = [];
  const world = createWorld({ clock, random: () => 0.5, emit: (event) => events.push(event), ...more });
  const ask = (method: string, params: Record<string, unknown> = {}) =>
    world.request(method, params) as Promise<any>;
  const chats = () => events.filter(({ event }) => event === "chat").map(({ payload }) => payload as Chat);
  return { clock, events, world, ask, chats };
}

test("a message sent twice is answered once, and the answer grows to what the transcript then holds", async () => {
  const { clock, ask, chats } = begin();
  const before = await ask("chat.history", main);
  const send = { ...main, message: "你好", idempotencyKey: "k1" };
  expect(await ask("chat.send", send)).toEqual(await ask("chat.send", send));
  clock.pass(10_000);
  const { kind, messages } = await ask("chat.history", { ...main, cursor: before.deltaCursor });
  expect(kind).toBe("delta");
  expect(messages[0]).toMatchObject({ role: "user", content: "你好", idempotencyKey: "k1" });
  expect(chats().at(-1)?.state).toBe("final");
  expect(chats().at(-2)?.message?.content).toBe(messages.at(-1).content);
});
