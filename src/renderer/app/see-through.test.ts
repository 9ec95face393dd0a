import { expect, test } from "vitest";
import { heldClock } from "../demo/world/held-clock.ts";
import { seeThrough } from "./see-through.ts";

test("a change is made again only when nobody heard how the first ended, and the link is back", async () => {
  const clock = heldClock(0);
  let phase = "connecting";
  const tools = { clock, host: { state: async () => ({ phase }) } } as never;
  const tries: string[] = [];
  const change = async () => {
    tries.push(phase);
    if (tries.length === 1) throw new Error("连接断了，没有等到回答");
    return "done";
  };
  const done = seeThrough(tools, change);
  const second = async () => {
    await new Promise(setImmediate);
    clock.pass(1000);
    await new Promise(setImmediate);
  };
  await second();
  expect(tries).toHaveLength(1);
  phase = "ready";
  await second();
  expect(await done).toBe("done");
  const refused = seeThrough(tools, () => Promise.reject(new Error("名字太长了")));
  await expect(refused).rejects.toThrow("名字太长了");
});
