/*
 * Checks which pins merge, placing them by pixel distance through `unproject`.
 */
import { expect, test } from "vitest";
import { groupsOf } from "./groups.ts";
import { unproject } from "./projection.ts";

test("pins that would cover each other stand as one, but for the selected one", () => {
  const pins = [0, 45, 200, 246].map((x, id) => ({
    id,
    ...unproject({ x: 1000 + x, y: 1000 }, 5),
    label: "",
    name: "",
  }));
  const ids = (selected?: number) => groupsOf(pins, 5, selected).map((group) => group.ids);
  // 45 is below the limit of 46 and merges; 200 and 246 are exactly 46 apart and don't.
  expect(ids()).toEqual([[0, 1], [2], [3]]);
  expect(ids(1)).toEqual([[0], [1], [2], [3]]);
  expect(groupsOf(pins, 5)[0]!.x).toBeCloseTo(1022.5);
});
