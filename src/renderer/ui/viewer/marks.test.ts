/*
 * Pins down the rules for marks, their drafts and zooming by calling the functions directly,
 * without rendering a component. Markup functions return a new value, so each test builds a chain
 * and can go back to an earlier link. Drafts are the exception: they live in one map shared by the
 * whole module, so the calls in the draft test depend on their order, and that test ends with its
 * key removed.
 */
import { expect, test } from "vitest";
import { type Mark, nextHue, numberOf, strokePath, describe as tell } from "./marks.ts";
import * as markup from "./markup.ts";
import { bound, still, wrap, zoomTo } from "./zoom.ts";

const pin = (id: string, note = "", hue = 0): Mark => ({ id, kind: "pin", hue, note, at: { x: 0, y: 0 } });
const stroke = (id: string, hue = 0): Mark => ({ id, kind: "stroke", hue, note: "", points: [] });
const region: Mark = { id: "r", kind: "region", hue: 1, note: "", rect: { x: 0, y: 0, width: 1, height: 1 } };

/**
 * Nothing is ever kept under "none", so this starts empty whatever other tests leave in the
 * drafts.
 */
const begin = () => markup.enterMarking(markup.begin("none"), "none");

test("the Bot is told what each number means", () => {
  const marks = [pin("a", " 换成蓝色 "), stroke("s"), region];
  expect(tell(marks, "整体不错\n")).toBe(
    "整体不错\n图上用带编号的标签标了 2 处：\n1.（这个点）换成蓝色\n2.（框出的区域）看这里\n另外用画笔在图上画了线，一起看。",
  );
  expect(tell([stroke("s")], "")).toBe("另外用画笔在图上画了线，一起看。");
  // The stroke between the two has no number and leaves no gap: the region is 2, not 3.
  expect(marks.map((mark) => numberOf(mark, marks))).toEqual([1, undefined, 2]);
  expect([nextHue([], true), nextHue([stroke("s", 3)], true), nextHue([stroke("s", 3)], false)]).toEqual([
    0, 3, 4,
  ]);
});

test("a stroke runs through the middles between its points", () => {
  const points = [0, 0.2, 0.4, 1].map((x) => ({ x, y: 0 }));
  // Scaled by 10 the points are 0, 2, 4 and 10; the curves end at the middles 3 and 7, and a line
  // runs to the last point.
  expect(strokePath(points, 10, 10)).toBe("M 0 0 Q 2 0 3 0 Q 4 0 7 0 L 10 0");
  expect(strokePath(points.slice(0, 1), 10, 10)).toBe("M 0 0 L 0 0");
});

test("a new mark without words goes when its note closes, an old one keeps its words on Escape", () => {
  const added = markup.addMark(begin(), pin("a"), true);
  expect(markup.closeNote(added).marks).toEqual([]);
  const noted = markup.closeNote(markup.setNote(added, "a", "改这里"));
  const reopened = markup.setNote(markup.toggleNote(noted, "a"), "a", "");
  // The emptied mark survives because its note was not empty when it was opened; cancelling then
  // brings that note back.
  expect(markup.closeNote(reopened, true).marks).toMatchObject([{ note: "改这里" }]);
  expect(markup.toggleNote(reopened, "a").open).toBeUndefined();
  const typed = markup.setNote(added, "a", "刚写");
  expect(markup.closeNote(typed, true).marks).toMatchObject([{ note: "" }]);
  const many = Array.from({ length: 65 }, (_, index) => pin(`${index}`));
  // At most 64 marks are kept, so the 65th pushes out the oldest, "0".
  expect(many.reduce((all, one) => markup.addMark(all, one, false), begin()).marks[0]?.id).toBe("1");
});

test("what was not sent waits for its picture, and what came while sending stays", () => {
  const marked = { ...markup.addMark(begin(), pin("a", "一"), false), note: "整张" };
  markup.keepDraft("chat|a", marked);
  const left = markup.leaveMarking(marked);
  // Leaving cleared the field, yet the draft keeps "整张", since outside markup mode a draft's own
  // note is not overwritten.
  markup.keepDraft("chat|a", left);
  expect(left).toMatchObject({ note: "", marking: false });
  expect(markup.begin("chat|b", "问题")).toMatchObject({ note: "问题", marking: false, marks: [] });
  expect(markup.begin("chat|a", "问题")).toMatchObject({
    note: "整张\n问题",
    marking: true,
    marks: [{ id: "a" }],
  });

  const since = markup.addMark(marked, pin("b", "二"), false);
  // Sent marks are recognised as the same objects, not by id, so one edited meanwhile would stay
  // as well.
  expect(markup.discard(since, marked.marks)).toMatchObject({ marking: true, marks: [{ id: "b" }] });
  expect(markup.discard(marked, marked.marks)).toMatchObject({ marking: false, marks: [] });
  markup.keepDraft("chat|a", { ...marked, note: "后来写的" });
  markup.restoreNote("chat|a", "没发出去的");
  expect(markup.draftOf("chat|a")?.note).toBe("没发出去的\n后来写的");
  markup.discardDraft("chat|a", marked.marks);
  expect(markup.draftOf("chat|a")).toBeUndefined();
});

test("zooming keeps the point under the pointer, and no edge comes inside the stage", () => {
  const box = { picture: { width: 400, height: 200 }, stage: { width: 500, height: 300 } };
  const near = zoomTo(still, 2.5, { x: 100, y: 20 }, box);
  // A point 100 from the middle lands at 250 when scaled by 2.5, so a shift of -150 brings it back
  // under the pointer.
  expect(near).toMatchObject({ scale: 2.5, x: -150, y: -30 });
  expect(zoomTo(near, 9, { x: 0, y: 0 }, box).scale).toBe(5);
  expect(zoomTo(near, 0.5, { x: 0, y: 0 }, box)).toEqual(still);
  // At scale 4 the picture is 1600 by 800; half of what exceeds the stage is 550 and 250.
  expect(bound(-900, 900, 4, box)).toEqual({ x: -550, y: 250 });
  expect([wrap(-1, 3), wrap(3, 3), wrap(2, 0)]).toEqual([2, 0, 0]);
});
