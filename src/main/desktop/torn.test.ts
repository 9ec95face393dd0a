/*
 * Puts a torn end behind a sound log, runs `dropTornWrites`, and expects the sound bytes alone to
 * remain.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { dropTornWrites } from "./torn.ts";

const [whole, first, last] = [1, 2, 4];

/**
 * The head takes seven bytes: four for the sum, left as filler since nothing here checks it, two
 * for the length of the content, one for the kind.
 */
function record(kind: number, length: number): Buffer {
  const bytes = Buffer.alloc(7 + length, "x");
  bytes.writeUInt16LE(length, 4);
  bytes[6] = kind;
  return bytes;
}

/** Up to five bytes before the end of a block, which stay empty. */
const nearlyBlock = Buffer.concat([record(whole, 32_768 - 5 - 7), Buffer.alloc(5)]);
/**
 * The second block is filled exactly, 27 + 32,741 = 32,768, so the last piece opens the third.
 */
const sound = Buffer.concat([nearlyBlock, record(whole, 20), record(first, 32_741 - 7), record(last, 9)]);

test.each([
  ["nothing", Buffer.of()],
  ["half a record", record(whole, 50).subarray(0, 30)],
  ["half of its head", record(whole, 50).subarray(0, 5)],
  ["the first piece of a record", record(first, 50)],
  ["room that was never filled", Buffer.alloc(4000)],
])("a database loses %s that a power failure left at its end, and nothing else", (_, torn) => {
  const profile = mkdtempSync(join(tmpdir(), "halvex-torn-"));
  const folder = join(profile, "IndexedDB/page.leveldb");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "000003.log"), Buffer.concat([sound, torn]));
  // A clock one minute ahead makes the new file old enough; within five seconds it would be
  // skipped.
  dropTornWrites(profile, Date.now() + 60_000);
  expect(readFileSync(join(folder, "000003.log")).equals(sound)).toBe(true);
  rmSync(profile, { recursive: true });
});
