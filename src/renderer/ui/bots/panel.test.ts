import { expect, test } from "vitest";
import { day } from "./days.ts";
import { roleBlueprint, roles } from "./roles.ts";
import { collect } from "./SkillList.tsx";
import { readListing } from "./workspace.ts";

test("a workspace shows neither hidden files nor other Bots' folders", () => {
  const entries = [".git", "node_modules", "digest", "b.md", "a.md", "notes"].map((name, at) => ({
    path: name,
    name,
    kind: name.includes(".md") || name === ".git" ? "file" : "directory",
    updatedAtMs: at,
  }));
  const files = ["AGENTS.md", "memory/x.md", "digest/x.md", "old.md", "new.md"].map((path, at) => ({
    workspacePath: path,
    updatedAtMs: at,
    missing: path === "old.md",
  }));
  const list = (searching: boolean) =>
    readListing({ browser: { entries }, files }, new Set(["digest"]), searching);
  expect(list(false).entries.map(({ name }) => name)).toEqual(["notes", "a.md", "b.md"]);
  expect(list(true).entries.map(({ name }) => name)).toEqual(["notes", "a.md", "b.md"]);
  expect(list(false).recent.map(({ name }) => name)).toEqual(["new.md"]);
});

test("the platform's skills that a Bot may not use are not listed", () => {
  const skill = (name: string, source: string, more = {}) => ({
    name,
    source: `vezuzido-${source}`,
    ...more,
  });
  const skills = [
    skill("a", "workshop", { eligible: false }),
    skill("b", "bundled", { eligible: false }),
    skill("c", "extra", { blockedByAllowlist: true }),
    skill("d", "elsewhere"),
  ];
  const listed = collect({ skills }, { skills: [{ name: "a", useCount: 3 }] });
  expect(listed).toMatchObject([{ name: "a", kind: "learned", uses: 3 }]);
});

test("a role brings its routine switched off, under the name and look that were chosen", () => {
  const role = roles.find(({ id }) => id === "inbox")!;
  const look = { shape: "gem", color: "rose" } as const;
  const { name, look: kept, routines } = roleBlueprint(role, "小信", look);
  expect([name, kept]).toEqual(["小信", look]);
  expect(routines).toMatchObject([{ enabled: false }]);
  expect(JSON.parse(routines[0]!.schedule)).toMatchObject({ kind: "cron", expr: "30 8 * * 1-5" });
  expect(new Set(roles.map(({ look: { shape, color } }) => shape + color)).size).toBe(12);
});

test("days are called as one would today", () => {
  const now = new Date(2026, 2, 10, 0, 5).getTime();
  const at = (date: number) => new Date(2026, 2, date, 23, 59).getTime();
  expect([10, 9, 8, 4, 3].map((date) => day(at(date), now))).toEqual([
    "今天",
    "昨天",
    "2 天前",
    "6 天前",
    "3月3日",
  ]);
});
