// Has the system send links of the application's own kind to the fetched Electron, which knows nothing of them.
import { spawnSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { say } from "./run.mjs";

const tools = {
  codesign: "/usr/bin/codesign",
  lsregister:
    "/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister",
};

const claim =
  "<key>CFBundleURLTypes</key><array><dict><key>CFBundleURLName</key><string>Halvex Bot</string>" +
  "<key>CFBundleURLSchemes</key><array><string>halvexbot</string></array></dict></array>";

export function registerScheme(app, { codesign, lsregister } = tools) {
  const file = join(app, "Contents/Info.plist");
  const before = readFileSync(file, "utf8");
  if (before.includes(claim)) return;
  const sign = () => spawnSync(codesign, ["--force", "--deep", "--sign", "-", app]).status === 0;
  writeFileSync(
    file,
    before.replace(/<\/dict>\s*<\/plist>\s*$/, (end) => claim + end),
  );
  // The signature covers the description: without a new one the program may not start.
  if (sign() && spawnSync(lsregister, ["-f", app]).status === 0) return;
  writeFileSync(file, before);
  sign();
  say("Links of the kind halvexbot:// won't open this run: the system didn't take them.");
}
