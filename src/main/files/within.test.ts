/*
 * Null stands for the root and whatever lies outside; "../homely/b" shares only its first letters
 * with "/home".
 */
import { expect, test } from "vitest";
import { within } from "./within.ts";

test.each([
  ["a/b.txt", "/home/a/b.txt"],
  ["..报告.pdf", "/home/..报告.pdf"],
  ["a/../../home/b", "/home/b"],
  ["..", null],
  ["../b", null],
  ["a/..", null],
  ["/etc/passwd", null],
  ["../homely/b", null],
])("%s inside a folder", (path, full) => expect(within("/home", path)).toBe(full));
