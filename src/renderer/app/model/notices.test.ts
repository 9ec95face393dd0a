/*
 * Builds the notices that go to a Bot and gives them to the chat's own reader, which ties the
 * wording of the one to the rules of the other: a reaction must come back as a reaction, a kickoff
 * as hidden.
 */
import { expect, test } from "vitest";
import { readMessage } from "./message-reading.ts";
import { kickoffMessage, reactionMessage } from "./notices.ts";

const read = (content: string) => readMessage({ role: "user", content }, "u1", 0);

test("a reaction quotes one short line, and is read back as a reaction", () => {
  // With its blanks folded, the excerpt has 3 + 1 + 75 = 79 units before the emoji. The limit of
  // 80 falls inside the first, two units long, so the quote must end before it.
  const message = reactionMessage("👎", "m-7", ` 第一行\n${"长".repeat(75)}😀😀`);
  const [first, rule, ...more] = message.split("\n");
  expect(first).toBe(
    `[reaction: 👎 id=m-7 | the user reacted 👎 to this message of yours: "第一行 ${"长".repeat(75)}"]`,
  );
  expect(rule).toMatch(/^\[reaction-rule: .+\]$/);
  expect(more).toEqual([]);
  expect(read(message)).toEqual({ kind: "reaction", line: "m-7", emoji: "👎" });
});

test.each([
  [{ connected: [] }, "What they mainly do: not stated. Apps they just connected: none."],
  [
    { role: "设计", connected: ["邮箱", "日历"] },
    "What they mainly do: 设计. Apps they just connected: 邮箱, 日历.",
  ],
])("the kickoff tells the Bot %j", (facts, line) => {
  const message = kickoffMessage(facts);
  expect(message.split("\n")[2]).toBe(line);
  expect(read(message)).toEqual({ kind: "hidden" });
});
