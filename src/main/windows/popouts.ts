/*
 * Keeps at most one window per id in a map that lives as long as the returned function. A known id
 * shows its window again; a new one is framed, registered and loaded.
 */
import type { Desktop, Window } from "../desktop/desktop.ts";
import { framed } from "./frame.ts";
import { followInMain } from "./links.ts";
import type { MainWindow } from "./main.ts";

/** Brings a Bot's own window forward, opening it when there is none. */
export function popOuts(desktop: Desktop, main: Pick<MainWindow, "reveal">): (id: string) => void {
  const windows = new Map<string, Window>();
  return (id) => {
    const standing = windows.get(id);
    if (standing) {
      standing.show();
      return;
    }
    const window = framed(desktop, {
      bounds: { width: 480, height: 760 },
      minimum: { width: 360, height: 420 },
      background: desktop.dark ? "#161616" : "#fcfcfc",
      documents: true,
    });
    followInMain(window, main);
    windows.set(id, window);
    // Without this a closed window would stay in the map and be shown again instead of a new one
    // being opened.
    window.on("closed", () => windows.delete(id));
    window.load({ solo: id });
  };
}
