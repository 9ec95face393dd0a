import { expect, test } from "vitest";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { Origins } from "./origins.ts";

const group = "agent:a:telegram:group:-100";
const sessions = [
  { key: "agent:a:subagent:1", parentSessionKey: "agent:a:main" },
  { key: "agent:a:subagent:2", parentSessionKey: "agent:a:dashboard:3" },
  { key: "agent:a:dashboard:3", parentSessionKey: group },
  { key: "agent:a:subagent:4", parentSessionKey: "agent:a:subagent:4" },
  { key: "agent:a:cron:daily" },
  ...Array.from({ length: 30 }, (_, depth) => ({
    key: `agent:a:subagent:deep-${depth}`,
    parentSessionKey: depth === 0 ? group : `agent:a:subagent:deep-${depth - 1}`,
  })),
];

test("a task works for the conversation that began it, and for nobody while the gateway does not tell", async () => {
  const clock = heldClock(0);
  const origins = new Origins(async () => ({ sessions }), clock);
  for (const { key } of [...sessions.toReversed(), { key: "agent:a:hook:mail" }, { key: group }])
    expect(await origins.of(key)).toBe(/:[23]$|deep/.test(key) ? group : key);
  const silent = new Origins(() => new Promise(() => {}), clock).of("agent:a:subagent:1");
  clock.pass(5000);
  await expect(silent).rejects.toThrow();
});
