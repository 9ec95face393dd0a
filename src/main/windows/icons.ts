import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";

/** Runs one of the system's tools and answers what it printed; a failed run counts as empty. */
export type RunTool = (program: string, args: string[], ms: number) => Promise<string>;

const runTool: RunTool = (program, args, ms) =>
  new Promise((done) => {
    execFile(program, args, { timeout: ms }, (error, out) => done(error ? "" : out));
  });

/** The icon of an application bundle as a PNG data address, at most 64 pixels wide and high. */
async function iconOf(bundle: string, run = runTool): Promise<string | null> {
  const list = join(bundle, "Contents/Info.plist");
  const read = async (key: string) =>
    (await run("/usr/bin/plutil", ["-extract", key, "raw", "-o", "-", list], 5000)).trim();
  const name = basename((await read("CFBundleIconFile")) || (await read("CFBundleIconName")));
  if (!name) return null;
  const icon = join(bundle, "Contents/Resources", name.endsWith(".icns") ? name : `${name}.icns`);
  if (!existsSync(icon)) return null;
  const picture = join(tmpdir(), `halvex-icon-${randomUUID()}.png`);
  try {
    await run("/usr/bin/sips", ["-s", "format", "png", "-Z", "64", icon, "--out", picture], 5000);
    return `data:image/png;base64,${await readFile(picture, "base64")}`;
  } catch {
    return null;
  } finally {
    await rm(picture, { force: true });
  }
}

/** Looks up application icons by bundle id or name; what was found, and what wasn't, is remembered. */
export function appIcons(
  platform = process.platform,
  run = runTool,
): (app: string) => Promise<string | null> {
  const known = new Map<string, string | null>();
  return async (app) => {
    // These would end the query's own quotes, or fit any application.
    const key = app.replace(/['\\*]/g, "").trim();
    if (!key || platform !== "darwin") return null;
    const before = known.get(key);
    if (before !== undefined) return before;
    const query = key.includes(".")
      ? `kMDItemCFBundleIdentifier == '${key}'`
      : `kMDItemContentType == 'com.apple.application-bundle' && kMDItemDisplayName == '${key}*'cd`;
    const found = (await run("/usr/bin/mdfind", [query], 4000))
      .split("\n")
      .find((line) => line.endsWith(".app"));
    const icon = found ? await iconOf(found, run) : null;
    known.set(key, icon);
    return icon;
  };
}
