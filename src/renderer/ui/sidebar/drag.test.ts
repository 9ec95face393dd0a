import { expect, test } from "vitest";
import { type Drop, landing } from "./drag.ts";

const list = ["a", "b", "c", "d"];
const drop = (more: Partial<Drop>): Drop => ({ id: "b", origin: "loose", zone: "loose", list, ...more });

test.each<[string, Partial<Drop>, ReturnType<typeof landing>]>([
  ["down two places: after the target", { id: "a", onto: "c" }, { zone: "loose", before: "d" }],
  ["down to the end", { onto: "d" }, { zone: "loose", before: undefined }],
  ["up: before the target", { id: "d", onto: "b" }, { zone: "loose", before: "b" }],
  ["onto itself", { onto: "b" }, undefined],
  ["onto an entry of a group", { zone: "group:g", onto: "x" }, { zone: "group:g", before: "x" }],
  ["onto a group's blank space", { zone: "group:g" }, { zone: "group:g", before: undefined }],
  [
    "among the pins, where it was tried out",
    { zone: "pins", staging: ["p", "b", "q"], onto: "b" },
    { zone: "pins", before: "q" },
  ],
  [
    "among the pins, moved on there",
    { zone: "pins", staging: ["b", "p", "q"], onto: "p" },
    { zone: "pins", before: "q" },
  ],
  ["last of the pins", { zone: "pins", staging: ["b", "p", "q"] }, { zone: "pins", before: undefined }],
])("%s", (_, given, expected) => {
  expect(landing(drop(given))).toEqual(expected);
});
