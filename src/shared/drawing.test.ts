/*
 * Checks the two guards for SVG text. The first cases hold that isEndless judges by how often
 * parts multiply rather than by length; the others hold that sized gives a root with only
 * proportions a width and height, and leaves any other text as it was.
 */
import { expect, test } from "vitest";
import { isEndless, sized } from "./drawing.ts";

/** Groups that each use the one before them so often. */
const doubled = (times: number, groups: number, use = (id: string) => `<use xlink:href="#${id}"/>`) =>
  `<svg><defs><g id="g0"><rect/></g>${Array.from(
    { length: groups },
    (_, at) => `<g id="g${at + 1}">${use(`g${at}`).repeat(times)}</g>`,
  ).join("")}</defs><use href="#g${groups}"/></svg>`;

// With ten uses a group, g0 counts 2, g1 1 + 10 + 20 = 31, g2 321, and g5 322,221, past the limit
// of 200,000. The 300,000 paths pass because nothing in them repeats.
test.each([
  ["a plain picture", `<svg>${"<path/>".repeat(300_000)}</svg>`, false],
  ["a symbol used a thousand times", doubled(1000, 1), false],
  ["groups that use each other", doubled(10, 9), true],
  ["the same under another prefix", doubled(10, 9, (id) => `<s:use href='#${id}'/>`), true],
  ["a group that uses itself", '<svg><g id="a"><use href="#a"/><use href="#a"/></g></svg>', false],
  [
    "an entity of an editor",
    '<!DOCTYPE svg [<!ENTITY ns "http://www.w3.org/2000/svg">]><svg xmlns="&ns;"/>',
    false,
  ],
  ["an entity that brings elements", '<!DOCTYPE svg [<!ENTITY a "<use/>">]><svg>&a;</svg>', true],
])("%s can be drawn, or not", (_, svg, endless) => {
  expect(isEndless(svg)).toBe(endless);
});

// A box of 2 by 1 is scaled by 500 so that its longer side reaches 1000; 1200 already lies between
// 1000 and 4000 and stays.
test.each([
  [
    "proportions alone",
    '<svg viewBox="0 0 1200 800">',
    '<svg width="1200" height="800" viewBox="0 0 1200 800">',
  ],
  [
    "a share of a page that isn't there, and tiny units",
    '<svg width="100%" height=\'100%\' viewBox="0,0 2 1">',
    '<svg width="1000" height="500" viewBox="0,0 2 1">',
  ],
  ["a size of its own", '<svg width="3cm" viewBox="0 0 9 9">', '<svg width="3cm" viewBox="0 0 9 9">'],
  ["nothing at all", "<svg>", "<svg>"],
])("a drawing that says %s", (_, root, expected) => {
  expect(sized(`<?xml version="1.0"?>${root}<rect width="1" height="1"/></svg>`)).toContain(
    `${expected}<rect`,
  );
});

test("a drawing that never comes to its first element is read at once", () => {
  const endless = "<svg ".repeat(200_000);
  expect(sized(endless)).toBe(endless);
  expect(sized(`<svg viewBox="0 0 1 1" width="${"1".repeat(200_000)}%">`)).toContain('width="1000"');
});
