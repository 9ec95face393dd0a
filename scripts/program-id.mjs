// Gives a Mac's program a name of its own. All that are made with one version of Electron carry the same, and by it the
// system keeps who may reach the person's own network.
import { createHash } from "node:crypto";

const magic = 0xfeedfacf;
const idCommand = 0x1b;

/** Writes into the program's bytes what follows from this seed; answers whether there was a place for it. */
export function nameProgram(bytes, seed) {
  if (bytes.length < 32 || bytes.readUInt32LE(0) !== magic) return false;
  let at = 32;
  for (let left = bytes.readUInt32LE(16); left > 0 && at + 24 <= bytes.length; left--) {
    const size = bytes.readUInt32LE(at + 4);
    if (bytes.readUInt32LE(at) === idCommand) {
      const id = bytes.subarray(at + 8, at + 24);
      const own = createHash("sha256").update(seed).update(id).digest();
      own[6] = (own[6] & 0x0f) | 0x50; // a name made from others, as RFC 9562 marks it
      own[8] = (own[8] & 0x3f) | 0x80;
      own.copy(id, 0, 0, 16);
      return true;
    }
    at += size;
  }
  return false;
}
