import { readdirSync, readFileSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";

// The browser's database writes a log of records: in blocks, each with a sum, a length and a kind before its content.
const block = 32_768;
const head = 7;
const kinds = { none: 0, whole: 1, last: 4 };

/** The browser of a start that was killed a moment ago may still be writing; after a power failure none is. */
const lastWrites = 5000;

/** How much of the log counts: what follows is the beginning of a record that was never written to its end. */
function soundLength(log: Buffer): number {
  let sound = 0;
  let at = 0;
  for (;;) {
    const room = block - (at % block);
    if (room < head) at += room;
    if (at + head > log.length) return sound;
    const kind = log[at + 6];
    if (kind === kinds.none) return log.subarray(at).some((byte) => byte !== 0) ? log.length : sound;
    at += head + log.readUInt16LE(at + 4);
    if (at > log.length) return sound;
    if (kind === kinds.whole || kind === kinds.last) sound = at;
  }
}

/**
 * Cuts off what a power failure has left of a last write. The browser would go on writing behind it, find that
 * unreadable at the start after the next, and throw all away that its pages have stored. It must not run yet.
 */
export function dropTornWrites(profile: string, now = Date.now()): void {
  const folder = join(profile, "IndexedDB");
  try {
    for (const name of readdirSync(folder, { recursive: true, encoding: "utf8" })) {
      if (!/\.log$|MANIFEST-\d+$/.test(name)) continue;
      const path = join(folder, name);
      if (Math.abs(now - statSync(path).mtimeMs) < lastWrites) continue;
      const log = readFileSync(path);
      const sound = soundLength(log);
      if (sound < log.length) truncateSync(path, sound);
    }
  } catch {
    // There is none yet, or the browser has to see for itself.
  }
}
