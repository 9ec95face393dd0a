/*
 * Pins down which buttons stand where in each situation, as plain texts that are easy to compare.
 * Each case changes a few fields of one usual situation, runs toolbarOf and reads back the ids in
 * order.
 */
import { expect, test } from "vitest";
import type { ToolbarItem } from "../../native.ts";
import { type Situation, toolbarOf } from "./toolbar.ts";

/**
 * An owner's upright phone with the list in front and a ready link. A case names only what differs
 * from this.
 */
const usual: Situation = {
  inside: true,
  narrow: true,
  rail: false,
  panel: false,
  asked: false,
  inList: true,
  chat: { room: false, primary: false },
  ready: true,
  member: false,
};
/**
 * A disabled button stands in parentheses: "(new)" is there but can't be pressed.
 */
const ids = (items: readonly ToolbarItem[]) => items.map(({ id, disabled }) => (disabled ? `(${id})` : id));
const shown = (change: Partial<Situation>) => {
  const { leading, trailing, bottom } = toolbarOf({ ...usual, ...change });
  return [leading, trailing, bottom].map((items) => ids(items).join(" "));
};

// The three texts are leading, trailing and bottom. An empty one means no buttons at that place.
test.each<[string, Partial<Situation>, string[]]>([
  ["outside", { inside: false }, ["", "", ""]],
  ["the list", {}, ["account", "new", "apps search"]],
  ["the list of a phone on its side", { rail: true }, ["", "new search", "apps account"]],
  ["the list without a link", { ready: false }, ["account", "(new)", "(apps) search"]],
  ["a member's list", { member: true }, ["account", "(new)", "apps search"]],
  ["a panel", { panel: true }, ["", "close", ""]],
  ["a chat", { inList: false }, ["back", "more", ""]],
  ["a chat with a question over it", { inList: false, asked: true }, ["(back)", "(more)", ""]],
  ["a chat on a phone on its side", { inList: false, rail: true }, ["", "back more", ""]],
  ["no chat yet", { inList: false, chat: undefined }, ["account", "new", "apps search"]],
  ["a tablet", { narrow: false }, ["", "more", ""]],
  ["a panel on a tablet", { narrow: false, panel: true }, ["", "(more)", ""]],
  ["a tablet without a chat", { narrow: false, chat: undefined }, ["", "", ""]],
])("the buttons around %s", (_, change, wanted) => {
  expect(shown(change)).toEqual(wanted);
});

// Here the order counts as well, and a missing word means that the entry is left out, not
// disabled.
test.each<[string, Partial<Situation>, string]>([
  ["a Bot", {}, "info rename find files delete"],
  ["the primary Bot", { chat: { room: false, primary: true } }, "info rename find files"],
  ["a room", { chat: { room: true, primary: false } }, "info rename find delete"],
  ["a member's Bot", { member: true }, "info find files"],
])("what can be done with %s", (_, change, wanted) => {
  // In an open chat on an upright phone "more" is the sole trailing button, so the first one is
  // the right one.
  const [more] = toolbarOf({ ...usual, inList: false, ...change }).trailing;
  expect(ids(more!.menu!).join(" ").replaceAll("more:", "")).toBe(wanted);
});
