import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { startServer } from "../dev/server/server.ts";
import type { MenuItem } from "../src/main/desktop/desktop.ts";
import type { Host } from "../src/shared/channels.ts";
import { sendOff } from "./pages.ts";
import { type Shell, startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

afterEach(stopShells);

const panel = async (shell: Shell) => (await shell.look()).windows.find(({ query }) => query.quick === "1");
const press = async (shell: Shell, keys: string) => (await shell.look()).shortcuts[keys]?.();

/** The main window's page once that is at work: as it comes up, it takes the focus from the panel, which then goes. */
async function begun(shell: Shell): Promise<Page> {
  const page = await shell.page();
  await until(async () => expect((await page.evaluate(() => halvex.state())).phase).toBe("ready"));
  return page;
}

/** The shell with empty pages, for the application's own would size the panel and fill the tray. */
function startBare(): Shell {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  writeFileSync(join(data, "index.html"), "<!doctype html><title>Halvex Bot</title>");
  return startShell({ data, environment: { HALVEX_PAGES: data } });
}

/** Collects what the page hears of one push. */
const hear = (page: Page, push: "onOpen" | "onQuickShown") =>
  page.evaluateHandle((name) => {
    const heard: unknown[] = [];
    halvex[name]((value: unknown) => heard.push(value ?? null));
    return heard;
  }, push);

const lines = (items: MenuItem[]) =>
  items.map((item) => (item === "separator" ? "-" : [item.label, item.note].filter(Boolean).join(" | ")));

async function choose(items: MenuItem[], label: string): Promise<void> {
  for (const item of items) if (item !== "separator" && item.label === label) await item.run?.();
}

test("the shortcut brings the panel up and away, and a Bot opens from there in the main window", async () => {
  const shell = startBare();
  const main = await shell.page();
  const opened = await hear(main, "onOpen");
  expect(await panel(shell)).toBeUndefined();
  await press(shell, "Alt+Space");
  const page = await shell.page("?quick=1");
  const bounds = { x: 480, y: 220, width: 640, height: 120 };
  await until(async () => expect(await panel(shell)).toMatchObject({ visible: true, bounds }));

  for (const [asked, height] of [
    [1000, 440],
    [200.2, 201],
    [10, 64],
  ] as const) {
    await page.evaluate((wanted) => halvex.quickSize(wanted), asked);
    await until(async () => expect((await panel(shell))?.bounds.height).toBe(height));
  }
  const shown = await hear(page, "onQuickShown");
  await press(shell, "Alt+Space");
  expect((await panel(shell))?.visible).toBe(false);
  await page.evaluate(() => halvex.quickSize(150));
  await press(shell, "Alt+Space");
  await until(async () => expect(await shown.jsonValue()).toEqual([null]));
  await until(() => expect(page.evaluate(() => innerHeight)).resolves.toBe(150));

  await page.evaluate(() => halvex.quickOpen("a b"));
  expect((await panel(shell))?.visible).toBe(false);
  await until(async () => expect(await opened.jsonValue()).toEqual(["halvexbot://bot?id=a%20b"]));
});

test("a message begun before the Bots are known and then refused comes back into the panel, and goes out", async () => {
  const gateway = await startServer();
  try {
    // No page has listed them before, either.
    gateway.switches.trouble({ at: "agents.list", delay: 600_000 });
    const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
    await begun(shell);
    await press(shell, "Alt+Space");
    const page = await shell.page("?quick=1");
    await page.getByRole("textbox", { name: "想问什么" }).waitFor();
    await page.keyboard.type("周四有空吗");
    gateway.switches.calm();
    gateway.switches.trouble({ at: "chat.send", refuse: "forbidden", times: 1 });
    const field = page.getByRole("textbox", { name: "问 知夏" });
    await field.press("Enter");
    await page.getByRole("alert").getByText("没发出去：没有权限").waitFor();
    expect(await field.inputValue()).toBe("周四有空吗");
    expect(await panel(shell)).toMatchObject({ visible: true });
    await sendOff(field, "已发给 知夏，回复会出现在对话里");
    await until(async () => expect(await panel(shell)).toMatchObject({ visible: false }));

    gateway.switches.unreachable({ endpoint: 0 });
    gateway.switches.cut();
    await press(shell, "Alt+Space");
    await page.getByText("还没连上，发出去会排队").waitFor();
    await field.fill("那周五呢");
    await sendOff(field, "连上以后发给 知夏");
  } finally {
    await gateway.stop();
  }
});

test("what is typed behind a question on its way is the next one", async () => {
  const gateway = await startServer();
  try {
    gateway.switches.trouble({ at: "chat.send", delay: 600_000, times: 1 });
    const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
    await begun(shell);
    await press(shell, "Alt+Space");
    const page = await shell.page("?quick=1");
    const field = page.getByRole("textbox", { name: "问 知夏" });
    await field.fill("周四有空吗");
    await sendOff(field, "已发给 知夏");
    await page.keyboard.type("and on Friday?");
    gateway.switches.calm();
    await page.waitForTimeout(2500);
    expect(await field.inputValue()).toBe("and on Friday?");
    expect(await panel(shell)).toMatchObject({ visible: true });
  } finally {
    await gateway.stop();
  }
});

test("a question that opens its chat is seen there, wherever the reader was before", async () => {
  const gateway = await startServer();
  try {
    const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
    const main = await begun(shell);
    const log = main.getByRole("log", { name: "对话" });
    const below = () => log.evaluate((list) => list.scrollHeight - list.scrollTop - list.clientHeight);
    await log.hover();
    await main.mouse.wheel(0, -2000);
    await until(async () => expect(await below()).toBeGreaterThan(500));
    await press(shell, "Alt+Space");
    const page = await shell.page("?quick=1");
    await page.getByRole("textbox", { name: "问 知夏" }).fill("周四有空吗");
    await page.keyboard.press("Control+Enter");
    await log.getByText("周四有空吗", { exact: true }).waitFor();
    await until(async () => expect(await below()).toBeLessThan(2));
  } finally {
    await gateway.stop();
  }
});

test("a question for a Bot that is deleted meanwhile goes to no other before the person has seen to whom", async () => {
  const gateway = await startServer();
  try {
    const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
    const main = await begun(shell);
    await press(shell, "Alt+Space");
    const page = await shell.page("?quick=1");
    await page.getByRole("button", { name: "问 知夏" }).click();
    await page.getByRole("listitem").getByText("小满").click();
    await page.keyboard.type("only for you");
    await main.evaluate(() => halvex.call("agents.delete", { agentId: "digest", deleteFiles: true }));
    await page
      .getByRole("alert")
      .getByText(/^「小满」不在了.*知夏$/)
      .waitFor();
    await page.keyboard.press("Enter");
    await page.getByText("现在问的是 知夏").waitFor();
    const field = page.getByRole("textbox", { name: "问 知夏" });
    expect(await field.inputValue()).toBe("only for you");
    await sendOff(field, "已发给 知夏");
  } finally {
    await gateway.stop();
  }
});

test("the tray names the Bots that wait and those with news, and counts them", async () => {
  const shell = startBare();
  const page = await shell.page();
  const opened = await hear(page, "onOpen");
  const menu = async () => {
    await (await shell.look()).trays[0]?.clicked();
    return (await shell.look()).popUp;
  };
  expect(lines(await menu())).toEqual([
    "快速对话（⌥Space）",
    "-",
    "没有新消息",
    "-",
    "打开 Halvex Bot",
    "退出",
  ]);
  await page.evaluate(() =>
    halvex.reportTray([
      { id: "a", name: "小安", unread: 2, preview: "好了" },
      { id: "b", name: "小北", unread: 0, waiting: "读取日历" },
    ]),
  );
  expect(lines(await menu()).slice(2, 6)).toEqual([
    "等你回复",
    "小北 | 等你：读取日历",
    "有新消息",
    "小安 | 2 条新消息",
  ]);
  expect(await shell.look()).toMatchObject({
    trays: [{ title: "2", tooltip: "Halvex Bot · 2 个对话有新消息" }],
    dock: { badge: "2" },
  });
  await choose(await menu(), "小安");
  await until(async () => expect(await opened.jsonValue()).toEqual(["halvexbot://bot?id=a"]));

  await page.evaluate(() =>
    halvex.reportTray(Array.from({ length: 40 }, (_, n) => ({ id: `${n}`, name: "x", unread: 1 }))),
  );
  expect((await shell.look()).trays[0]?.title).toBe("30");
  await page.evaluate(() => halvex.setQuick({ tray: false }));
  expect(await shell.look()).toMatchObject({ trays: [], dock: { badge: "" } });
});

test("the settings of quick chat last", async () => {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  writeFileSync(join(data, "quick.json"), JSON.stringify({ shortcut: "Alt+Q", tray: "no", more: 1 }));
  const shell = startShell({ data });
  const page = await shell.page();
  const status = { enabled: true, background: false, tray: true, devBuild: true };
  expect(await page.evaluate(() => halvex.quick())).toEqual({ ...status, shortcut: "Alt+Q" });
  await page.evaluate(() => halvex.setQuick({ shortcut: "Alt+W" }));
  expect(Object.keys((await shell.look()).shortcuts)).toEqual(["Alt+W"]);
  expect(JSON.parse(readFileSync(join(data, "quick.json"), "utf8"))).toEqual({
    enabled: true,
    shortcut: "Alt+W",
    background: false,
    tray: true,
  });
  await page.evaluate(() => halvex.setQuick({ enabled: false }));
  expect((await shell.look()).shortcuts).toEqual({});
});

test("the right button stores a picture of the page where the person wants it", async () => {
  const shell = startShell();
  const page = await shell.page();
  const clicked = {
    media: "image",
    alt: "图",
    source: "data:image/gif;base64,R0lGODlh",
    link: "mailto:a@b.c",
  };
  await (await shell.look()).windows[0]?.rightClick(clicked);
  const { popUp } = await shell.look();
  expect(lines(popUp)).toEqual(["打开链接", "复制链接地址", "-", "复制图片", "存储图片…"]);
  await choose(popUp, "存储图片…");
  const [dialog] = await until(async () => {
    const { dialogs } = await shell.look();
    expect(dialogs).toHaveLength(1);
    return dialogs;
  });
  expect(dialog?.options).toMatchObject({ path: expect.stringMatching(/\/图\.gif$/) });
  const path = join(shell.data, "stored.gif");
  await dialog?.answer(path);
  await until(() => expect(readFileSync(path, "latin1")).toBe("GIF89a"));
  await choose(popUp, "复制链接地址");
  await until(async () => expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("a@b.c"));
});
