/*
 * Checks the projection both ways, the choice of a fitting view and the tiles that cover a box.
 */
import { expect, test } from "vitest";
import { fit, project, tilesOf, unproject } from "./projection.ts";

const tokyo = { lat: 35.7, lon: 139.7 };
const paris = { lat: 48.9, lon: 2.3 };
const size = { width: 520, height: 260 };

test("a point of the map leads back to its place", () => {
  const { lat, lon } = unproject(project(tokyo, 12), 12);
  expect([lat, lon]).toEqual([expect.closeTo(tokyo.lat, 9), expect.closeTo(tokyo.lon, 9)]);
});

test("all pins fit into the view; those too far apart leave the first in its middle", () => {
  expect(fit([tokyo], size)).toMatchObject({ zoom: 16, lat: expect.closeTo(tokyo.lat, 9) });
  expect(fit([paris, tokyo], size)).toEqual({ zoom: 3, ...paris });
  // A width of 120 is used up by the margin: even a single pin's spread of 0 isn't less than 0, so
  // no zoom fits.
  expect(fit([tokyo], { width: 120, height: 260 }).zoom).toBe(3);
});

test("the world goes on to the east and the west, and ends in the north and the south", () => {
  // Columns -2 to 0 wrap to 0, 1, 0 at two tiles around; rows -2 and -1 are skipped.
  const tiles = tilesOf(1, { x: -300, y: -300 }, { width: 400, height: 400 });
  expect(tiles.map(({ address }) => address.split("/").slice(-3).join("/"))).toEqual([
    "1/0/0.png",
    "1/1/0.png",
    "1/0/0.png",
  ]);
});
