import { expect, test } from "vitest";
import type { TrailEntry } from "./records.ts";
import { withinBounds } from "./trail.ts";

const entry = (at: number, outcome: TrailEntry["outcome"]): TrailEntry => ({
  id: String(at),
  sessionKey: "agent:main:main",
  command: "shell.run",
  category: "shell",
  outcome,
  title: "",
  at,
});

test("a crowd of notes of one kind pushes out only its own oldest", () => {
  const crowd = Array.from({ length: 400 }, (_, at) => entry(at + 1, "auto"));
  const kept = withinBounds([entry(0, "allowed"), ...crowd]);
  expect(kept.map(({ at }) => at)).toEqual([0, ...crowd.slice(-299).map(({ at }) => at)]);
});
