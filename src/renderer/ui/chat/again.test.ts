import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { askedBefore, followers } from "./again.ts";

const said = (id: string, more: object = {}) =>
  ({ id, role: "bot", text: id, files: [], ...more }) as ChatLine;
const asked = (id: string, more: object = {}) => said(id, { role: "user", ...more });

test.each([
  ["its question", [asked("1"), said("2"), asked("3"), said("4")], [], "2", "1"],
  ["the last one", [asked("1"), said("2"), asked("3"), said("4")], [], undefined, "3"],
  ["none that was deleted", [asked("1"), said("2"), asked("3"), said("4")], ["3"], "4", "1"],
  ["none that is on its way", [asked("1"), said("2"), asked("3", { send: {} })], [], undefined, "1"],
  ["none for a routine's report", [asked("1"), said("2", { routine: "早报" })], [], "2", undefined],
  ["none across a report", [asked("1"), said("2", { routine: "早报" }), said("3")], [], "3", undefined],
])("an answer is given anew to %s", (_, lines, hidden, answer, question) => {
  expect(askedBefore(lines, hidden, answer)).toBe(question);
});

test.each([
  ["nothing behind its answers", [asked("1"), said("2"), said("3"), asked("4", { send: {} })], 0],
  ["later questions and answers", [asked("1"), said("2"), asked("3"), said("4"), said("5")], 3],
  ["a routine's report", [asked("1"), said("2"), said("3", { routine: "早报" })], 1],
])("answered anew, a question takes along %s", (_, lines, count) => {
  expect(followers(lines, [], "1")).toBe(count);
});
