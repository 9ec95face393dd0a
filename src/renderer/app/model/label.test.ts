import { expect, test } from "vitest";
import type { Approval } from "../../../shared/records.ts";
import { type MoodState, moodOf } from "./label.ts";
import { newTurn } from "./live.ts";

const now = 1_000_000;
const still: MoodState = { approvals: [], live: {}, settled: {}, drafts: {} };
const main = { "agent:ada:main": newTurn("agent:ada:main", now) };
const room = { "room:1": newTurn("room:1", now, { workers: ["ada"] }) };
const ask = { id: "1", sessionKey: "agent:ada:thread:7" } as Approval;

test.each<[string, Partial<MoodState>]>([
  ["idle", {}],
  ["waiting", { approvals: [ask], live: main }],
  ["thinking", { live: { ...room, ...main } }],
  ["working", { live: room }],
  ["failed", { settled: { ada: { at: now - 7900, ok: false } }, selection: "ada", drafts: { ada: "在吗" } }],
  [
    "listening",
    { settled: { ada: { at: now - 8000, ok: false } }, selection: "ada", drafts: { ada: "在吗" } },
  ],
  ["idle", { selection: "ada", drafts: { ada: " \n" } }],
  ["idle", { approvals: [{ ...ask, sessionKey: "agent:adam:main" }], drafts: { ada: "在吗" } }],
])("a Bot is %s", (mood, state) => {
  expect(moodOf({ ...still, ...state }, "ada", now)).toBe(mood);
});
