import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";

/** Writes a file whole or not at all, for its owner's eyes alone. */
export function writeStored(path: string, content: string | Uint8Array, mode = 0o600): void {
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

/**
 * Reads what a file holds; null when there is none. A file that can't be read or understood is told, set aside
 * under another name and counts as none. Fails only when it can't be moved, for it must not be written over.
 */
export function readStored<T>(
  path: string,
  understand: (content: Buffer) => T,
  tell: (error: Error) => void,
  now = Date.now(),
): T | null {
  try {
    return understand(readFileSync(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    tell(error as Error);
    renameSync(path, `${path}.unreadable-${now}`);
    return null;
  }
}
