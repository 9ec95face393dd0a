/*
 * Runs `dropForeignLock` on a fresh folder with two dangling links, and expects both to go or both
 * to stay.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { dropForeignLock } from "./lock.ts";

// 2 ** 30 is above the process numbers that systems give out, so `ps` finds nothing there.
test.each([
  ["left behind under another name", `before.local-${2 ** 30}`, true],
  ["of a process that took the number since", `before.local-${process.ppid}`, true],
  ["of the application, which runs on under a new name", `before.local-${process.pid}`, false],
  ["left behind under this name, which the toolkit knows to handle", `now.local-${2 ** 30}`, false],
])("a lock %s", (_, target, goes) => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-lock-"));
  symlinkSync(target, join(folder, "SingletonLock"));
  symlinkSync("/nowhere", join(folder, "SingletonSocket"));
  const own = process.argv[0] ?? "";
  // The owner is text sought in the command line: this process's own executable, or the new
  // folder's path, which the parent's lacks.
  dropForeignLock(folder, target.endsWith(`-${process.pid}`) ? own : folder, "now.local");
  expect(readdirSync(folder)).toEqual(goes ? [] : ["SingletonLock", "SingletonSocket"]);
  rmSync(folder, { recursive: true });
});
