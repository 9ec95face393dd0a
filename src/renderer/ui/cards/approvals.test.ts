import { expect, test } from "vitest";
import type { Approval } from "../../../shared/records.ts";
import { lastingOf, leftText, questionOf, rightsLink, turnHint, wholeApp } from "./approvals.ts";

const card = (more: Partial<Approval>): Approval => ({
  id: "1",
  command: "calendar.add",
  category: "calendar",
  title: "新建日程",
  expiresAt: 0,
  ...more,
});

test("a card offers for good only what its asker takes for good", () => {
  const plugin = { server: "notion", tool: "write" };
  const offered = [
    {},
    { form: { site: "a.example" } },
    { exec: true },
    { exec: true, always: false },
    { plugin },
    { plugin, sessionKey: "agent:main:telegram:group:-100" },
  ];
  expect(offered.map((more) => lastingOf(card(more))?.decision)).toEqual([
    "never",
    undefined,
    "always",
    undefined,
    "always",
    undefined,
  ]);
  expect([{}, { exec: true }, { plugin }].map((more) => lastingOf(card(more), true)?.decision)).toEqual([
    "never",
    undefined,
    undefined,
  ]);
});

test("one press covers an app only where the card names one and asks for nothing else", () => {
  const screen = { category: "screen", app: "Notes", sessionKey: "agent:main:main" };
  expect(wholeApp(card(screen))).toBe(true);
  expect(wholeApp(card({ ...screen, mustAsk: true }))).toBe(false);
  expect(wholeApp(card({ ...screen, app: undefined }))).toBe(false);
});

test("a tool's card leads to the rights of its app, where one is known", () => {
  const servers = ["google-mail", "google-mail-2", "notion", ""];
  expect(servers.map((server) => rightsLink(card({ plugin: { server, tool: "write" } })))).toEqual([
    "halvexbot://apps?id=google",
    "halvexbot://apps?id=google-2",
    "halvexbot://apps?id=notion",
    undefined,
  ]);
});

test("words of a card", () => {
  expect([125_000, 119_500, 0].map(leftText)).toEqual(["3 分钟内有效", "120 秒内有效", "已经过期了"]);
  expect(questionOf(card({}))).toBe("允许 Bot 新建日程吗？");
  expect(questionOf(card({ command: "shell.run" }))).toBe("允许 Bot 在这台电脑上运行命令吗？");
});

test.each([
  [{ exec: true, code: "make" }, "在这个文件夹用「make」做同类的事"],
  [{ exec: true, code: "bash a.sh" }, "同一条命令"],
  [{ exec: true, code: "gh pr list" }, "在这个文件夹用「gh（只看）」做同类的事"],
  [{ command: "shell.run", code: "ls" }, "只读的命令"],
  [{}, "同类操作"],
])("a card of %j tells that a yes for the turn covers %s", (more, covered) =>
  expect(turnHint(card(more))).toBe(`这一轮里${covered}不再问，这一轮结束就失效`),
);
