import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { until } from "../../../test/until.ts";
import { ChromiumWindow } from "../desktop/chromium/window.ts";
import type { Desktop, Shortcuts } from "../desktop/desktop.ts";
import { createQuick } from "./quick.ts";

let data: string;
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), "halvex-quick-"));
});
afterEach(() => rmSync(data, { recursive: true }));

/** A packaged application on a Mac whose windows have no page; other programs hold the taken keys. */
function start(taken: string[] = []) {
  const windows: ChromiumWindow[] = [];
  const pressed = new Map<string, () => void>();
  const shortcuts: Shortcuts = {
    register(keys, run) {
      if (taken.includes(keys)) return "taken";
      if (!keys.includes("+")) return "invalid";
      pressed.set(keys, run);
      return "registered";
    },
    unregister: (keys) => pressed.delete(keys),
    unregisterAll: () => pressed.clear(),
  };
  const loginItem = { opened: true, barred: false, set: vi.fn() };
  const desktop: Partial<Desktop> = {
    packaged: true,
    shortcuts,
    loginItem,
    open(options) {
      const window = new ChromiumWindow(options, () => {});
      windows.push(window);
      return window;
    },
    workArea: async () => ({ x: 100, y: 50, width: 1001, height: 801 }),
    addTray: () => ({ setTitle() {}, setTooltip() {}, popUp() {}, remove() {} }),
  };
  const quick = createQuick(desktop as Desktop, { focus() {}, reveal() {} }, data, "darwin");
  quick.startQuick();
  return { quick, pressed, windows, loginItem };
}

test("a shortcut that can't be had is told until another one is found", async () => {
  const { quick, pressed } = start(["Alt+Space"]);
  expect(quick.handlers.quick()).toMatchObject({ problem: "这个快捷键被别的 App 占用了，换一个" });
  expect(await quick.handlers.setQuick({ shortcut: "x" })).toMatchObject({
    problem: "这个快捷键不能用，换一个",
  });
  expect(await quick.handlers.setQuick({ shortcut: "Alt+X" })).not.toHaveProperty("problem");
  expect([...pressed.keys()]).toEqual(["Alt+X"]);
});

test("the application opens at login, and stays hidden then, only when the person wants that", () => {
  const { quick, loginItem } = start();
  quick.handlers.setQuick({ tray: true });
  expect(loginItem.set).not.toHaveBeenCalled();
  expect(quick.startedHidden()).toBe(false);
  quick.handlers.setQuick({ background: true });
  expect(loginItem.set).toHaveBeenCalledWith(true);
  expect(quick.startedHidden()).toBe(true);
});

test("the panel shows itself once loaded, goes when the person turns away, and makes room for a picture", async () => {
  const { quick, pressed, windows } = start();
  pressed.get("Alt+Space")?.();
  await until(() => expect(windows[0]?.bounds).toEqual({ x: 281, y: 226, width: 640, height: 120 }));
  const [panel] = windows as [ChromiumWindow];
  expect(panel.visible).toBe(false);
  panel.loading = false;
  panel.tell("loaded");
  expect(panel.visible).toBe(true);

  const work = quick.hideQuickFor(async () => {
    expect(panel.visible).toBe(false);
    throw new Error("no picture");
  });
  await expect(work).rejects.toThrow("no picture");
  expect(panel.visible).toBe(true);

  panel.tell("blur");
  expect(panel.visible).toBe(false);
  await quick.hideQuickFor(async () => {});
  expect(panel.visible).toBe(false);

  panel.gone();
  pressed.get("Alt+Space")?.();
  expect(windows).toHaveLength(2);
});
