import { expect, test } from "vitest";
import { withShortNames } from "./names.ts";

test("a list of sessions comes without endless names, but with all of what a room is", () => {
  const room = `halvex-group|${JSON.stringify({ name: "周会", members: Array(200).fill("main") })}`;
  const long = `${"名".repeat(399)}😀${"字".repeat(9000)}`;
  const answer = {
    sessions: [{ key: "a", label: long, displayName: "短" }, { key: "b", label: room }, null],
  };
  expect(withShortNames(answer)).toEqual({
    sessions: [{ key: "a", label: "名".repeat(399), displayName: "短" }, { key: "b", label: room }, null],
  });
  expect(withShortNames(null)).toBeNull();
});
