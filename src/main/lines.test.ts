import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import type { Raw } from "../shared/read.ts";
import { hearLines } from "./lines.ts";

test("lines are heard in whatever pieces they come, and one without an end is passed over", async () => {
  const stream = new PassThrough();
  const heard: Raw[] = [];
  hearLines(stream, (line) => heard.push(line));
  const million = Buffer.alloc(1_000_000, "x");
  for (const piece of ['{"a"', ':1}\n{"b":2}\nno JSON\n[3]\n{"c":"', ...Array(65).fill(million), '"}\n{"d":4}\n'])
    stream.write(piece);
  await new Promise((done) => stream.end(done));
  await new Promise(setImmediate);
  expect(heard).toEqual([{ a: 1 }, { b: 2 }, { d: 4 }]);
});
