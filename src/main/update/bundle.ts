import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isBuild } from "./release.ts";

/** The application bundle that holds this program. */
export const bundleOf = (program: string) => dirname(dirname(dirname(program)));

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
