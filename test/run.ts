import { spawn } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * What a run of the tests writes lies in a folder of its own, and what it starts names that folder. Both go with the
 * run, also where it was broken off: its end closes the tidier's input.
 */
export default function setup(): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "hx-"));
  process.env.TMPDIR = folder;
  const tidier = spawn(process.execPath, [join(import.meta.dirname, "tidier.mjs"), folder], {
    detached: true,
    stdio: ["pipe", "ignore", "inherit"],
  });
  return () =>
    new Promise((done) => {
      tidier.once("exit", () => done());
      tidier.stdin.end();
    });
}
