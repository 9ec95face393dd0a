import { expect, test } from "vitest";
import { heldClock } from "../renderer/demo/world/held-clock.ts";
import { seeingThrough } from "./through.ts";

const lost = "连接断了，没有等到回答";

test.each([
  ["is made again once the link is back", "agents.update", true, "done", 2],
  ["goes to no other gateway", "agents.update", false, lost, 1],
  ["fails when the link stays away", "agents.update", undefined, lost, 1],
  ["that makes another Bot is not made again", "agents.create", true, lost, 1],
  ["that hands over a message is not made again", "chat.send", true, lost, 1],
])("a request whose answer got lost %s", async (_, method, back, end, times) => {
  const clock = heldClock(0);
  const through = seeingThrough(clock);
  let asked = 0;
  const request = async () => {
    if (++asked === 1) throw new Error(lost);
    return "done";
  };
  const outcome = through.ask(method, request).catch((error) => error.message);
  await new Promise(setImmediate);
  if (back === undefined) clock.pass(45_000);
  else through.tell(back);
  expect([await outcome, asked]).toEqual([end, times]);
});
