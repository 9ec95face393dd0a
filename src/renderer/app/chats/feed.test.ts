/*
 * Checks that renewing a feed finds the right overlap when ids repeat.
 */
import { expect, test } from "vitest";
import { opened, renewed } from "./feed.ts";

const said = (...texts: string[]) =>
  texts.map((content) => ({ role: "assistant", content, __vezuzido: { id: content[0] } }));

test("a page that is read again stands there once, though messages in it have the same id", () => {
  // The ids run a, b, a: the pair a, b meets at place 0, though the last a stands at 2.
  const [page, more] = [said("a1", "b1", "a2"), said("c1")];
  expect(renewed(opened({}, page), {}, [...page, ...more])?.messages).toEqual([...page, ...more]);
});
