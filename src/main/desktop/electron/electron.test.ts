/*
 * Runs the Electron adapter against a toolkit module from the dev folder and checks what reaches
 * the person. Two adapters share that toolkit: one made as a development run, one as the packaged
 * application. The tests act through `person` and read the log `told`, which is never emptied
 * here, so counts include earlier entries and `at(-1)` picks the newest.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, onTestFinished, test } from "vitest";
import { ElectronDesktop } from "./index.ts";

const kit = await import(String(new URL("../../../../dev/toolkit/electron.mjs", import.meta.url)));
const { person, told } = kit;
const named = (name: string) => told.filter((one: { name: string }) => one.name === name);

const data = mkdtempSync(join(tmpdir(), "halvex-electron-"));
afterAll(() => rmSync(data, { recursive: true }));
const setting = { name: "Halvex Bot", data, resources: "", pages: "", schemes: [] };
const desktop = new ElectronDesktop(kit, setting);
// Shortcuts need a toolkit that is ready, so the early `will-quit` below must not get this far:
// the adapter returns while `isReady()` is false.
desktop.on("quitting", () => desktop.shortcuts.unregisterAll());
kit.app.emit("will-quit", {}); // it may be ended before it is ready
// Each constructor reads this flag for itself, so `desktop` stays a development run.
kit.app.isPackaged = true;
const packaged = new ElectronDesktop(kit, setting);
person.open();
await desktop.ready;

test("the finished application lets no other program work its pages", () => {
  // One for each of the two debugging switches, which `packaged` alone removes.
  expect(named("closes")).toHaveLength(2);
});

test("tells when the system shows no notices, and when it does again", () => {
  const notify = () => desktop.notify({ title: "a", body: "b" });
  notify();
  expect([desktop.muted, named("notice").length]).toEqual([true, 0]);
  person.letNotify(true);
  notify();
  expect([desktop.muted, named("notice").length]).toEqual([false, 1]);
});

test("asks where to save beside a window that is away, for on it nobody would find the question", async () => {
  const window = desktop.open({ title: "", bounds: { width: 1, height: 1 }, background: "" });
  for (const away of [true, false]) {
    if (!away) window.show();
    // Not awaited yet: the call reaches the dialog at once, but settles only with the answer
    // below.
    const saved = desktop.saveDialog({ path: "a", window });
    expect(named("save dialog").at(-1)).toMatchObject({ over: away ? undefined : "about:blank", seen: true });
    person.answer({ canceled: false, filePath: "b" });
    expect(await saved).toBe("b");
  }
});

test("a window that comes out of the Dock stands above others where it was told to on the way", async () => {
  const window = desktop.open({ title: "a", bounds: { width: 1, height: 1 }, background: "" });
  window.show();
  window.minimize();
  window.restore();
  window.float(true);
  await new Promise(setImmediate);
  expect(person.seenAbove()).toEqual(["a"]);
});

test("a name in a menu keeps its letters", () => {
  const tray = desktop.addTray({ width: 1, height: 1, pixels: new Uint8Array(4), scale: 1 }, () => {});
  // The adapter hands over "R&&D", which a menu shows as "R&D".
  tray.popUp([{ label: "R&D" }]);
  expect(named("menu").at(-1).labels).toEqual(["R&D"]);
});

test("an application that another person has updated meanwhile opens anew, for its new pages don't suit it", () => {
  const { execPath } = process;
  onTestFinished(() => {
    process.execPath = execPath;
  });
  process.execPath = join(data, "Halvex Bot.app/Contents/MacOS/Halvex Bot");
  mkdirSync(dirname(process.execPath), { recursive: true });
  // An empty file will do: `open` only asks whether it exists, and would otherwise take the
  // application for moved.
  writeFileSync(process.execPath, "");
  const info = join(data, "Halvex Bot.app/Contents/Info.plist");
  // `packaged` noted its build when it was made, under the test runner's own path; this one
  // differs.
  writeFileSync(info, "<key>CFBundleVersion</key><string>261202.0900</string>");
  packaged.open({ title: "", bounds: { width: 1, height: 1 }, background: "" });
  expect(named("error").at(-1)).toMatchObject({ title: "Halvex Bot 更新过了" });
});

test("an application that was moved while it runs says so and ends, for no window would show anything", async () => {
  const { execPath } = process;
  onTestFinished(() => {
    process.execPath = execPath;
  });
  process.execPath = "/Users/person/Downloads/Halvex Bot.app/Contents/MacOS/Halvex Bot";
  packaged.open({ title: "", bounds: { width: 1, height: 1 }, background: "" });
  // The error box comes at once, but `open` puts off quitting with `setImmediate`.
  await expect.poll(() => named("quit")).toHaveLength(1);
  expect(named("error").at(-1)).toMatchObject({ title: "Halvex Bot 换了位置" });
});
