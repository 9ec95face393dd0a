import { expect, test } from "vitest";
import { isCode } from "./entry.ts";

test.each([
  ["HX1:eyJ1cmwiOiIifQ:grant", true],
  ["halvexbot://setup?code=abc", true],
  ["VezuZido://pair?code=abc", true],
  ["zz-pair://abc", true],
  ["eyJ1cmwiOiJ3c3M6Ly9hLmIifQ", true],
  ['{"url":"wss://a.b","bootstrapToken":"t","expiresAtMs":1}', true],
  ["gateway", false],
  ["cloud.example.com", false],
  ["https://cloud.example.com/hx1:", false],
])("%s is a code: %s", (text, code) => expect(isCode(text)).toBe(code));
