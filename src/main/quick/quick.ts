import type { Handlers } from "../../shared/channels.ts";
import type { QuickStatus } from "../../shared/records.ts";
import type { Desktop } from "../desktop/desktop.ts";
import type { MainWindow } from "../windows/main.ts";
import { QuickPanel } from "./panel.ts";
import { readPrefs, withChange, writePrefs } from "./prefs.ts";
import { TrayIcon } from "./tray.ts";

const refusals = {
  registered: undefined,
  taken: "这个快捷键被别的 App 占用了，换一个",
  invalid: "这个快捷键不能用，换一个",
};

interface Quick {
  readonly handlers: Pick<
    Handlers,
    "quick" | "setQuick" | "quickHide" | "quickSize" | "quickOpen" | "reportTray"
  >;
  /** Brings up the shortcut and the tray; the desktop must be ready. */
  startQuick(): void;
  /** The system opened the application at login, and the person wants no window then. */
  startedHidden(): boolean;
  /** Shows the panel, or hides it where it shows. */
  showQuick(): void;
  /** Hides the panel while the work runs, as for a picture of the screen. */
  hideQuickFor<T>(work: () => Promise<T>): Promise<T>;
}

/** Quick chat by a shortcut from anywhere, and the tray with the Bots that wait. */
export function createQuick(
  desktop: Desktop,
  main: Pick<MainWindow, "focus" | "reveal">,
  /** The application data folder of this person. */
  data: string,
  platform: string = process.platform,
): Quick {
  const panel = new QuickPanel(desktop, main);
  const showQuick = () => void panel.toggle();
  const openBot = (id: string) => main.reveal(`halvexbot://bot?id=${encodeURIComponent(id)}`);
  const tray = new TrayIcon(desktop, {
    showQuick,
    openBot,
    keys() {
      const { enabled, shortcut } = readPrefs(data);
      return enabled ? shortcut : null;
    },
    focus: () => main.focus(),
    quit: () => desktop.quit(),
  });
  let registered: string | undefined;
  let problem: string | undefined;

  function register(): void {
    const { enabled, shortcut } = readPrefs(data);
    if (registered) desktop.shortcuts.unregister(registered);
    const outcome = enabled ? desktop.shortcuts.register(shortcut, showQuick) : undefined;
    registered = outcome === "registered" ? shortcut : undefined;
    problem = outcome && refusals[outcome];
  }

  const status = (): QuickStatus => ({
    ...readPrefs(data),
    ...(problem && { problem }),
    ...(!desktop.packaged && { devBuild: true }),
    ...(desktop.loginItem.barred && { barred: true }),
  });

  return {
    handlers: {
      quick: status,
      setQuick(change) {
        writePrefs(data, withChange(readPrefs(data), change));
        const { background, tray: shown } = readPrefs(data);
        register();
        if (desktop.packaged && "background" in change) desktop.loginItem.set(background);
        if ("tray" in change) tray.show(shown);
        return status();
      },
      quickHide: () => panel.hide(),
      quickSize: (height) => panel.resize(height),
      quickOpen(id) {
        panel.hide();
        openBot(id);
      },
      reportTray: (items) => tray.report(items),
    },
    startQuick() {
      register();
      tray.show(readPrefs(data).tray);
    },
    startedHidden: () =>
      platform === "darwin" && desktop.packaged && desktop.loginItem.opened && readPrefs(data).background,
    showQuick,
    hideQuickFor: (work) => panel.hideFor(work),
  };
}
