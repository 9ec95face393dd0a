import { expect, test } from "vitest";
import { heldClock } from "../demo/world/held-clock.ts";
import { makeOnce, unlessDone } from "./see-through.ts";

const lost = "连接断了，没有等到回答";

/** Makes something that may be heard or not, and whose answer gets lost; the list can be read after some seconds. */
async function make({
  heard,
  readable = 3,
  look = true,
}: {
  heard: boolean;
  readable?: number;
  look?: boolean;
}) {
  const clock = heldClock(0);
  let asked = 0;
  const made = async () => {
    if (clock.now() < readable * 1000) throw new Error("还没连上");
    return heard ? "made" : undefined;
  };
  const end = makeOnce(
    { clock, host: {} } as never,
    async () => {
      if (++asked === 1) throw new Error(lost);
      return "again";
    },
    look ? made : undefined,
  ).catch((error) => error.message);
  for (let second = 0; second < 50; second++) {
    await new Promise(setImmediate);
    clock.pass(1000);
  }
  return [await end, asked];
}

test.each([
  ["is found once somebody can be asked", { heard: true }, ["made", 1]],
  ["that nobody heard of is made after all", { heard: false }, ["again", 2]],
  ["stays unknown where nobody can be asked", { heard: true, readable: 60 }, [lost, 1]],
  ["that can't be looked for is never asked for twice", { heard: true, look: false }, [lost, 1]],
])("what was made without an answer %s", async (_, how, end) => {
  expect(await make(how)).toEqual(end);
});

test("a change that failed because it is made already is no failure", async () => {
  const refuse = () => Promise.reject(new Error("没有这一项"));
  await unlessDone(refuse, async () => true);
  for (const done of [async () => false, refuse])
    await expect(unlessDone(refuse, done)).rejects.toThrow("没有这一项");
});
