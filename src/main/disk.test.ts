import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readStored, writeStored } from "./disk.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-disk-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

const parse = (content: Buffer) => JSON.parse(String(content));

test("a file is written for its owner alone, over the remains of a broken write", () => {
  const path = join(folder, "new/a.json");
  mkdirSync(join(folder, "new"));
  writeFileSync(`${path}.tmp`, "half");
  chmodSync(`${path}.tmp`, 0o644);
  writeStored(path, '{"a":1}');
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(readStored(path, parse, () => {})).toEqual({ a: 1 });
  expect(readdirSync(join(folder, "new"))).toEqual(["a.json"]);
});

test("a file that can't be opened just now stays where it is", () => {
  const path = join(folder, "a.json");
  writeFileSync(path, "{}");
  const busy = () => {
    throw Object.assign(new Error("too many open files"), { code: "EMFILE" });
  };
  expect(() => readStored(path, busy, () => {})).toThrow("too many open files");
  expect(readdirSync(folder)).toEqual(["a.json"]);
});

test("what can't be understood is set aside, and what can't be moved is never written over", () => {
  const told: string[] = [];
  const tell = (error: Error) => told.push(error.name);
  const path = join(folder, "a.json");
  expect(readStored(path, parse, tell)).toBeNull();
  writeFileSync(path, "{");
  expect(readStored(path, parse, tell, 7)).toBeNull();
  expect(told).toEqual(["SyntaxError"]);
  expect(readFileSync(`${path}.unreadable-7`, "utf8")).toBe("{");

  writeFileSync(path, "[");
  mkdirSync(`${path}.unreadable-8`);
  expect(readStored(path, parse, tell, 8)).toBeNull();
  writeStored(path, "{}");
  expect(readdirSync(folder).filter((name) => /unreadable-\d{9}/.test(name))).toHaveLength(1);
  expect(readFileSync(path, "utf8")).toBe("{}");
});
