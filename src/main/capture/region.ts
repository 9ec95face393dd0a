/*
 * Has the macOS tool write the framed part to a temporary PNG, then returns it as base64 with its
 * name and size. That file alone tells a picture from a cancelled attempt.
 */
import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ScreenCapture } from "../../shared/records.ts";
import { two } from "../../shared/times.ts";

interface CaptureSetting {
  /** The system lets this application record the screen. */
  allowed(): boolean;
  platform?: string;
  tool?: string;
}

/** Lets the person frame a part of the screen; nothing when they cancel. */
export async function captureRegion({
  allowed,
  platform = process.platform,
  tool = "/usr/sbin/screencapture",
}: CaptureSetting): Promise<ScreenCapture | null> {
  if (platform !== "darwin") throw new Error("只有 Mac 能框选屏幕");
  const target = join(tmpdir(), `halvex-capture-${randomUUID()}.png`);
  try {
    await new Promise<void>((done, fail) => {
      const shot = spawn(tool, ["-i", "-x", "-t", "png", target], { stdio: "ignore" });
      // A tool that can't be started ends up here. If "close" follows, it changes nothing, since a
      // promise settles once.
      shot.once("error", () => fail(new Error("没能打开系统的截图工具")));
      // The exit code is not looked at: a cancelled attempt leaves no file, or an empty one, and
      // both become null below.
      shot.once("close", () => done());
    });
    const picture = await readFile(target).catch(() => null);
    if (!picture?.length) return null;
    const now = new Date();
    return {
      name: `屏幕截图 ${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}.png`,
      mimeType: "image/png",
      content: picture.toString("base64"),
      size: picture.length,
      allowed: allowed(),
    };
  } finally {
    // With force, a file that was never written doesn't turn a cancelled attempt into an error.
    await rm(target, { force: true });
  }
}
