import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { claim } from "./claim.ts";

test("of several starts at once after a crash one runs, and hears of the others", async () => {
  const data = mkdtempSync(join(tmpdir(), "halvex-claim-"));
  writeFileSync(join(data, "running"), ""); // as dead as the socket of a process that was killed
  const heard: string[][] = [];
  const starts = ["a", "b", "c"].map((name) => claim(data, [name], (args) => heard.push(args)));
  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
  expect(heard).toHaveLength(2);
  rmSync(data, { recursive: true });
});
