import type { Handlers } from "../../shared/channels.ts";
import type { Desktop } from "../desktop/desktop.ts";
import type { MainWindow } from "../windows/main.ts";

export interface Quick {
  readonly handlers: Pick<
    Handlers,
    "quick" | "setQuick" | "quickHide" | "quickSize" | "quickOpen" | "reportTray"
  >;
  /** The system opened the application at login and the person wants no window then. */
  startedHidden(): boolean;
  /** Hides the panel while the work runs, as for a picture of the screen. */
  hideQuickFor<T>(work: () => Promise<T>): Promise<T>;
}

/** Quick chat: its shortcut, panel and tray come up by themselves once the desktop is ready. */
export type StartQuick = (
  desktop: Desktop,
  main: Pick<MainWindow, "focus" | "reveal">,
  /** The application data folder of this person. */
  data: string,
) => Quick;
