/*
 * Builds a ZIP archive in memory: for each file a local header with its deflated bytes, then the
 * central directory, then the end record. `at` counts the bytes written so far and so links each
 * directory entry to its file.
 */
import { crc32, deflateRawSync } from "node:zlib";

/** An archive of these files by their paths. */
export function zip(files: Record<string, string | Uint8Array>): Buffer {
  const bodies: Buffer[] = [];
  const entries: Buffer[] = [];
  let at = 0;
  for (const [path, content] of Object.entries(files)) {
    const bytes = Buffer.from(content);
    const packed = deflateRawSync(bytes);
    const name = Buffer.from(path);
    // These 26 bytes are the same in the local header and the directory entry, so they are filled
    // once. Fields not written stay zero.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0); // the version that can read it
    common.writeUInt16LE(0x0800, 2); // names are UTF-8
    common.writeUInt16LE(8, 4); // deflated
    common.writeUInt16LE(0x21, 8); // 1 January 1980
    common.writeUInt32LE(crc32(bytes), 10);
    common.writeUInt32LE(packed.length, 14);
    common.writeUInt32LE(bytes.length, 18);
    common.writeUInt16LE(name.length, 22);
    const place = Buffer.alloc(14);
    // The shift turns the number negative in 32-bit arithmetic, which `writeUInt32LE` would
    // reject; `>>> 0` makes it unsigned again.
    place.writeUInt32LE((0o100755 << 16) >>> 0, 6);
    place.writeUInt32LE(at, 10);
    const body = Buffer.concat([Buffer.from("PK\x03\x04"), common, name, packed]);
    bodies.push(body);
    entries.push(Buffer.from("PK\x01\x02\x14\x03"), common, place, name);
    at += body.length;
  }
  const directory = Buffer.concat(entries);
  const end = Buffer.alloc(18);
  for (const offset of [4, 6]) end.writeUInt16LE(bodies.length, offset);
  end.writeUInt32LE(directory.length, 8);
  // After the loop `at` is the length of all bodies, which is where the directory begins.
  end.writeUInt32LE(at, 12);
  return Buffer.concat([...bodies, directory, Buffer.from("PK\x05\x06"), end]);
}
