/*
 * Runs `shortcutOf` against a simulated store and checks which panel results, step by step. The
 * steps build on each other, since `panel` carries over from one press to the next.
 */
import { expect, test } from "vitest";
import { unread } from "../../app/model/status.ts";
import type { Panel } from "../../app/panel.ts";
import { simulate } from "../../app/store/testing.ts";
import { shortcutOf } from "./shortcuts.ts";

test("each shortcut opens its panel, closes it again where it toggles, and waits for the link where it must", async () => {
  const { open, pass } = simulate();
  const { store, setLink } = await open();
  await pass(3000);
  let panel: Panel | undefined;
  const press = (key: string, shiftKey = false): Panel | undefined | "passed on" => {
    // Stands in for React's state setter: the updater gets the panel that is open now.
    const act = shortcutOf({ key, shiftKey }, store, (next) => {
      panel = next(panel);
    });
    act?.();
    return act ? panel : "passed on";
  };
  expect(press(",")).toEqual({ kind: "settings" });
  expect(press("k")).toEqual({ kind: "palette" });
  expect(press("/")).toEqual({ kind: "keys" });
  expect(press("K")).toEqual({ kind: "palette" });
  // The press before left the palette open, so this one closes it.
  expect(press("k")).toBeUndefined();
  expect(press("N", true)).toEqual({ kind: "room" });
  expect(press("n")).toEqual({ kind: "new" });
  // Without Shift, "u" is left alone.
  expect(press("u")).toBe("passed on");
  expect(press("c")).toBe("passed on");

  const news = () => {
    const { lines, seen, selection = "" } = store.snapshot();
    return unread(lines[selection], seen[selection]);
  };
  store.select("digest");
  // Nothing is unread at first, so the chat is marked unread; the second press finds one and marks
  // it seen.
  press("U", true);
  expect(news()).toBe(1);
  press("U", true);
  expect(news()).toBe(0);

  await setLink({ phase: "offline" });
  expect(press("n")).toBe("passed on");
});
