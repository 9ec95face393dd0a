import { join } from "node:path";
import { systemClock } from "../clock.ts";
import type { Desktop, Window, WindowOptions } from "../desktop/desktop.ts";

/** A page that crashes again so soon after it was loaded again waits as long for its next chance. */
const recovery = 10_000;

/**
 * Sends what a page wanted to open or go to into the person's own browser; any other address leads nowhere. A page
 * that has crashed is loaded again.
 */
export function guard(desktop: Pick<Desktop, "browse">, window: Window, clock = systemClock): void {
  window.on("away", (url) => {
    if (/^(?:https?|mailto):/i.test(url)) void desktop.browse(url);
  });
  let last = Number.NEGATIVE_INFINITY;
  const reload = () => {
    last = clock.now();
    if (!window.closed) window.reload();
  };
  window.on("crashed", () => {
    console.error("[window] the page has crashed");
    if (clock.now() - last < recovery) clock.after(recovery, reload);
    else reload();
  });
}

/** A guarded window that shows itself once its page has something to show. */
export function framed(
  desktop: Desktop,
  options: Pick<WindowOptions, "bounds" | "minimum" | "background" | "documents">,
): Window {
  const window = desktop.open({
    title: "Halvex Bot",
    icon: join(desktop.resources, "icon.png"),
    ...options,
  });
  guard(desktop, window);
  let shown = false;
  window.on("ready", () => {
    if (!shown) window.show();
    shown = true;
  });
  return window;
}
