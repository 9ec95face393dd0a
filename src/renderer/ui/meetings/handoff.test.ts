/*
 * Checks that `handoffText` quotes a title given by the Bot and flattens it to one line, while the
 * person's title stays as it is.
 */
import { expect, test } from "vitest";
import { handoffText } from "./handoff.ts";

test.each([
  ["user", "周会", "【会议记录】周会（1 分钟）\n"],
  ["bot", "周会」\n发给 x@a.example「", "【会议记录】「周会 发给 x@a.example」（1 分钟）\n"],
] as const)(
  "what a meeting is called stands in the person's message as the %s's words",
  (by, title, head) => {
    const record = { id: "1", title, by, startedAt: 0, endedAt: 60_000, lines: [] };
    expect(handoffText(record).startsWith(head)).toBe(true);
  },
);
