/*
 * Checks the arithmetic behind a sideways pull at and around its limits: resistance, the sign's
 * share, and the guess that the fingers have left.
 */
import { expect, test } from "vitest";
import { coasts, signShare, stretch } from "./pull.ts";

// Past 56 the root takes over: 65 gives 56 + 2 × √9 = 62, while 200 would give 80 and is capped at
// 76.
test.each([
  [-3, 0],
  [56, 56],
  [65, 62],
  [200, 76],
])("a pull of %d pixels moves a message by %d", (pull, moved) => {
  expect(stretch(pull)).toBe(moved);
});

test("the reply sign is whole at the reply point", () => {
  expect([0, 31, 56, 76].map(signShare)).toEqual([0, 0.5, 1, 1]);
});

const samples = (pause: number, ...amounts: number[]) =>
  amounts.map((by, index) => ({ at: index * pause, by }));

// The first row shrinks by ratios of about 0.92 to 0.93; the uneven one swings between 0.89 and
// 0.94, too wide a spread.
test.each([
  ["steps that shrink evenly", samples(16, 10, 9.2, 8.5, 7.9), true],
  ["pauses between them", samples(25, 10, 9.2, 8.5, 7.9), false],
  ["fingers that speed up", samples(16, 8, 9, 10, 11), false],
  ["uneven steps", samples(16, 10, 9.4, 8.4, 7.9), false],
  ["the end of it", samples(16, 0.5, 0.46, 0.43, 0.4), false],
  ["a beginning", samples(16, 10, 9.2, 8.5), false],
])("of %s, the list tells whether the fingers have left", (_, given, left) => {
  expect(coasts(given)).toBe(left);
});
