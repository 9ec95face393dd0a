import { spawn } from "node:child_process";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { zip } from "../dev/server/zip.ts";
import { identify } from "../src/main/update/bundle.ts";
import { readVariant } from "../src/main/variant.ts";
import { startShell, stopShells } from "./shell.ts";

const folder = mkdtempSync(join(tmpdir(), "halvex-package-"));
afterAll(async () => {
  await stopShells();
  rmSync(folder, { recursive: true, force: true });
});

/** The smallest program of a Mac: it carries an identifier and does nothing. */
function program(): Buffer {
  const bytes = Buffer.alloc(56);
  bytes.writeUInt32LE(0xfeedfacf, 0);
  bytes.writeUInt32LE(1, 16);
  bytes.writeUInt32LE(0x1b, 32);
  bytes.writeUInt32LE(24, 36);
  return bytes;
}

const list = (name: string) =>
  `<?xml version="1.0" encoding="UTF-8"?><plist version="1.0"><dict><key>CFBundleExecutable</key><string>${name}</string><key>CFBundleIconFile</key><string>electron.icns</string></dict></plist>`;

const framework = "Electron.app/Contents/Frameworks/Electron Framework.framework/Electron Framework";
/** Which of the toolkit's own abilities are on, as it keeps them within its program. */
const switches = (each: string) => `…dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x09${each}…`;

/** The toolkit's application as it is fetched, with nothing that runs. */
function toolkit(): Buffer {
  const helpers = ["", " (GPU)", " (Plugin)", " (Renderer)"].map((kind) => `Electron Helper${kind}`);
  return zip(
    Object.fromEntries([
      ["Electron.app/Contents/Info.plist", list("Electron")],
      ["Electron.app/Contents/MacOS/Electron", program()],
      ["Electron.app/Contents/Resources/electron.icns", "x"],
      ["Electron.app/Contents/Resources/default_app.asar", "x"],
      ["Electron.app/Contents/Resources/en.lproj/x", "x"],
      ["Electron.app/Contents/Resources/zh_CN.lproj/x", "x"],
      [framework, switches("111111111")],
      ...helpers.flatMap((name) => [
        [`Electron.app/Contents/Frameworks/${name}.app/Contents/Info.plist`, list(name)],
        [`Electron.app/Contents/Frameworks/${name}.app/Contents/MacOS/${name}`, "x"],
      ]),
    ]),
  );
}

const signer = "Developer ID Application: Somebody (AAAAAAAAAA)";

/** Apple's own tools, as far as they are asked here; each writes down what it was called with. */
const tools = {
  security: `echo '  1) 0123456789ABCDEF0123456789ABCDEF01234567 "${signer}"'`,
  codesign: `
    for last; do :; done
    echo "$@" >> "$NOTED"
    while [ $# -gt 0 ]; do
      [ "$1" = --entitlements ] && [ -f "$2" ] && cp "$2" "$NOTED.leave-$(basename "$last")"
      shift
    done
    true`,
  ditto: `for last; do :; done; : > "$last"`,
  xcrun: `echo "$@" >> "$NOTED"; case "$2" in submit) echo '{"id":"1","status":"Accepted"}';; esac`,
};

/** Makes the application with these tools in the place of the system's. */
async function make(played: Record<string, string>, more: NodeJS.ProcessEnv = {}) {
  const place = mkdtempSync(join(folder, "made-"));
  const noted = join(place, "noted");
  const { version } = JSON.parse(readFileSync("node_modules/electron/package.json", "utf8"));
  writeFileSync(join(place, `electron-v${version}-darwin-arm64.zip`), toolkit());
  for (const [tool, script] of Object.entries(played))
    writeFileSync(join(place, tool), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const run = spawn(process.execPath, ["scripts/package.mjs", "--arch", "arm64"], {
    env: {
      ...process.env,
      PATH: `${place}:${process.env.PATH}`,
      NOTED: noted,
      HALVEX_ELECTRON_ZIPS: place,
      HALVEX_UPDATE_KEY: "key",
      HALVEX_SIGN_IDENTITY: signer,
      ...more,
    },
  });
  let said = "";
  for (const stream of [run.stdout, run.stderr]) stream.on("data", (text) => (said += text));
  const code = await new Promise((done) => run.once("close", done));
  const read = (file: string) => (existsSync(file) ? readFileSync(file, "utf8") : "");
  return { code, said, noted: read(noted), leave: (file: string) => read(`${noted}.leave-${file}`) };
}

test("an application that could not be signed is not reported as made", async () => {
  const { code, said } = await make({ ...tools, codesign: "echo no such key >&2; exit 1" });
  expect(code).toBe(1);
  expect(said).toMatch(/could not be made: .*no such key/s);
  expect(said).not.toMatch(/^Made|^\s+at /m);
});

test("an application that Apple refuses is not reported as made", async () => {
  const xcrun = `case "$2" in submit) echo '{"id":"1","status":"Invalid"}';; log) echo not signed well;; esac`;
  const { code, said } = await make({ ...tools, xcrun }, { HALVEX_NOTARY_PROFILE: "profile" });
  expect(code).toBe(1);
  expect(said).toMatch(/did not pass the application: .*not signed well/s);
  expect(said).not.toMatch(/^Made/m);
});

test("a Mac's application is whole, says who it is, and brings all that its shell needs", async () => {
  const parts = join(folder, "parts");
  mkdirSync(join(parts, "host"), { recursive: true });
  writeFileSync(join(parts, "host/node"), program());
  const { code, said, noted, leave } = await make(tools, {
    HALVEX_NOTARY_PROFILE: "profile",
    HALVEX_PARTS: parts,
  });
  expect(code, said).toBe(0);
  expect(noted).toMatch(/^--sign .*\/Halvex Bot\.app$/m);
  expect(noted).not.toMatch(/\.(?:png|woff2?)$/m);
  expect(noted).toMatch(/^notarytool submit .*--keychain-profile profile/m);
  expect(noted).toMatch(/^stapler staple/m);
  for (const asked of ["calendars", "addressbook"])
    expect(leave("Halvex Bot.app")).toContain(`com.apple.security.personal-information.${asked}`);
  expect(leave("Halvex Bot.app")).not.toContain("disable-library-validation");
  expect(leave("node")).toContain("com.apple.security.cs.disable-library-validation");

  const [, bundle = ""] = /^Made (.*\.app)/m.exec(said) ?? [];
  expect(identify(bundle)).toEqual({
    app: "example.halvex.bot",
    build: expect.stringMatching(/^\d{6}\.\d{4}$/),
  });
  const description = readFileSync(join(bundle, "Contents/Info.plist"), "utf8");
  for (const asked of [
    "CalendarsFullAccess",
    "RemindersFullAccess",
    "Contacts",
    "LocalNetwork",
    "Microphone",
    "AppleEvents",
  ])
    expect(description).toMatch(
      new RegExp(`<key>NS${asked}UsageDescription</key>\\s*<string>[^<]*[。]</string>`),
    );
  // By it the system keeps who may reach the person's own network, and it is not to be shared with other applications.
  const made = readFileSync(join(bundle, "Contents/MacOS/Halvex Bot"));
  expect(made.subarray(40).equals(program().subarray(40))).toBe(false);
  expect(made.subarray(0, 40).equals(program().subarray(0, 40))).toBe(true);
  // No other program runs its scripts with what the person has allowed this one.
  const changed = join(bundle, framework.slice(framework.indexOf("/")));
  expect(readFileSync(changed, "utf8")).toBe(switches("010011111"));
  expect(description).toMatch(/<key>CFBundleURLSchemes<\/key>\s*<array>\s*<string>halvexbot</);
  const resources = join(bundle, "Contents/Resources");
  for (const file of [
    "icon.png",
    "dock/rest.png",
    "zh_CN.lproj",
    "app/.build/pages/index.html",
    "app/.build/shell/preload.cjs",
  ])
    expect(existsSync(join(resources, file)), file).toBe(true);
  // In another language the system's dialogs would speak that beside Chinese pages.
  expect(existsSync(join(resources, "en.lproj"))).toBe(false);
  const app = join(resources, "app");
  const files = readdirSync(app, { recursive: true }).map(String);
  expect(files.filter((file) => /\.(?:map|tsx?)$/.test(file))).toEqual([]);
  expect(readVariant(app)).toMatchObject({
    bundleId: "example.halvex.bot",
    updateKey: "key",
    version: "0.1.0",
  });

  // Nothing stands beside it that it could import.
  const alone = join(folder, "app");
  cpSync(app, alone, { recursive: true });
  const shell = startShell({
    program: join(alone, ".build/shell/main.js"),
    // What only a development run heeds: with it any program could put its own pages or gateway there.
    environment: { HALVEX_PAGES: folder, HALVEX_JOIN: "code" },
  });
  const page = await shell.page();
  await page.getByText("通过 Apple 登录").waitFor();
  expect(shell.output).toBe("");
});
