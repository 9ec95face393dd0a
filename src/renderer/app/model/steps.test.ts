import { expect, test } from "vitest";
import { abilityOf, deviceCallOf, label, makeStep, note, outcomeOf, paramLines } from "./steps.ts";

const node = (step: unknown) => ({ invokeParamsJson: JSON.stringify({ step }) });

test.each([
  ["READ", {}, "正在读取文件", "reading"],
  ["set_effort", { level: "max" }, "正在仔细思考", "thinking"],
  ["set_effort", { level: "HIGH" }, "", "working"],
  ["ui__weather", {}, "正在四处查找", "searching"],
  ["ui__weather", { display: true }, "", "working"],
  ["browser", { action: "snapshot" }, "正在逐页浏览", "reading"],
  ["browser", {}, "正在四处点击", "computing"],
  ["vault__fill", {}, "正在填表", "computing"],
  ["ui__usage", {}, "正在查看用量", "reading"],
  ["ui__foo", {}, "正在已连接的应用中工作", "working"],
  ["tasks__task_list", {}, "", "working"],
  ["constructor", {}, "", "working"],
  ["__proto__", {}, "", "working"],
  ["github__create_issue", {}, "正在 GitHub 中工作", "working"],
  ["mcp-linear__list_issues", {}, "正在 Linear 中工作", "working"],
  ["mcp-Acme-2__search", {}, "正在 Acme-2 中工作", "working"],
  ["acme__search", {}, "正在已连接的应用中工作", "working"],
  ["api__request", { app: "google-drive" }, "正在 Google 中工作", "working"],
  ["nodes", node("在日历里加一个提醒"), "正在日历里加一个提醒", "controlling"],
  ["nodes", node("正在查天气"), "正在查天气", "controlling"],
  ["nodes", node("查天气"), "正在查天气", "controlling"],
  ["nodes", { invokeParamsJson: "{oops" }, "正在你的设备上工作", "controlling"],
  ["Screen_Observe", {}, "正在看窗口", "controlling"],
  ["screen_find", { app: "com.apple.Safari", text: "登录" }, "正在「Safari」里找「登录」", "controlling"],
  ["screen_batch", { app: "com.apple.Notes", actions: [1, 2, 3] }, "正在「Notes」里连做 3 步", "controlling"],
  ["screen_click", { step: "点一下发送" }, "正在点一下发送", "controlling"],
  ["screen_click", {}, "正在你的电脑上工作", "controlling"],
])("%s %j reads %j", (tool, input, words, verb) => {
  expect(label(tool, input)).toEqual({ label: words, verb });
});

test.each([
  ["web_search", { query: "q".repeat(100), url: "u" }, `${"q".repeat(79)}…`],
  ["web_fetch", { query: "", url: "https://a.example" }, undefined],
  ["read", { query: 1, file_path: " /a b " }, " /a b "],
  ["nodes", { action: "list", ...node("看看") }, "看看"],
  ["nodes", { invokeCommand: "calendar.add" }, "calendar.add"],
  ["Nodes", { invokeCommand: "calendar.add" }, undefined],
  ["screen_click", { app: "com.apple.Notes" }, "com.apple.Notes"],
])("%s %j works on %j", (tool, input, detail) => {
  const step = makeStep("c1", tool, input);
  expect(step).toMatchObject({ id: "c1", running: false, failed: false });
  expect(step.detail).toBe(detail);
});

test("known failures get a plain reason", () => {
  expect(note('{"error":"Blocked hostname x"}')).toBe("这个网站不让访问");
  expect(note("code user_has_control")).toBe("你正在操作这个页面");
  expect(note("timeout")).toBeUndefined();
});

const running = { state: "running" };

test.each([
  ["nodes", { action: "status" }, undefined],
  ["nodes", { invokeCommand: " " }, undefined],
  ["exec", { command: "ls" }, undefined],
  ["Screen_observe", {}, undefined],
  [
    "nodes",
    { action: "invoke", invokeCommand: "calendar.add", invokeParamsJson: '{"title":"周会"}' },
    { command: "calendar.add", node: "你的设备", params: { title: "周会" }, ...running },
  ],
  [
    "nodes",
    { command: "alarm.set", nodeId: "phone", params: "[1]" },
    { command: "alarm.set", node: "phone", params: {}, ...running },
  ],
  [
    "screen_observe",
    { app: "Safari" },
    { command: "screen.observe", node: "你的 Mac", params: { app: "Safari" }, ...running },
  ],
])("%s %j as a device command is %j", (tool, input, use) => {
  expect(deviceCallOf(tool, input)).toEqual(use);
});

test("a command ends ok, denied or failed", () => {
  const off = "CHANNEL_OFF：日历  没有打开\n下一步：打开日历";
  expect(outcomeOf(off, false)).toEqual({ state: "ok" });
  expect(outcomeOf(off, true)).toEqual({ state: "denied", note: "CHANNEL_OFF：日历 没有打开" });
  expect(outcomeOf("x".repeat(300), true)).toEqual({ state: "failed", note: "x".repeat(160) });
});

test("a command's ability and parameters", () => {
  expect(abilityOf("system.run")).toMatchObject({ title: "命令行", icon: "keyboard" });
  expect(abilityOf("camera.snap")).toEqual({ prefix: "", title: "camera.snap", icon: "monitor" });
  expect(
    paramLines({
      step: "加",
      title: "周会",
      empty: "",
      nested: { a: 1 },
      dueISO: "2001-11-28T08:00",
      hour: 9,
      all: false,
      constructor: 1,
    }),
  ).toEqual(["标题：周会", "到期：2001年11月28日 08:00", "时：9", "all：false", "constructor：1"]);
  expect(paramLines({ a: 1, b: 2, c: 3, d: 4, e: 5, f: 6 })).toHaveLength(5);
});
