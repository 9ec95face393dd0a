import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createCues } from "./cues.ts";
import { gaze } from "./follow.ts";

test("a glance waits for the cue before it, nothing else does", () => {
  const clock = heldClock(1000);
  const target = new EventTarget();
  const heard: string[] = [];
  target.addEventListener("halvex-cue", (event) => {
    const { id, cue, at } = (event as CustomEvent<{ id: string; cue: string; at: number }>).detail;
    heard.push(`${id} ${cue} ${at - 1000}`);
  });
  const cue = createCues(target, clock.now);
  const play = (ms: number, id: string, kind: Parameters<typeof cue>[1]) => {
    clock.pass(1000 + ms - clock.now());
    cue(id, kind);
  };
  play(0, "a", "glance");
  play(499, "a", "glance");
  play(499, "b", "glance");
  play(500, "a", "glance");
  play(600, "a", "cheer");
  play(1499, "a", "glance");
  play(1500, "a", "glance");
  play(1600, "a", "cheer");
  play(1800, "a", "oops");
  expect(heard).toEqual([
    "a glance 0",
    "b glance 499",
    "a glance 500",
    "a cheer 600",
    "a glance 1500",
    "a cheer 1600",
    "a oops 1800",
  ]);
});

test.each([
  [24, 10, 0, false, { x: 1, y: 0 }, "0.7"],
  [24, 8, -9, false, { x: 0, y: -1 }, "0.6"],
  [12, -7, 7, false, { x: -1, y: 1 }, "-0.5"],
  [24, 40, 40, true, { x: 1, y: 0 }, "2.9"],
  [24, -200, 0, false, { x: -1, y: 0 }, "-9.0"],
])("a figure of %i px looks at what is %i and %i px away", (size, dx, dy, brand, eyes, tilt) => {
  const look = gaze(
    { left: 100, top: 50, width: size, height: size },
    100 + size / 2 + dx,
    50 + size / 2 + dy,
    brand,
  );
  expect(look).toMatchObject(eyes);
  expect(look.tilt.toFixed(1)).toBe(tilt);
});
