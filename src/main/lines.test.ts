/*
 * Feeds hearLines records split across pieces, text that is no JSON, an array and an oversized
 * line, and expects only the complete records.
 */
import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import type { Raw } from "../shared/read.ts";
import { hearLines } from "./lines.ts";

test("lines are heard in whatever pieces they come, and one without an end is passed over", async () => {
  const stream = new PassThrough();
  const heard: Raw[] = [];
  hearLines(stream, (line) => heard.push(line));
  // 65 million characters, one million more than a line may have.
  const endless = Array<string>(65).fill("x".repeat(1_000_000));
  for (const piece of ['{"a"', ':1}\n{"b":2}\nno JSON\n[3]\n{"c":"', ...endless, '"}\n{"d":4}\n'])
    stream.write(piece);
  await new Promise((done) => stream.end(done));
  await new Promise(setImmediate);
  expect(heard).toEqual([{ a: 1 }, { b: 2 }, { d: 4 }]);
});
