/*
 * Drives WindowModes with stub windows that hold plain data or record calls, so no desktop is
 * needed. One test sends a window through shrinking and restoring and compares its final bounds;
 * the other reads the click state of three windows during and after the work.
 */
import { expect, test } from "vitest";
import type { Bounds, Window } from "../desktop/desktop.ts";
import { WindowModes } from "./modes.ts";

const laptop = { x: 0, y: 25, width: 1440, height: 800 };

/** A window that stands here while a Bot begins to work the screen; then only the laptop's display is left. */
async function after(bounds: Bounds): Promise<Bounds> {
  const nothing = () => {};
  const window = {
    bounds,
    minimum: { width: 720, height: 480 },
    visible: true,
    move(to: Partial<Bounds>) {
      // Replaces the object instead of changing it, since the layout saved on shrinking still
      // refers to the old bounds.
      this.bounds = { ...this.bounds, ...to };
    },
    ...{ setMinimum: nothing, float: nothing, passClicks: nothing, appear: nothing },
  };
  const modes = new WindowModes(
    { workArea: async () => laptop, windows: [] },
    { window: window as unknown as Window },
    true,
    nothing,
  );
  // Not awaited on purpose of the queue: compact chains its changes, so the restore below starts
  // only after this shrink has ended.
  void modes.compact(true, "a");
  await modes.compact(false, "a");
  return window.bounds;
}

test("after a Bot has worked the screen the window is back where it was, or where it can be seen", async () => {
  const here = { x: -300, y: 100, width: 900, height: 600 };
  expect(await after(here)).toEqual(here);
  // The left edge 1440 equals 0 + 1440, so nothing overlaps: the window goes to 0, 25 with width
  // min(2560, 1440) and height min(700, 800).
  expect(await after({ x: 1440, y: 0, width: 2560, height: 700 })).toEqual({ ...laptop, height: 700 });
});

test("a Bot's clicks go through every window, which then takes the person's again", async () => {
  const passing = new Map<string, boolean>();
  const window = (name: string) =>
    ({ closed: false, passClicks: (on: boolean) => passing.set(name, on) }) as unknown as Window;
  const windows = [window("main"), window("a chat of its own"), window("quick")];
  const modes = new WindowModes(
    { workArea: async () => laptop, windows },
    { window: windows[0]! },
    true,
    () => {},
  );
  await modes.letThrough(async () => expect([...passing.values()]).toEqual([true, true, true]));
  expect([...passing.values()]).toEqual([false, false, false]);
});
