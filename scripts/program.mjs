// What is changed in Electron's own programs before they are signed.
import { createHash } from "node:crypto";

const magic = 0xfeedfacf;
const idCommand = 0x1b;

/**
 * Gives a Mac's program an identifier of its own, which follows from this seed. All that are made with one version of
 * Electron carry the same, and by it the system keeps who may reach the person's own network.
 */
export function nameProgram(bytes, seed) {
  if (bytes.length < 32 || bytes.readUInt32LE(0) !== magic) return;
  let at = 32;
  for (let left = bytes.readUInt32LE(16); left > 0 && at + 24 <= bytes.length; left--) {
    if (bytes.readUInt32LE(at) === idCommand) {
      const id = bytes.subarray(at + 8, at + 24);
      const own = createHash("sha256").update(seed).update(id).digest();
      own[6] = (own[6] & 0x0f) | 0x50; // one made from others, as RFC 9562 marks it
      own[8] = (own[8] & 0x3f) | 0x80;
      own.copy(id, 0, 0, 16);
      return;
    }
    at += bytes.readUInt32LE(at + 4);
  }
}

const switches = Buffer.from("dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX");
const version = 1;
/** Their places in the list: to run as plain Node.js, to hear NODE_OPTIONS, and to open to a debugger. */
const doors = [0, 2, 3];
const off = "0".charCodeAt(0);

/**
 * Closes the ways by which any other program could run a script of its own as this application, with all that the
 * person has allowed it.
 */
export function closeDoors(bytes) {
  let at = bytes.indexOf(switches);
  if (at < 0 || bytes[at + switches.length] !== version)
    throw new Error("Electron keeps its switches elsewhere now.");
  for (; at >= 0; at = bytes.indexOf(switches, at + 1))
    for (const door of doors) bytes[at + switches.length + 2 + door] = off;
}
