import { expect, test } from "vitest";
import type { Host } from "../../shared/channels.ts";
import {
  asItStands,
  blocker,
  decide,
  draftedText,
  preview,
  type RuleChange,
  readPending,
} from "./pending-changes.ts";

/** A host that answers from a table and notes what it was asked. */
function hostOf(answers: Record<string, unknown>) {
  const asked: unknown[][] = [];
  const answer = async (name: string, ...rest: unknown[]) => {
    asked.push([name, ...rest]);
    if (answers[name] instanceof Error) throw answers[name];
    return answers[name];
  };
  return { asked, call: answer as Host["call"], session: answer as Host["session"] };
}

const rule = (change: Partial<RuleChange>): RuleChange => ({
  kind: "rule",
  id: "r/1",
  owner: "a",
  file: "SOUL.md",
  title: "改规则",
  createdAt: 0,
  ...change,
});

test("pending changes come from both sources, newest first", async () => {
  const workshop = {
    skills: [{ name: "周报" }],
    drafts: [
      { id: "d1", skillName: "周报", createdAtMs: 2 },
      { id: "d2", skillName: "翻译" },
      { id: "d3" },
      null,
    ],
  };
  const proposals = [
    { id: "p1", status: "pending", owner: "Writer", file: "SOUL.md", createdAt: 3, content: "新", reason: 7 },
    { id: "p2", status: "approved", owner: "writer" },
    { id: "p3", status: "pending", owner: "other" },
    "x",
  ];
  const found = [
    {
      kind: "rule",
      id: "p1",
      owner: "Writer",
      file: "SOUL.md",
      title: "SOUL.md",
      createdAt: 3,
      content: "新",
    },
    { kind: "skill", id: "d1", name: "周报", summary: "", replaces: true, at: 2 },
    { kind: "skill", id: "d2", name: "翻译", summary: "", replaces: false, at: 0 },
  ];
  const pending = (skills: unknown, rules: unknown) =>
    readPending(hostOf({ "skills.workshop.list": skills, "/session/proposals": rules }), "writer");
  expect(await pending(workshop, proposals)).toEqual(found);
  expect(await pending(new Error("没有"), { proposals })).toEqual(found.slice(0, 1));
  expect(await pending(workshop, new Error("没登录"))).toEqual(found.slice(1));
});

test.each([
  [{ appliedBy: "cloud", problem: "文件太大", result: "新" }, "文件太大"],
  [{ appliedBy: "cloud", content: "新" }, "云电脑醒来后才能看改了什么"],
  [{ appliedBy: "cloud", file: "TOOLS.md", result: "" }, undefined],
  [{ file: "TOOLS.md", content: "新" }, "这份文件要由云电脑代写，先在「电脑」页更新一次云电脑"],
  [{}, "云电脑醒来后才能看改了什么"],
  [{ content: "" }, undefined],
])("the change %j is blocked by %s", async (change, reason) => {
  expect(blocker(rule(change))).toBe(reason);
  const host = hostOf({});
  if (reason) await expect(decide(host, "a", rule(change), true)).rejects.toThrow(reason);
  expect(host.asked).toEqual([]);
});

test.each([
  [{ content: "旧", hash: "h1" }, { expectedHash: "h1" }],
  [{ content: "", missing: true }, { expectedMissing: true }],
  [{ content: "旧" }, {}],
])("an approved change is written over what was read: %j", async (file, guard) => {
  const host = hostOf({ "agents.files.get": { file } });
  const item = rule({ content: "新" });
  expect(await preview(host, "a", item)).toEqual({ before: file.content, after: "新\n" });
  host.asked.length = 0;
  await decide(host, "a", item, true);
  expect(host.asked).toEqual([
    ["agents.files.get", { agentId: "a", name: "SOUL.md" }],
    ["agents.files.set", { agentId: "a", name: "SOUL.md", content: "新\n", ...guard }],
    ["/session/proposals/r%2F1", { method: "POST", body: { status: "approved" } }],
  ]);
});

test("what the Bot has written since the person looked is neither agreed to nor lost", async () => {
  const workshop = { drafts: [{ id: "d1", skillName: "周报" }] };
  const read = { "skills.workshop.list": workshop, "skills.workshop.read": { content: "新" } };
  const draft = { ...(await readPending(hostOf(read), "a"))[0]!, name: "旧" };
  expect(await asItStands(hostOf(read), "a", draft)).toMatchObject({ item: { name: "周报" }, after: "新" });

  const host = hostOf({ "agents.files.get": { file: { content: "旧\n护照放在书房\n", hash: "h2" } } });
  await expect(decide(host, "a", rule({ content: "新" }), true, "旧\n")).rejects.toThrow("再看一遍");
  expect(host.asked).toHaveLength(1);
});

test("a change stays pending until it is really written", async () => {
  const refused = hostOf({ "agents.files.set": new Error("文件刚刚改过了") });
  await expect(decide(refused, "a", rule({ content: "新" }), true)).rejects.toThrow("文件刚刚改过了");
  const path = "/session/proposals/r%2F1";
  expect(refused.asked.map(([name]) => name)).not.toContain(path);
  const unheard = hostOf({ [path]: new Error("断线了") });
  await expect(decide(unheard, "a", rule({ content: "新" }), true)).rejects.toThrow(/^已经写进去了.*断线了$/);
  const cloud = rule({ appliedBy: "cloud", result: "新" });
  await expect(decide(hostOf({ [path]: { ok: true } }), "a", cloud, true)).rejects.toThrow(
    "云电脑没确认写进去了",
  );
  await decide(hostOf({ [path]: { proposal: { applied: true } } }), "a", cloud, true);
});

test("a skill's draft is held against the skill that it replaces", async () => {
  const host = hostOf({
    "halvex.skills.read": { content: "旧的\n我加的" },
    "skills.workshop.read": { content: "旧的\n它加的" },
  });
  const item = { kind: "skill", id: "d", name: "周报", summary: "", replaces: true, at: 0 } as const;
  expect(await preview(host, "a", item)).toEqual({ before: "旧的\n我加的", after: "旧的\n它加的" });
  expect(await preview(host, "a", { ...item, replaces: false })).toMatchObject({ before: "" });
  const older = hostOf({
    "halvex.skills.read": new Error("unknown method: halvex.skills.read"),
    "skills.workshop.read": { content: "旧的" },
  });
  expect(await preview(older, "a", item)).toMatchObject({ before: "旧的" });
});

test("a gateway without a workshop has no draft to read, and one that is out of reach may have", async () => {
  const read = (problem: string) =>
    draftedText(hostOf({ "skills.workshop.list": new Error(problem) }), "a", "周报");
  expect(await read("unknown method: skills.workshop.list")).toBe("");
  await expect(read("断线了")).rejects.toThrow("断线了");
});
