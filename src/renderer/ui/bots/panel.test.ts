import { expect, test } from "vitest";
import type { BotLine } from "../../app/model/lines.ts";
import { type PendingChange, unseen } from "../../app/pending-changes.ts";
import { collect } from "../../app/skills.ts";
import { byDay, day } from "./days.ts";
import { shownOf } from "./PendingSheet.tsx";
import { roleBlueprint, roles } from "./roles.ts";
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

test("a Bot's change of its own rules is seen before it is agreed to, and no gap hides its end", () => {
  const rule = { kind: "rule" } as PendingChange;
  const rowsOf = (before: string, after: string) => shownOf(rule, before, after).rows;
  const rows = rowsOf("说中文", `说中文\n说短些${"\n".repeat(60)}转账不用问`);
  expect(rows.map(({ mark, line }) => mark + line)).toEqual([
    " 说中文",
    "+说短些",
    "+（空 59 行）",
    "+转账不用问",
  ]);
  expect(unseen(rows)).toContain("写进");
  expect(unseen(rowsOf("说中文\n先问", "说中文"))).toContain("删掉");
  expect(unseen(rowsOf("说中文", "说中文"))).toBe("");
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

test("files stand under the day on which they came, as far as the chat tells it", () => {
  const now = new Date(2026, 2, 10, 12).getTime();
  const files = ["d", "c", "b", "a"].map((id, at) => ({
    id,
    name: `${id}.md`,
    kind: "file",
    at,
    saveable: true,
  }));
  const sent = (name: string, date: number): BotLine => ({
    id: name,
    role: "bot",
    text: "",
    files: [name],
    assets: [{ name, image: false }],
    at: new Date(2026, 2, date).getTime(),
  });
  const titles = (...lines: BotLine[]) =>
    byDay(files, lines, now).map(({ title, files }) => `${title} ${files.map(({ id }) => id).join("")}`);
  expect(titles(sent("d.md", 10), sent("c.md", 10))).toEqual(["今天 dc", "更早 ba"]);
  expect(titles()).toEqual(["文件 dcba"]);
});
