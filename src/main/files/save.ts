import { execFile } from "node:child_process";
import { writeFile } from "node:fs/promises";

export interface SavingSetting {
  platform: string;
  xattr: string;
  now(): number;
}

const here: SavingSetting = { platform: process.platform, xattr: "/usr/bin/xattr", now: Date.now };

/** Writes a file that came from elsewhere. On a Mac it carries the system's mark, which warns before it runs. */
export async function saveForeign(
  path: string,
  content: Uint8Array | string,
  { platform, xattr, now } = here,
): Promise<void> {
  await writeFile(path, content);
  if (platform !== "darwin") return;
  const mark = `0081;${Math.floor(now() / 1000).toString(16)};Halvex Bot;`;
  await new Promise<void>((done) => {
    execFile(xattr, ["-w", "com.apple.quarantine", mark, path], (error) => {
      if (error) console.error("[files] not marked:", error.message); // some disks keep no marks
      done();
    });
  });
}
