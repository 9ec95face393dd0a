// Finds the program that shows the windows where Electron is not to be had: Chrome or Chromium.
import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { run, say } from "./run.mjs";

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "chrome",
  "microsoft-edge",
];

const places = {
  darwin: [
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  ],
  win32: [process.env.PROGRAMFILES, process.env["PROGRAMFILES(X86)"], process.env.LOCALAPPDATA]
    .filter(Boolean)
    .map((folder) => join(folder, "Google/Chrome/Application/chrome.exe")),
};

const runs = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

export function findBrowser() {
  if (process.env.HALVEX_BROWSER) return process.env.HALVEX_BROWSER;
  const path = (process.env.PATH ?? "").split(delimiter);
  return [
    ...names.flatMap((name) => path.map((folder) => join(folder, name))),
    ...(places[process.platform] ?? []),
  ].find(runs);
}

/** Answers the browser's path, after an installation from Debian's packages where that can be done; else nothing. */
export async function ensureBrowser() {
  const found = findBrowser();
  if (found || !existsSync("/usr/bin/apt-get") || process.getuid?.() !== 0) return found;
  say("Installing Chromium, which shows the windows …");
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const quiet = { env, stdio: ["ignore", "ignore", "inherit"] };
  await run("apt-get", ["update", "-qq"], quiet);
  await run(
    "apt-get",
    [
      "install",
      "-y",
      "-qq",
      "--no-install-recommends",
      "chromium",
      "fonts-noto-cjk",
      "fonts-noto-color-emoji",
    ],
    quiet,
  );
  return findBrowser();
}

export const missingBrowser =
  "Please install Chrome or Chromium (on Debian: apt-get install chromium), or name it in HALVEX_BROWSER: it shows the windows.";
