import { expect, test } from "vitest";
import { joinSkill, splitSkill } from "./skill-file.ts";

test.each<[string, string, string]>([
  ["a plain one", "description: 写周报时用：每周五", "写周报时用：每周五"],
  ["a quoted one", 'description: "用: \\"周报\\""', '用: "周报"'],
  ["single quotes", "description: 'it''s'", "it's"],
  ["a folded one, also across blank lines", "description: >-\n  one\n\n  two\nlicense: x", "one two"],
  ["a literal one", "description: |\n  one\n  two", "one\ntwo"],
  ["continued lines", "description: one\n  two\n  three", "one two three"],
  ["none", "name: x", ""],
])("reads %s", (_, meta, description) => {
  const parts = splitSkill(`---\n${meta}\n---\n\n# Body\n`);
  expect(parts.description).toBe(description);
  expect(parts.body).toBe("# Body");
});

test("a save keeps what it does not know, and writes what reads the same again", () => {
  const file =
    "---\r\nname: old\r\ndescription: |\r\n  a\r\n\r\n  b\r\nmetadata:\r\n  emoji: x\r\n---\r\nText\r\nmore";
  const { meta, body } = splitSkill(file);
  const saved = joinSkill("weekly", meta, "用: 周报\n 每周", body);
  expect(saved).toBe(
    '---\nname: weekly\ndescription: "用: 周报 每周"\nmetadata:\n  emoji: x\n---\n\nText\nmore\n',
  );
  expect(splitSkill(saved).description).toBe("用: 周报 每周");
  expect(splitSkill("---\n---\nText")).toEqual({ meta: [], description: "", body: "---\n---\nText" });
});
