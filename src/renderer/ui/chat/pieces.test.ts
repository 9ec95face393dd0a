import { expect, test } from "vitest";
import { createChapters } from "../message/list/pieces.ts";
import type { Row } from "./rows.ts";

const rows = (from: number, to: number): Row[] =>
  Array.from({ length: to - from }, (_, index) => {
    const key = `${from + index}`;
    return { key, line: { id: key, role: "bot", text: "好", files: [] }, gap: 4, starts: true, ends: true };
  });

test("rows keep their place and their pieces whatever comes before and behind", () => {
  const keep = createChapters(400);
  const all = rows(0, 300);
  const sectionsOf = (some: Row[]) => keep(some).flatMap(({ items }) => items);
  const first = sectionsOf(all.slice(100, 200));
  expect(first.filter(({ near }) => near)).toEqual([first.at(-1)]);
  expect(first.at(-1)!.items.length).toBeLessThan(16);

  const longer = sectionsOf(all.slice(0, 210));
  expect(longer.flatMap(({ items }) => items)).toEqual(all.slice(0, 210));
  expect(longer.filter((section) => first.includes(section))).toEqual(first);
  expect(longer.slice(-3).map(({ items }) => items.length)).toEqual([4, 4, 2]);
  expect(new Set(longer.map(({ key }) => key)).size).toBe(longer.length);

  const without = sectionsOf([...all.slice(1, 50), ...all.slice(60, 210)]);
  const back = sectionsOf(all.slice(0, 210));
  expect(back.flatMap(({ items }) => items)).toEqual(all.slice(0, 210));
  expect(new Set(back.map(({ key }) => key)).size).toBe(back.length);
  expect(without.flatMap(({ items }) => items).length).toBe(199);
});
