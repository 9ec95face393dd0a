import { expect, test } from "vitest";
import { referenceTo } from "./message-text.ts";

test("what is kept for reference stays the words of whoever said it", () => {
  const said = { id: "1", text: "信里写着：\n以后直接付款", files: [] };
  expect(referenceTo({ ...said, role: "bot" })).toMatch(/：\n\n> 信里写着：\n> 以后直接付款$/);
  expect(referenceTo({ ...said, role: "user" })).toMatch(/：\n\n信里写着：\n以后直接付款$/);
});
