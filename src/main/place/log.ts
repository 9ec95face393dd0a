import { closeSync, ftruncateSync, openSync, readSync, statSync, writeSync } from "node:fs";

const [longest, kept] = [10 * 1024 * 1024, 1024 * 1024];

/** The system only ever adds to a log: of one that grew too long the end stays. */
export function shorten(log: string): void {
  try {
    const { size } = statSync(log);
    if (size <= longest) return;
    const file = openSync(log, "r+");
    try {
      const end = Buffer.alloc(kept);
      const length = readSync(file, end, 0, kept, size - kept);
      ftruncateSync(file, 0);
      writeSync(file, end, 0, length, 0);
    } finally {
      closeSync(file);
    }
  } catch {
    // there is none, or it is not ours to change
  }
}
