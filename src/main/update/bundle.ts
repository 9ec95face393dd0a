import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isBuild } from "./release.ts";

/** The application bundle that holds this program. */
export const bundleOf = (program: string) => dirname(dirname(dirname(program)));

/** Where a Mac runs what was opened from the downloads or from a disk image: soon it will be there no more. */
export const isPassing = (bundle: string) =>
  bundle.includes("/AppTranslocation/") || bundle.startsWith("/Volumes/");

/** The bundle that holds this program; empty where it won't stay. */
export const lastingPlace = (program: string) => (isPassing(bundleOf(program)) ? "" : bundleOf(program));

/** What a bundle says of itself; empty where it says nothing. */
export function identify(bundle: string): { app: string; build: string } {
  let list = "";
  try {
    list = readFileSync(join(bundle, "Contents/Info.plist"), "utf8");
  } catch {
    // a bundle without a description is none of ours
  }
  const read = (key: string) =>
    list.match(new RegExp(`<key>${key}</key>\\s*<string>([^<]*)</string>`))?.[1] ?? "";
  const build = read("CFBundleVersion");
  return { app: read("CFBundleIdentifier"), build: isBuild(build) ? build : "" };
}
