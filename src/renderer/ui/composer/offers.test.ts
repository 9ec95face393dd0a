/*
 * Checks the pure parts behind the composer's offers: hints, slash commands, mention targets and
 * their labels, and whether a draft needs more than one row. Nothing is rendered; plain objects go
 * in and the results are compared. The row test brings its own measure instead of a canvas.
 */
import { expect, test } from "vitest";
import type { Attachment } from "../../app/model/attachments.ts";
import type { Bot } from "../../app/model/bots.ts";
import { labelOf, matching, targetsOf } from "../editor/mentions.tsx";
import { appsOf } from "../message/apps.ts";
import { beginning, skillCommand, slashOf } from "./commands.ts";
import { read } from "./draft-reading.ts";
import { hintFor } from "./hints.ts";

const file = (id: string, type: "image" | "file"): Attachment => ({
  id,
  name: `${id}.pdf`,
  type,
  mimeType: "",
  content: "",
  size: 1,
  origin: "file",
});

const skill = "---\nname: 周报\ndescription: 每周五写\n---\n# 步骤";

// Surrounding blanks are trimmed before the link is matched and the skill's length taken. An empty
// name is no skill, nor are a name and description that stand before the first rule rather than
// between two. Images never count as papers.
test.each([
  [" https://a.cn/b ", [], "url:https://a.cn/b", "保留这个链接作为参考：https://a.cn/b"],
  ["看 https://a.cn/b", [], undefined, undefined],
  [`${skill}\n`, [], `skill:${skill.length}:${skill}`, `导入这个技能：\n${skill}`],
  ["---\nname:\ndescription: 无\n---", [], undefined, undefined],
  ["name: a\ndescription: b\n---\n---", [], undefined, undefined],
  [
    " ",
    [file("a", "file"), file("b", "image"), file("c", "file")],
    "file:a,c",
    "保留这个文件作为参考：a.pdf、c.pdf",
  ],
  ["", [file("b", "image")], undefined, undefined],
] as const)("the hint for %j", (draft, files, key, text) => {
  const hint = hintFor(draft, files);
  expect([hint?.key, hint?.text]).toEqual([key, text]);
});

test("a command is offered while it is all that the draft holds", () => {
  expect(["/", "/Re", "/re x", " /re", "/重", ""].map(slashOf)).toEqual([
    "",
    "re",
    ...Array(4).fill(undefined),
  ]);
  // The names become "rewrite-it-", "-re" and "re"; the second does not begin with "re" and drops
  // out.
  const all = ["Rewrite it!", "报告 re", "re"].map((name) => skillCommand(name, () => {}));
  expect(beginning(all, "re").map(({ name }) => name)).toEqual(["rewrite-it-", "re"]);
});

test("a room names its own members and everyone, a Bot's chat every other Bot", () => {
  const look = { shape: "hex", color: "mint" } as const;
  const room: Bot = { id: "room:r", name: "群", look, room: true, members: ["b", "a"] };
  const bots: Bot[] = [..."abc"].map((id) => ({ id, name: id.toUpperCase(), look }));
  const app = { kind: "app", id: "n", app: "n", name: "Cab", state: "connected" } as const;
  const names = (chat: Bot) => targetsOf(chat, [...bots, room], [app]).map(({ name }) => name);
  // The members come out as A, B though the room lists them as b, a.
  expect(names(room)).toEqual(["所有人", "A", "B", "Cab"]);
  expect(names(bots[0]!)).toEqual(["B", "C", "Cab"]);
  expect(matching(targetsOf(bots[0]!, bots, [app]), "c").map(({ id }) => id)).toEqual(["c", "n"]);
});

test("accounts of one app are told apart by who is signed in", () => {
  const connections = [
    { id: "mail", name: "邮箱", account: "a@b.cn", label: "公司" },
    { id: "mail-2", name: "邮箱", account: "c@d.cn" },
    { id: "mail-3", name: "邮箱", slot: 3 },
    { id: "notes", name: "笔记", account: "a@b.cn" },
  ];
  // A label goes before an account, and an account before a slot; the only "笔记" gets no addition
  // although it has an account.
  const apps = appsOf({ connections });
  expect(apps.map((app) => labelOf(app, apps))).toEqual([
    "邮箱 · 公司",
    "邮箱 · c@d.cn",
    "邮箱 · 第 3 个账号",
    "笔记",
  ]);
});

// Of 130, 80 are taken, which leaves 50: five letters of 10 fit, six do not. "一二@三" needs 40, but
// its name takes 24 more room, leaving 26. Bare line breaks at the end do not count, a blank after
// one does.
test.each([
  ["", false],
  ["  \n ", false],
  ["一二三四五", false],
  ["一二三四五六", true],
  ["一二@三", true],
  ["一\n\n", false],
  ["一\n二", true],
  ["一\n ", true],
  ["长".repeat(1e6), true],
])("%#: a draft that takes more than a row", (draft, long) => {
  const isWider = (text: string, width: number) => text.length * 10 > width;
  expect(read(draft, [], false, 130, isWider).long).toBe(long);
});
