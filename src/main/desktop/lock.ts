import { spawnSync } from "node:child_process";
import { readlinkSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";

const files = ["SingletonLock", "SingletonSocket", "SingletonCookie"];

function linked(path: string): string {
  try {
    return readlinkSync(path);
  } catch {
    return "";
  }
}

/**
 * Both toolkits lock their folder with the names of the computer and of a process. If that was killed and the computer
 * has another name since, they think the folder open elsewhere and never start again. `owner` tells the process by its
 * command line.
 */
export function dropForeignLock(folder: string, owner: string, host = hostname()): void {
  const [, lockedOn, pid] = /^(.*)-(\d+)$/.exec(linked(join(folder, "SingletonLock"))) ?? [];
  if (pid === undefined || lockedOn === host) return;
  const { stdout } = spawnSync("ps", ["-o", "args=", "-p", pid], { encoding: "utf8" });
  if (stdout?.includes(owner)) return;
  for (const file of files) rmSync(join(folder, file), { force: true });
}
