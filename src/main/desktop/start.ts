import { startChromium } from "./chromium/index.ts";
import type { Desktop, Setting } from "./desktop.ts";
import { startElectron } from "./electron/index.ts";

/** The toolkit that runs this process, whatever the environment says; or else what that names. */
export async function startDesktop(setting: Setting, environment = process.env): Promise<Desktop> {
  const kind = process.versions.electron ? "electron" : environment.HALVEX_TOOLKIT;
  return kind === "electron" ? startElectron(setting) : startChromium(setting, environment);
}
