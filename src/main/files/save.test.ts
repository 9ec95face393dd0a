import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { standIns } from "../../../dev/tools/tools.ts";
import { saveForeign } from "./save.ts";

test("what is saved on a Mac carries the mark of things from elsewhere, where the disk keeps marks", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-save-"));
  const tools = standIns(join(folder, "tools"));
  const path = join(folder, "报告.command");
  // The clock is in milliseconds and the mark in hexadecimal seconds, so this time appears as
  // "65000000".
  const mac = { platform: "darwin", xattr: tools.path("xattr"), now: () => 0x65000000 * 1000 };
  await saveForeign(path, "x", mac);
  // From here on marking fails, yet the second save must still put "y" in place.
  tools.play("xattr", { fail: "Operation not supported" });
  await saveForeign(path, "y", mac);
  expect(readFileSync(path, "utf8")).toBe("y");
  expect(tools.calls()[0]).toEqual([
    "xattr",
    "-w",
    "com.apple.quarantine",
    "0081;65000000;Halvex Bot;",
    expect.any(String),
  ]);
  rmSync(folder, { recursive: true });
});

test("what stood there stays until the new file is whole and marked", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-save-"));
  const [path, xattr] = [join(folder, "a.txt"), join(folder, "xattr")];
  writeFileSync(path, "old");
  // This tool copies what stands at the target while marking runs; finding "old" there proves that
  // the new file moves in only afterwards.
  writeFileSync(xattr, `#!/bin/sh\ncat '${path}' > '${path}.then'\n`, { mode: 0o755 });
  await saveForeign(path, "new", { platform: "darwin", xattr, now: Date.now });
  expect([`${path}.then`, path].map((file) => readFileSync(file, "utf8"))).toEqual(["old", "new"]);
  rmSync(folder, { recursive: true });
});
