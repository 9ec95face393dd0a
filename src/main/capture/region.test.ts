/*
 * Runs captureRegion with small shell scripts in place of the system's screenshot tool, so no
 * screen is touched. Each script decides whether a picture lands at the path it is given, and the
 * tests check what comes back.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { captureRegion } from "./region.ts";

function tool(script: string): string {
  const folder = mkdtempSync(join(tmpdir(), "halvex-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "screencapture");
  writeFileSync(path, `#!/bin/sh\n${script}\n`);
  chmodSync(path, 0o755);
  return path;
}

// The first script writes only if its first four arguments join to "-i-x-tpng", so a changed flag
// shows up as a lost picture. The word "picture" is 7 bytes long, hence the size below.
test.each([
  ["a framed part", '[ "$1$2$3$4" = "-i-x-tpng" ] && printf picture > "$5"', "cGljdHVyZQ=="],
  ["cancelled", "exit 1", undefined],
  ["an empty picture", ': > "$5"', undefined],
])("%s", async (_, script, content) => {
  const shot = await captureRegion({ allowed: () => false, platform: "darwin", tool: tool(script) });
  expect(shot?.content).toBe(content);
  if (shot) expect(shot).toMatchObject({ size: 7, allowed: false, mimeType: "image/png" });
});

test("another system, or a Mac without the tool, says so", async () => {
  await expect(captureRegion({ allowed: () => true, platform: "linux" })).rejects.toThrow(
    "只有 Mac 能框选屏幕",
  );
  await expect(
    captureRegion({ allowed: () => true, platform: "darwin", tool: "/nowhere/screencapture" }),
  ).rejects.toThrow("没能打开系统的截图工具");
});
