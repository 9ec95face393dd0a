import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { card, fence, file } from "../src/renderer/demo/world/seeds/build.ts";
import { reviewForm } from "../src/renderer/demo/world/seeds/notes.ts";
import type { Host } from "../src/shared/channels.ts";
import { inputMethod, restingPlace } from "./pages.ts";
import { startShell, stopShells } from "./shell.ts";

declare const halvex: Host;

let gateway: GatewayServer;

afterEach(async () => {
  await stopShells();
  await gateway?.stop();
});

/** The window of somebody who has just come to their Bots, on a Mac. */
async function begin() {
  gateway = await startServer({
    answer: (message) => {
      const question = { question: "几点？", options: ["八点", "九点"].map((label) => ({ label })) };
      const told = {
        你问我吧: card("ask", Date.now(), "", { ...question, allowCustom: true }, "ui__ask"),
        给我一张表: [said(fence("form", reviewForm))],
        给我两张图: [said([file("东京气温.png", "a3"), file("东京降水.png", "a4")])],
      }[message];
      return (
        told &&
        ((reply) => {
          reply.write(...told);
          reply.end(0);
        })
      );
    },
  });
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools"));
  const environment = {
    HALVEX_JOIN: gateway.switches.code(),
    HALVEX_PLATFORM: "darwin",
    HALVEX_TOOLS: join(data, "tools"),
  };
  const shell = startShell({ data, environment });
  const page = await shell.page();
  const draft = page.getByRole("textbox", { name: "给 知夏 发消息" });
  await draft.focus();
  const chat = page.getByRole("main").getByRole("log");
  return { shell, environment, page, keyboard: page.keyboard, draft, chat };
}

test("by keyboard a message is spoken, and corrected meanwhile", async () => {
  const { page, keyboard, draft, chat } = await begin();
  await keyboard.press("Tab");
  await keyboard.press("Enter");
  await draft.getByText("明天").waitFor();
  await keyboard.press("Shift+Tab");
  await keyboard.press("Control+Home");
  await keyboard.type("请");
  await draft.getByText("请帮我查一下明天东京的天气").waitFor();
  await keyboard.press("Enter");
  await chat.getByText("请帮我查一下明天东京的天气", { exact: true }).waitFor();
  await page.getByRole("button", { name: "听写", exact: true }).waitFor();
  expect(await draft.textContent()).toBe("");

  // In a thread likewise.
  await chat.getByText("谢谢，帮大忙了。").click({ button: "right" });
  await page.getByRole("menuitem", { name: "在线程里回复" }).click();
  await page.getByRole("textbox", { name: "想接着问什么" }).fill("还有一件事");
  await keyboard.press("Enter");
  const pane = page.getByRole("complementary");
  await pane.getByRole("button", { name: "听写", exact: true }).click();
  await expect.poll(() => pane.getByRole("textbox").inputValue()).toMatch(/明天/);
  await keyboard.press("Enter");
  await pane
    .getByRole("log")
    .getByText(/^帮我查一下明天/)
    .waitFor();
  expect(await pane.getByRole("textbox").inputValue()).toBe("");
});

test("by keyboard threads are opened and answered, and a routine is looked at", async () => {
  const { shell, environment, page, keyboard, chat } = await begin();
  const compose = await inputMethod(page);
  const pane = page.getByRole("complementary");
  await keyboard.type("后台查一下机票");
  await keyboard.press("Enter");
  const card = page.getByRole("button", { name: /^打开任务 / });
  await card.press("Enter");
  await pane.getByText("任务说明").waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("TEXTAREA");
  await keyboard.type("再便宜一点呢");
  await keyboard.press("Enter");
  await pane.getByRole("status").getByText("「再便宜一点呢」记下了").waitFor();
  await keyboard.press("Escape");
  await expect.poll(() => pane.count()).toBe(0);
  expect(await card.evaluate((element) => element === document.activeElement)).toBe(true);

  await page.locator("nav").getByText("小满", { exact: true }).click();
  for (const question of ["第一条再说说", "第二条呢"]) {
    await chat.getByText("今早的行业摘要").click({ button: "right" });
    await page.getByRole("menuitem", { name: "在线程里回复" }).press("Enter");
    await page.getByRole("dialog", { name: "在线程里回复" }).waitFor();
    await keyboard.type(question.slice(0, 3));
    // What was begun is there again, also in a new window.
    await keyboard.press("Escape");
    await page.reload();
    await page.locator("nav").getByText("小满", { exact: true }).click();
    await chat.getByText("今早的行业摘要").click({ button: "right" });
    await page.getByRole("menuitem", { name: "在线程里回复" }).press("Enter");
    await page.getByRole("dialog", { name: "在线程里回复" }).waitFor();
    await keyboard.type(question.slice(3));
    await keyboard.press("Enter");
    // An input method is in the middle of the next word as the thread comes.
    await compose("xie");
    await page.getByRole("complementary", { name: `${question}的线程` }).waitFor();
    await compose("xiexie", "谢谢");
    await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
    await keyboard.press("Enter");
    await pane.getByText("谢谢", { exact: true }).waitFor();
  }
  await keyboard.press("Escape");
  await expect.poll(() => pane.count()).toBe(0);
  await keyboard.type("a");
  expect((await page.getByRole("textbox", { name: "给 小满 发消息" }).innerText()).trim()).toBe("a");
  await keyboard.press("Backspace");
  await page.getByRole("button", { name: "第二条呢" }).press("Enter");
  await pane.getByRole("textbox").and(page.locator(":focus")).waitFor();
  await keyboard.type("你问我吧");
  await keyboard.press("Enter");
  await pane.getByLabel("或者自己写").click();
  await keyboard.type("7:30");
  await pane.getByRole("article", { name: "几点？" }).getByRole("button", { name: "发送" }).click();
  await keyboard.type("on friday");
  await keyboard.press("Enter");
  await pane.getByText("✎7:30").waitFor();
  await pane.getByText("on friday", { exact: true }).waitFor();
  await page.getByRole("button", { name: "第一条再说说" }).press("Enter");
  await pane.getByText("第一条再说说").last().waitFor();
  await pane.getByRole("article", { name: "你", exact: true }).last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "回复" }).click();
  await pane.getByRole("button", { name: "取消回复" }).click();

  // What somebody types on in a field for a password, which Escape has closed, is no answer.
  await pane.getByRole("textbox").and(page.locator(":focus")).waitFor();
  await keyboard.press("Control+,");
  const settings = page.getByRole("dialog", { name: "设置" });
  await settings.getByRole("button", { name: "保险库" }).click();
  await settings.getByRole("button", { name: "新项目" }).click();
  await page.getByRole("menuitem", { name: "登录信息" }).click();
  await settings.getByLabel("密码").press("Escape");
  await settings.waitFor({ state: "detached" });
  await keyboard.type("hunter2");
  expect(await pane.getByRole("textbox").inputValue()).toBe("");

  await page.getByTitle("看这个例行任务").press("Enter");
  const routine = page.getByRole("dialog", { name: "例行任务" });
  await routine.getByText("每天早上的行业摘要").waitFor();
  await keyboard.press("Escape");
  await page.getByTitle("看这个例行任务").press("Enter");
  await routine.getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("来自一个已删掉的例行任务").waitFor();
  await routine.waitFor({ state: "detached" });

  const name = page.getByRole("heading", { level: 1 }).getByRole("button");
  await name.press("Enter");
  await pane.getByRole("tab", { name: "动态" }).and(page.locator(":focus")).waitFor();
  // It drops the letters of an unfinished word, and nothing else.
  const unfinished = { key: "Escape", keyCode: 229 };
  await page.getByRole("textbox", { name: "给 小满 发消息" }).dispatchEvent("keydown", unfinished);
  expect(await pane.count()).toBe(1);
  await keyboard.press("Escape");
  await name.and(page.locator(":focus")).waitFor();

  await page.locator("nav").getByText("知夏", { exact: true }).click();
  await card.press("Enter");
  await pane.getByText("任务说明").click();
  await keyboard.type("好");
  expect(await pane.getByRole("textbox").inputValue()).toBe("好");
  await pane.getByRole("button", { name: "关闭线程" }).click();
  await expect.poll(() => pane.count()).toBe(0);
  // It is no longer listed, but what was made there can still be had.
  await card.press("Enter");
  await pane.getByText("任务说明").waitFor();
  expect(await pane.getByRole("button", { name: "关闭线程" }).count()).toBe(0);

  // What was said there does not wait to be said again, however soon the page ends.
  const again = async (page: Page) => {
    await page.locator("nav").getByText("知夏", { exact: true }).click();
    await page.getByRole("button", { name: /^打开任务 / }).press("Enter");
    return page.getByRole("complementary").getByRole("textbox");
  };
  await pane.getByRole("textbox").fill("就这样吧");
  await page.reload();
  const field = await again(page);
  expect(await field.inputValue()).toBe("就这样吧");
  const browser = await page.context().newCDPSession(page);
  const crashed = page.waitForEvent("crash");
  await field.click();
  await field.press("Enter");
  browser.send("Page.crash").catch(() => {});
  await crashed;
  await shell.stop();
  const next = await startShell({ data: shell.data, environment }).page();
  expect(await (await again(next)).inputValue()).toBe("");
  await next.getByRole("complementary").getByText("就这样吧", { exact: true }).waitFor();
});

test("a thread stays at its end, tells whoever reads further up what has come, and has its last message written anew", async () => {
  const { page, keyboard, chat } = await begin();
  const pane = page.getByRole("complementary");
  await chat.getByText("谢谢，帮大忙了。").click({ button: "right" });
  await page.getByRole("menuitem", { name: "在线程里回复" }).click();
  const long = Array.from({ length: 60 }, (_, line) => `第 ${line} 行`).join("\n");
  await page.getByRole("textbox", { name: "想接着问什么" }).fill(long);
  await keyboard.press("Enter");
  await pane.getByText("已完成").waitFor();
  const log = pane.getByRole("log");
  const toEnd = () =>
    log.evaluate((list) => Math.round(list.scrollHeight - list.scrollTop - list.clientHeight));
  await expect.poll(toEnd).toBe(0);
  expect(await log.locator("time").count()).toBe(1);
  await page.setViewportSize({ width: 1300, height: 500 });
  await expect.poll(() => log.evaluate((list) => list.clientHeight)).toBeLessThan(400);
  await expect.poll(toEnd).toBe(0);

  // What it was asked about can be seen again.
  const source = () => chat.getByText("谢谢，帮大忙了。").boundingBox();
  await chat.evaluate((list) => list.scrollTo(0, 0));
  await expect.poll(async () => (await source())?.y ?? 500).toBeGreaterThanOrEqual(500);
  await log.getByTitle("跳到原消息").click();
  await expect.poll(async () => (await source())?.y).toBeLessThan(500);
  await pane.getByRole("button", { name: "回到最新" }).click();

  const field = pane.getByRole("textbox", { name: "在这个线程里接着说…" });
  await field.fill("给我一张表");
  await keyboard.press("Enter");
  await pane.getByRole("button", { name: "就这样约" }).waitFor();
  await expect.poll(toEnd).toBe(0);

  await field.fill("给我两张图");
  await keyboard.press("Enter");
  await log.locator("[data-media]").first().click();
  await page.getByRole("dialog", { name: "媒体 1/2" }).waitFor();
  await keyboard.press("ArrowRight");
  await page.getByRole("dialog", { name: "媒体 2/2" }).getByText("东京降水.png · 2 / 2").waitFor();
  await keyboard.press("Escape");

  gateway.switches.trouble({ at: "chat.send", delay: 600_000, times: 1 });
  await field.fill("还有呢");
  await keyboard.press("Enter");
  await log.hover();
  await page.mouse.wheel(0, -800);
  const end = pane.getByRole("button", { name: "回到最新" });
  await end.waitFor();
  gateway.switches.calm();
  await end.getByText("1 条新消息").click();
  await expect.poll(toEnd).toBe(0);

  // Words are looked for where the focus is.
  await field.press("Meta+f");
  await keyboard.type("第 3 行");
  const finding = pane.getByRole("search");
  await finding.getByText(/^\d+\/\d+$/).waitFor();
  await expect.poll(() => log.locator("[data-match]").count()).toBe(1);
  await keyboard.press("Escape");
  await field.and(page.locator(":focus")).waitFor();
  await chat.first().focus();
  await keyboard.press("Meta+f");
  await page.getByRole("main").getByRole("search").waitFor();
  expect(await finding.count()).toBe(0);
  await keyboard.press("Escape");

  await log.getByText("还有呢", { exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除" }).click();
  await expect.poll(() => log.getByText("还有呢", { exact: true }).count()).toBe(0);
  await pane.getByRole("button", { name: "撤销" }).click();

  await log.getByText("还有呢", { exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "回复" }).click();
  await field.fill("先放着");
  await log.getByText("还有呢", { exact: true }).click({ button: "right" });
  await keyboard.press("Escape");
  await field.and(page.locator(":focus")).waitFor();
  await pane.getByRole("button", { name: "收起" }).click();
  await chat.getByRole("button", { name: /^第 0 行/ }).click();
  await log.getByText("还有呢", { exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "改写这条" }).click();
  await keyboard.type("？");
  await keyboard.press("Enter");
  await log.getByText("收到：「还有呢？」").waitFor();
  expect(await log.getByText("还有呢", { exact: true }).count()).toBe(0);
  expect(await field.inputValue()).toBe("先放着");

  // The keys mean what they mean in the chat.
  await pane.getByRole("button", { name: "取消回复" }).waitFor();
  await field.press("Escape");
  await pane.getByRole("button", { name: "取消回复" }).waitFor({ state: "detached" });
  await keyboard.press("Control+,");
  await page.getByRole("switch", { name: /^使用.*发送$/ }).click();
  await keyboard.press("Escape");
  await field.press("Enter");
  expect(await field.inputValue()).toBe("先放着\n");
  await field.press("Control+Enter");
  await pane.getByText("先放着", { exact: true }).waitFor();

  // Where the thread lies over the draft, it takes the words.
  await page.setViewportSize({ width: 950, height: 500 });
  await page.locator("[data-list] [aria-current]").first().click();
  await keyboard.type("又想到");
  expect(await field.inputValue()).toBe("又想到");

  // Why something can't be done is told where the reader is.
  const close = pane.getByRole("button", { name: "关闭线程" });
  await close.waitFor();
  await log.evaluate((list) => list.scrollTo(0, 0));
  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await close.click();
  const told = await pane.getByText(/^没能关闭：/).boundingBox();
  expect(told?.y).toBeLessThan(500);

  // What did not go out is deleted by one press, and comes back by another.
  await pane.getByRole("button", { name: "收起" }).click();
  await page.getByRole("textbox", { name: "给 知夏 发消息" }).fill("一封长信");
  await keyboard.press("Control+Enter");
  const letter = chat.getByText("一封长信", { exact: true });
  await chat.getByRole("button", { name: "删除", exact: true }).click();
  await letter.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "撤销" }).click();
  await letter.waitFor();
});

test("in a narrow window the list alone tells which Bot waits, and an open chat which other one", async () => {
  const { page } = await begin();
  await page.setViewportSize({ width: 420, height: 700 });
  const request = { command: "ls", sessionKey: "agent:digest:main" };
  gateway.devices.hold({ kind: "exec", request });
  const above = page.getByRole("alert").getByText("小满 正在等你批准");
  await above.waitFor();
  await page.getByRole("button", { name: "返回" }).click();
  await page.getByText("等你处理：").waitFor();
  await above.waitFor({ state: "detached" });

  // A file that is dropped on an entry waits in that one's draft.
  const input = await page.context().newCDPSession(page);
  const { x, y } = await restingPlace(page.locator("nav").getByText("周会小组", { exact: true }));
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await input.send("Input.dispatchDragEvent", { type, x: x + 5, y: y + 5, data });
  await page.getByRole("button", { name: "去掉 asides.test.ts" }).waitFor();
  await page.getByRole("textbox", { name: "输入消息，或直接发送" }).and(page.locator(":focus")).waitFor();
});

test("in a room's own window, too, words are found", async () => {
  const { shell, page } = await begin();
  await page.evaluate(() => halvex.popOut("room:gweekly"));
  const own = await shell.page("?solo=room%3Agweekly");
  await own.getByRole("button", { name: "在聊天中查找" }).click();
  await own.keyboard.type("评审");
  await own.getByRole("search").getByText("3/3").waitFor();
});
