import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname } from "node:path";

/** Files that could neither be understood nor moved aside; nothing may be written over them. */
const stuck = new Set<string>();

/** Keeps a file under another name, so that its own is free. */
export function setAside(path: string, now = Date.now()): void {
  stuck.add(path);
  renameSync(path, `${path}.unreadable-${now}`);
  stuck.delete(path);
}

/** A file of this name was set aside, and nothing new has been kept since. */
export function isOnlyAside(path: string): boolean {
  const left = `${basename(path)}.unreadable-`;
  return !existsSync(path) && readdirSync(dirname(path)).some((file) => file.startsWith(left));
}

function writeWhole(path: string, content: string | Uint8Array, mode: number): void {
  if (stuck.has(path)) setAside(path);
  const beside = `${path}.tmp`;
  mkdirSync(dirname(path), { recursive: true });
  rmSync(beside, { force: true });
  const file = openSync(beside, "wx", mode);
  try {
    writeFileSync(file, content);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  renameSync(beside, path);
}

/** Whether there was no room for it on the disk; the system's tools say so in their own words. */
export const isFull = (error: unknown): boolean => /ENOSPC|No space left/i.test((error as Error).message);

/** Writes a file whole or not at all, for its owner's eyes alone. */
export function writeStored(path: string, content: string | Uint8Array, mode = 0o600): void {
  try {
    writeWhole(path, content, mode);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    throw new Error(code === "ENOSPC" ? "磁盘满了，没能保存" : `没能保存到这台电脑上（${code}）`, {
      cause: error,
    });
  }
}

/** Stores settings. In the running application they hold in any case, so a failure is only told. */
export function writeSettings(path: string, settings: object, whose: string): void {
  try {
    writeStored(path, JSON.stringify(settings, null, 2));
  } catch (error) {
    console.error(`${whose}的设置没有记下来：${(error as Error).message}。`);
  }
}

/** The system has no room for another open file, which says nothing about this one. */
const crowded = new Set(["EMFILE", "ENFILE"]);

/** Reads what a file holds; null when there is none. One that can't be read or understood is told and set aside. */
export function readStored<T>(
  path: string,
  understand: (content: Buffer) => T,
  tell: (error: Error) => void,
  now = Date.now(),
): T | null {
  try {
    return understand(readFileSync(path));
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return null;
    if (crowded.has(code)) throw error;
    tell(error as Error);
    try {
      setAside(path, now);
    } catch {
      // the next write tries again
    }
    return null;
  }
}
