import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Clock } from "../../shared/clock.ts";
import { storableName } from "../../shared/file-name.ts";
import { fitting } from "../files/fitting.ts";

const kept = 30 * 60_000;
const longestName = 160;
const mostBytes = 255;

/** Only a name, and one that every file system takes. */
export function safeName(name: string): string {
  const plain = storableName(name.slice(name.lastIndexOf("/") + 1));
  if (!plain || plain === "." || plain === "..") return "文件";
  return fitting(plain, mostBytes, longestName);
}

/** Writes private copies for programs that only read files; each goes after half an hour. */
export function createScratch(
  clock: Clock,
  folder = tmpdir(),
): (name: string, bytes: Uint8Array) => Promise<string> {
  let scratch: Promise<string> | undefined;
  return async (name, bytes) => {
    scratch ??= mkdtemp(join(folder, "halvex-peek-")).catch((error) => {
      scratch = undefined; // there may be room the next time
      throw error;
    });
    const own = join(await scratch, randomUUID());
    await mkdir(own, { recursive: true, mode: 0o700 });
    const path = join(own, safeName(name));
    clock.after(kept, () => void rm(own, { recursive: true, force: true }).catch(() => {}));
    await writeFile(path, bytes, { mode: 0o600 });
    return path;
  };
}
