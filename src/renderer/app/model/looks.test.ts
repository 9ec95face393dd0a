/*
 * Pins how a look travels to an avatar and back, and what the drawing data must keep to. The
 * avatar tests go through lookToAvatar and avatarToLook, with the two helpers below wrapping or
 * opening the base64 text. The later ones fix the look derived from an id and compare SVG paths
 * letter for letter, so a redrawn sprite must keep its eyes, cells and size to pass.
 */
import { expect, test } from "vitest";
import {
  avatarToLook,
  cellsPath,
  colorNames,
  fallbackLook,
  hash,
  type Look,
  layerPath,
  lookOf,
  lookToAvatar,
  outlinePath,
  partPath,
  shapes,
  sprites,
} from "./looks.ts";

const svg = (text: string) => `data:image/svg+xml;base64,${btoa(text)}`;
const textIn = (avatar: string) => atob(avatar.split(",")[1]!);

test("every look comes back from its avatar", () => {
  for (const shape of shapes) {
    for (const color of colorNames) {
      // The photo holds a slash, a plus and padding, so the look survives only while lookOf's
      // pattern accepts the full base64 alphabet.
      for (const look of [
        { shape, color },
        { shape, color, photo: "/9j/4AAQ+w==" },
      ]) {
        expect(avatarToLook(lookToAvatar(look))).toEqual(look);
      }
    }
  }
});

// The name "constructor" is refused because lookOf searches a list of names instead of looking up
// a property. The stock picture names a known shape and colour, so only its circle and rect turn
// it away.
test.each([
  ["an unknown colour", svg('<svg data-halvex-shape="hex" data-halvex-color="teal">')],
  ["the name of what every object has", svg('<svg data-halvex-shape="constructor" data-halvex-color="sky">')],
  ["no names", svg("<svg/>")],
  [
    "the old stock picture",
    svg('<svg data-halvex-shape="hex" data-halvex-color="sky"><circle/><rect rx="32" fill="#4EA3FF"/></svg>'),
  ],
  ["broken base64", "data:image/svg+xml;base64,%"],
  ["another kind of picture", "data:image/png;base64,iVBORw0KGgo="],
  ["an address", "https://a.example/x.svg"],
  ["no text", { shape: "hex", color: "sky" }],
])("an avatar with %s names no look", (_, avatar) => {
  expect(avatarToLook(avatar)).toBeUndefined();
});

test("nothing from outside gets into an avatar's markup", () => {
  const photo = 'AAAA"/><script>alert(1)</script>';
  // A bad photo is dropped and the look stays, while a bad shape or colour discards the whole look
  // and the avatar shows the fallback.
  expect(lookOf({ shape: "hex", color: "sky", photo })).toEqual({ shape: "hex", color: "sky" });
  for (const look of [
    { shape: "hex", color: "sky", photo },
    { shape: photo, color: "sky" },
    { shape: "hex", color: photo },
  ]) {
    expect(textIn(lookToAvatar(look as Look))).not.toContain("script");
  }
});

test("a Bot without a look gets one from its id", () => {
  expect([hash("main"), hash("writer"), hash("😀")]).toEqual([3343801, 3515393139, 0x1f600]);
  // 3343801 % 8 is 1, which picks block; shifted right by three it is 417975, and % 10 gives 5,
  // which is indigo.
  expect(fallbackLook("main")).toEqual({ shape: "block", color: "indigo" });
  expect(fallbackLook("writer")).toEqual({ shape: "hex", color: "lime" });
  expect(fallbackLook("main", true)).toEqual({ shape: "halvex", color: "ink" });
});

// What the sprites must keep, however they are drawn: cells used, columns and first row of the eyes, feet.
test.each([
  ["pebble", "#osn", [3, 8], 4],
  ["block", "#on", [3, 8], 4],
  ["capsule", "#ser", [4, 7], 4],
  ["hex", "#se", [3, 8], 6],
  ["drop", "#os", [3, 8], 6],
  ["leaf", "#o", [3, 8], 6],
  ["arch", "#ow", [3, 8], 6],
  ["gem", "#or", [4, 7], 3],
  ["halvex", "#ort", [2, 7], 5],
  ["hero", "#o", [3, 8], 3],
  ["mech", "#odsn", [3, 8], 4],
  ["robo", "#o", [3, 8], 5],
] as const)("%s is drawn of its own cells and looks ahead", (shape, cells, columns, row) => {
  const rows = sprites[shape];
  expect(rows.map((line) => line.length)).toEqual(Array(12).fill(12));
  expect(new Set(rows.join(""))).toEqual(new Set(`.${cells}`));
  // The two eyes never touch, so each cell is a run of its own, row by row.
  const eyes = [row, row + 1].flatMap((y) => columns.map((x) => `M${x} ${y}h1v1h-1Z`));
  expect(layerPath(shape, "eyes") + layerPath(shape, "skinEyes")).toBe(eyes.join(""));
});

test("cells become runs, in parts and around the figure", () => {
  const feet = "M2 10h3v1h-3ZM7 10h3v1h-3Z";
  expect(cellsPath([".##.#", "#...."], "#")).toBe("M1 0h2v1h-2ZM4 0h1v1h-1ZM0 1h1v1h-1Z");
  expect(partPath("pebble", "body", "legsLeft") + partPath("pebble", "body", "legsRight")).toBe(feet);
  expect(layerPath("pebble", "body", "a")).toBe(layerPath("pebble", "body"));
  expect(layerPath("halvex", "body", "a")).toContain("M1 9h2v1h-2ZM6 9h2v1h-2Z");
  // The arch fills row 10 from edge to edge, so its ring covers the whole of row 11.
  expect(outlinePath("arch")).toMatch(/M0 11h12v1h-12Z$/);
});
