import { expect, test } from "vitest";
import type { Host } from "../../shared/channels.ts";
import { unheard } from "../../shared/unheard.ts";
import { begun, cloudOf } from "./cloud-computer.ts";

test.each([
  [
    { runState: "asleep", version: { image: "1", latestImage: "2" } },
    { state: "asleep", latest: "2" },
  ],
  [{ phase: "settled" }, { state: "running" }],
  [{ phase: "starting" }, { state: "preparing" }],
  [{ runState: "exploded" }, { state: "unknown" }],
])("the cloud computer that says %o is %o", (answer, cloud) => {
  expect(cloudOf(answer)).toMatchObject(cloud);
});

test.each([
  ["is under way", { runState: "preparing" }, undefined],
  ["may not have come", { runState: "running" }, "还不知道开始了没有"],
])("a new start whose answer got lost %s", async (_, status, said) => {
  const host = { session: async () => status } as unknown as Host;
  const failure = await begun(host, Promise.reject(new Error(unheard))).catch(
    ({ message }: Error) => message,
  );
  expect(failure).toEqual(said && expect.stringContaining(said));
});
