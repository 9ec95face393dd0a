import { join } from "node:path";
import type { Desktop, Window, WindowOptions } from "../desktop/desktop.ts";

/** Sends what a page wanted to open or go to into the person's own browser; any other address leads nowhere. */
export function guard(desktop: Pick<Desktop, "browse">, window: Window): void {
  window.on("away", (url) => {
    if (/^https?:/i.test(url)) void desktop.browse(url);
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
