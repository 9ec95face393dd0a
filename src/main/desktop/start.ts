import { startChromium } from "./chromium/index.ts";
import type { Desktop, Setting } from "./desktop.ts";
import { startElectron } from "./electron/index.ts";

/** The toolkit that runs this process, or else the browser that the environment names. */
export async function startDesktop(setting: Setting, environment = process.env): Promise<Desktop> {
  const kind = environment.HALVEX_TOOLKIT ?? (process.versions.electron ? "electron" : "chromium");
  return kind === "electron" ? startElectron(setting) : startChromium(setting, environment);
}
