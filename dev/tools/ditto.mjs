#!/usr/bin/env node
// ditto -x -k <archive> <folder>; ditto <source> <copy>
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { inflateRawSync } from "node:zlib";
import { args, fail, midway } from "./play.mjs";

/**
 * Yields [path, content] for each file of a zip. The end record, searched from the back, gives the
 * entry count at offset 10 and the start of the central directory at offset 16.
 */
function* unpack(archive) {
  const bytes = readFileSync(archive);
  const end = bytes.lastIndexOf("PK\x05\x06");
  if (end < 0) fail("ditto: Couldn't read PKZip signature");
  let at = bytes.readUInt32LE(end + 16);
  for (let left = bytes.readUInt16LE(end + 10); left > 0; left--) {
    const name = bytes.readUInt16LE(at + 28);
    const path = bytes.toString("utf8", at + 46, at + 46 + name);
    const body = bytes.readUInt32LE(at + 42);
    // The local header carries its own name and extra lengths, which may differ from the
    // directory's, so the data is found from these: 30 fixed bytes plus both.
    const start = body + 30 + bytes.readUInt16LE(body + 26) + bytes.readUInt16LE(body + 28);
    yield [path, inflateRawSync(bytes.subarray(start, start + bytes.readUInt32LE(at + 20)))];
    at += 46 + name + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32);
  }
}

const copy = (source) =>
  readdirSync(source, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .map((path) => [path.slice(source.length), readFileSync(path)]);

/**
 * The archive is unpacked in full before anything is written, so an unreadable one leaves no files
 * behind.
 */
const [files, target] = args[0] === "-x" ? [[...unpack(args[2])], args[3]] : [copy(args[0]), args[1]];
for (const [index, [path, content]] of files.entries()) {
  // With 5 files, 3 are already written when the planned trouble strikes.
  if (index === Math.ceil(files.length / 2)) await midway();
  const place = join(target, path);
  mkdirSync(dirname(place), { recursive: true });
  writeFileSync(place, content, { mode: 0o755 });
}
