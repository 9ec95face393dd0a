/*
 * Checks with a held clock that `calm` runs work at once while nothing has been typed, and later
 * holds it, in order, until a full second of quiet across all windows.
 */
import { expect, test } from "vitest";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { Listeners } from "../desktop/listeners.ts";
import { createCalm } from "./calm.ts";

test("what nobody asked for waits until nobody has typed or spoken in any window for a second", () => {
  const clock = heldClock(0);
  const windows = [new Listeners<{ key: [] }>(), new Listeners<{ key: [] }>()];
  const desktop = { on: (_: string, opened: (window: unknown) => void) => windows.forEach(opened) };
  const { calm, stir } = createCalm(desktop as unknown as Pick<Desktop, "on">, clock);
  const did: string[] = [];
  calm(() => did.push("at once"));
  windows[0]!.tell("key");
  calm(() => did.push("first"));
  clock.pass(900);
  windows[1]!.tell("key");
  calm(() => did.push("second"));
  clock.pass(900);
  stir();
  clock.pass(900);
  // The words at 1800 restarted the second, so at 2700 both works still wait; they run at 2800.
  expect(did).toEqual(["at once"]);
  clock.pass(200);
  expect(did).toEqual(["at once", "first", "second"]);
});
