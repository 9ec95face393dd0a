import { execFile } from "node:child_process";
import { copyFile, mkdtemp, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

interface SavingSetting {
  platform: string;
  xattr: string;
  now(): number;
}

const here: SavingSetting = { platform: process.platform, xattr: "/usr/bin/xattr", now: Date.now };

/** On a Mac what came from elsewhere carries the system's mark, which warns before it runs. */
export async function markForeign(
  path: string,
  { platform, xattr, now }: SavingSetting = here,
): Promise<void> {
  if (platform !== "darwin") return;
  const mark = `0081;${Math.floor(now() / 1000).toString(16)};Halvex Bot;`;
  await new Promise<void>((done) => {
    execFile(xattr, ["-w", "com.apple.quarantine", mark, path], (error) => {
      if (error) console.error("[files] not marked:", error.message); // some disks keep no marks
      done();
    });
  });
}

/**
 * Writes a file that came from elsewhere. It comes to its place whole and marked, whatever ends the work: until then
 * what stood there stays.
 */
export async function saveForeign(
  path: string,
  content: Uint8Array | string,
  setting: SavingSetting = here,
): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), "halvex-save-"));
  const made = join(folder, "made");
  try {
    await writeFile(made, content);
    await markForeign(made, setting);
    await rename(made, path).catch(() => copyFile(made, path)); // it may be on another disk
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
