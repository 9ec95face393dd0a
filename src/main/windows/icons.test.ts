/*
 * Runs appIcons against a temporary bundle and a fake for the three system tools, so the macOS
 * path can be tested on other platforms. The fake records every search, and that list shows which
 * lookups were answered from memory.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { appIcons, type RunTool } from "./icons.ts";

test("finds an application's icon by id or name, once", async () => {
  const bundle = join(mkdtempSync(join(tmpdir(), "halvex-")), "Notes.app");
  mkdirSync(join(bundle, "Contents/Resources"), { recursive: true });
  // An empty file will do: iconOf only checks that it exists, and the conversion is faked.
  writeFileSync(join(bundle, "Contents/Resources/AppIcon.icns"), "");
  const searched: string[] = [];
  const run: RunTool = async (program, args) => {
    if (program.endsWith("mdfind")) {
      searched.push(args[0] ?? "");
      // The text file comes first to show that only a line ending in .app is taken.
      return args[0]?.includes("Nothing") ? "" : `/a/readme.txt\n${bundle}\n`;
    }
    // CFBundleIconFile comes back empty, so the name has to come from CFBundleIconName, and .icns
    // is appended to it.
    if (program.endsWith("plutil")) return args.includes("CFBundleIconName") ? "AppIcon\n" : "";
    // The last argument is the path that iconOf reads the picture from afterwards.
    writeFileSync(args.at(-1) ?? "", "picture");
    return "";
  };
  const find = appIcons("darwin", run);
  const icon = `data:image/png;base64,${btoa("picture")}`;
  expect([await find(" com.example.notes "), await find("com.example.notes")]).toEqual([icon, icon]);
  expect([await find("Nothing"), await find("Nothing")]).toEqual([null, null]);
  expect(await find("Bob's Notes")).toBe(icon);
  expect(await find(" ")).toBeNull();
  // Six lookups leave three searches: each repeated one is remembered, even when nothing was
  // found, and the blank name is turned away before searching.
  expect(searched).toEqual([
    "kMDItemCFBundleIdentifier == 'com.example.notes'",
    "kMDItemContentType == 'com.apple.application-bundle' && kMDItemDisplayName == 'Nothing*'cd",
    "kMDItemContentType == 'com.apple.application-bundle' && kMDItemDisplayName == 'Bobs Notes*'cd",
  ]);
  expect(await appIcons("linux", run)("com.example.notes")).toBeNull();
});
