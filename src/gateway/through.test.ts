import { expect, test } from "vitest";
import { heldClock } from "../renderer/demo/world/held-clock.ts";
import { seeingThrough, seenThrough } from "./through.ts";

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

const away = "连不上云端：没有回应";

test.each([
  ["a setting", "POST", "/session/plan", [lost, "done"], "done"],
  [
    "a setting, where the network stays away for a while",
    "PATCH",
    "/session/machines/a",
    [lost, away, "done"],
    "done",
  ],
  ["a setting that is refused then", "POST", "/session/plan", [lost, "不行"], "不行"],
  ["what never went out", "POST", "/session/plan", [away], away],
  ["what makes another one", "POST", "/session/vault", [lost], lost],
  ["what was to go and is gone", "DELETE", "/session/vault/a", [lost, "404"], null],
  ["what gets no answer at all", "DELETE", "/session/vault/a", [lost, away, away, away], lost],
])(
  "the cloud service is asked again for %s only as far as that does no harm",
  async (_, method, path, answers, end) => {
    const clock = heldClock(0);
    const left = [...answers];
    const request = async () => {
      const answer = left.shift();
      if (answer === "done") return answer;
      throw Object.assign(new Error(answer), answer === "404" && { status: 404 });
    };
    const outcome = seenThrough(clock, path, { method }, request).catch((error) => error.message);
    for (let at = 0; at < 4; at++) {
      await new Promise(setImmediate);
      clock.pass(15_000);
    }
    expect([await outcome, left]).toEqual([end, []]);
  },
);
