import { expect, test } from "vitest";
import { cloudOf } from "./cloud-computer.ts";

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
