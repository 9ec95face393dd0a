/*
 * Picks the data folder by platform, with everything it depends on passed in as replaceable
 * defaults.
 */
import { homedir } from "node:os";
import { join, resolve } from "node:path";

/** Where the system keeps what an application stores for one person. */
export function dataFolder(
  name: string,
  platform: string = process.platform,
  environment: NodeJS.ProcessEnv = process.env,
  home = homedir(),
): string {
  // Wins on every platform and is the whole folder: the name isn't added to it.
  if (environment.HALVEX_DATA) return resolve(environment.HALVEX_DATA);
  if (platform === "darwin") return join(home, "Library/Application Support", name);
  if (platform === "win32") return join(environment.APPDATA ?? join(home, "AppData/Roaming"), name);
  return join(environment.XDG_CONFIG_HOME || join(home, ".config"), name);
}
