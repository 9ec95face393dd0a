/*
 * Checks the sidebar's arrangement by applying the partial layout that a function answers and
 * drawing the result as one short string. The table runs single changes against a shared starting
 * layout; the tests after it cover a new primary Bot, group names and malformed layouts.
 */
import { expect, test } from "vitest";
import {
  type Arranged,
  groupAdded,
  groupDeleted,
  pinsOf,
  pinToggled,
  placed,
  primaryChanged,
  ranked,
  sectionShifted,
  sectionsOf,
} from "./arrangement.ts";
import { type Layout, layoutOf } from "./prefs.ts";

const group = (id: string, ...bots: string[]) => ({ id, name: id, bots });

const arranged = (prefs: Layout): Arranged => ({
  bots: [..."abcdef"].map((id) => ({ id, name: id, look: {} as never })),
  defaultId: "a",
  prefs,
});

/** Pins, groups, then the rest in its order. */
function drawn(before: Arranged, change: Layout): string {
  // Only the keys present in the change replace the old ones, so an empty change draws the layout
  // as it was.
  const { bots, defaultId, prefs } = { ...before, prefs: { ...before.prefs, ...change } };
  const pins = pinsOf({ bots, defaultId, prefs });
  const groups = new Map((prefs.groups ?? []).map((one) => [one.id, one.bots]));
  // A Bot that is pinned or grouped must not show up among the loose ones as well.
  const away = new Set([...pins, ...[...groups.values()].flat()]);
  const rest = ranked(bots, prefs.order).flatMap(({ id }) => (away.has(id) ? [] : id));
  const sections = sectionsOf(prefs).map((id) => `${id}:${(groups.get(id) ?? rest).join("")}`);
  return [pins.join(""), ...sections].join(" ");
}

/**
 * Draws as "ab g:c loose:fe h:d": "gone" matches no Bot and is dropped, looseAt 1 puts the loose
 * section between g and h, and f precedes e because the order names only f.
 */
const some = arranged({
  pins: ["a", "gone", "b"],
  groups: [group("g", "c"), group("h", "d")],
  order: ["f"],
  looseAt: 1,
});

// Each row holds a title, the layout before, the change and the drawing expected after it. When e
// is placed before f, the full order becomes e, f, a, b, c, d, hence "loose:ef"; when d merely
// leaves its group, the order stays ["f"] and d follows f in list order.
test.each<[string, Arranged, (before: Arranged) => Layout, string]>([
  ["nothing was arranged", arranged({}), () => ({}), "a loose:bcdef"],
  ["the layout names what is gone", some, () => ({}), "ab g:c loose:fe h:d"],
  [
    "a group's Bot is pinned before another",
    some,
    (all) => placed(all, "c", "pins", "b"),
    "acb g: loose:fe h:d",
  ],
  ["it stands before none of the pins", some, (all) => placed(all, "c", "pins", "e"), "abc g: loose:fe h:d"],
  ["a pin moves into a group", some, (all) => placed(all, "b", "h", "d"), "a g:c loose:fe h:bd"],
  ["a Bot moves among the loose ones", some, (all) => placed(all, "e", "loose", "f"), "ab g:c loose:ef h:d"],
  ["a Bot leaves its group", some, (all) => placed(all, "d"), "ab g:c loose:fde h:"],
  ["a pin is taken away", some, (all) => pinToggled(all, "a"), "b g:c loose:fae h:d"],
  ["a Bot is pinned", some, (all) => pinToggled(all, "d"), "abd g:c loose:fe h:"],
  ["a section moves up", some, ({ prefs }) => sectionShifted(prefs, "h", -1), "ab g:c h:d loose:fe"],
  ["the loose ones move up", some, ({ prefs }) => sectionShifted(prefs, "loose", -1), "ab loose:fe g:c h:d"],
  ["the first section stays", some, ({ prefs }) => sectionShifted(prefs, "g", -1), "ab g:c loose:fe h:d"],
  ["a group is deleted", some, ({ prefs }) => groupDeleted(prefs, "g"), "ab loose:fce h:d"],
  ["the primary Bot changes", some, (all) => primaryChanged(all, "f"), "fb g:c loose:ae h:d"],
  ["a pin becomes the primary Bot", some, (all) => primaryChanged(all, "b"), "b g:c loose:fae h:d"],
])("%s", (_, before, change, after) => {
  expect(drawn(before, change(before))).toBe(after);
});

test("a new primary Bot is pinned first where the old one was not pinned", () => {
  // The old primary "a" is not among the pins, so there is no place to take over and "b" goes in
  // front.
  expect(primaryChanged(arranged({ pins: ["c"] }), "b")).toEqual({ pins: ["b", "c"] });
});

test("each new group has a name of its own", () => {
  let layout: Layout = {};
  for (const id of ["1", "2", "3"]) layout = groupAdded(layout, id);
  expect(layout.groups?.map(({ name }) => name)).toEqual(["新建分组", "新建分组 2", "新建分组 3"]);
});

test("an arrangement from outside neither hides the chats without a group nor fills the page", () => {
  // The id "loose" would clash with the section of that name, and "x" comes twice; one "x"
  // survives, while "__proto__" counts as an ordinary id.
  const groups = [group("loose", "a"), group("x", "a", "a"), group("x", "b"), group("__proto__")];
  const odd = layoutOf({ pins: ["a", "a"], groups });
  expect(sectionsOf(odd)).toEqual(["x", "__proto__", "loose"]);
  expect(pinsOf(arranged(odd))).toEqual(["a"]);
  const many = layoutOf({ groups: Array.from({ length: 100_000 }, (_, number) => group(`${number}`)) });
  expect(many.groups!.length).toBeLessThan(1000);
});
