import { spawn } from "node:child_process";
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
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

const list = (name: string) =>
  `<?xml version="1.0" encoding="UTF-8"?><plist version="1.0"><dict><key>CFBundleExecutable</key><string>${name}</string><key>CFBundleIconFile</key><string>electron.icns</string></dict></plist>`;

/** The toolkit's application as it is fetched, with nothing that runs. */
function toolkit(): Buffer {
  const helpers = ["", " (GPU)", " (Plugin)", " (Renderer)"].map((kind) => `Electron Helper${kind}`);
  return zip(
    Object.fromEntries([
      ["Electron.app/Contents/Info.plist", list("Electron")],
      ["Electron.app/Contents/MacOS/Electron", "x"],
      ["Electron.app/Contents/Resources/electron.icns", "x"],
      ["Electron.app/Contents/Resources/default_app.asar", "x"],
      ...helpers.flatMap((name) => [
        [`Electron.app/Contents/Frameworks/${name}.app/Contents/Info.plist`, list(name)],
        [`Electron.app/Contents/Frameworks/${name}.app/Contents/MacOS/${name}`, "x"],
      ]),
    ]),
  );
}

test("a Mac's application is whole, says who it is, and brings all that its shell needs", async () => {
  const { version } = JSON.parse(readFileSync("node_modules/electron/package.json", "utf8"));
  writeFileSync(join(folder, `electron-v${version}-darwin-arm64.zip`), toolkit());
  const environment = { ...process.env, HALVEX_ELECTRON_ZIPS: folder, HALVEX_UPDATE_KEY: "key" };
  const run = spawn(process.execPath, ["scripts/package.mjs", "--arch", "arm64"], { env: environment });
  let said = "";
  for (const stream of [run.stdout, run.stderr]) stream.on("data", (text) => (said += text));
  expect(await new Promise((done) => run.once("close", done)), said).toBe(0);

  const [, bundle = ""] = /^Made (.*\.app)/m.exec(said) ?? [];
  expect(identify(bundle)).toEqual({
    app: "example.halvex.bot",
    build: expect.stringMatching(/^\d{6}\.\d{4}$/),
  });
  const description = readFileSync(join(bundle, "Contents/Info.plist"), "utf8");
  expect(description).toMatch(/<key>CFBundleURLSchemes<\/key>\s*<array>\s*<string>halvexbot</);
  const resources = join(bundle, "Contents/Resources");
  for (const file of [
    "icon.png",
    "dock/rest.png",
    "app/.build/pages/index.html",
    "app/.build/shell/preload.cjs",
  ])
    expect(existsSync(join(resources, file)), file).toBe(true);
  const app = join(resources, "app");
  expect(readVariant(app)).toMatchObject({
    bundleId: "example.halvex.bot",
    updateKey: "key",
    version: "0.1.0",
  });

  // Nothing stands beside it that it could import.
  const alone = join(folder, "app");
  cpSync(app, alone, { recursive: true });
  const shell = startShell({ program: join(alone, ".build/shell/main.js") });
  const page = await shell.page();
  await page.getByText("通过 Apple 登录").waitFor();
  expect(shell.output).toBe("");
}, 120_000);
