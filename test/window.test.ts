import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { file } from "../src/renderer/demo/world/seeds/build.ts";
import type { Host } from "../src/shared/channels.ts";
import { inputMethod, restingPlace, sendOff } from "./pages.ts";
import { type Shell, startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

// The window pages in the real shell, against a gateway.
let gateway: GatewayServer;

beforeEach(async () => {
  gateway = await startServer();
});

afterEach(async () => {
  await stopShells();
  await gateway.stop();
});

const joined = () => startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
const entry = (page: Page, name: string) => page.locator("nav").getByText(name, { exact: true });
const comeBack = (page: Page) => page.evaluate(() => dispatchEvent(new Event("focus")));
const panel = async (shell: Shell) => (await shell.look()).windows.find(({ query }) => query.quick === "1");

test("a copied code leads from the first screen to the Bots", async () => {
  const shell = startShell();
  const page = await shell.page();
  await page.getByText("通过 Apple 登录").waitFor();
  await page.evaluate((code) => halvex.copy(code), gateway.switches.code());
  await comeBack(page);
  await page.getByText("用刚复制的连接码继续").click();
  const question = await until(async () => {
    const { dialogs } = await shell.look();
    expect(dialogs).toHaveLength(1);
    return dialogs[0];
  });
  question?.answer(true);
  await entry(page, "知夏").waitFor();
  expect(await page.getByText("用刚复制的连接码继续").count()).toBe(0);
});

test("signed out, the menu still opens the settings of this computer, but no apps", async () => {
  const shell = startShell();
  const page = await shell.page();
  await page.getByText("通过 Apple 登录").waitFor();
  const item = async (label: string) => {
    const [own] = (await shell.look()).menu;
    const items = typeof own === "object" ? own.items : [];
    return items?.find((one) => typeof one === "object" && one.label === label);
  };
  expect(await item("连接应用…")).toMatchObject({ enabled: false });
  const asked = await item("设置…");
  if (typeof asked === "object") await asked.run?.();
  const settings = page.getByRole("dialog", { name: "设置" });
  await settings.getByText("跟随系统").waitFor();
  expect(await settings.locator("nav button").allInnerTexts()).toEqual(["通用", "关于"]);

  await page.evaluate((code) => halvex.pair(code), gateway.switches.code());
  (await until(async () => (await shell.look()).dialogs[0] ?? expect.fail()))?.answer(true);
  await entry(page, "知夏").waitFor();
  expect(await settings.count()).toBe(0);
  expect(await item("连接应用…")).toMatchObject({ enabled: true });
});

test("a wrong code stays in its field, with the reason", async () => {
  const page = await startShell().page();
  await page.getByText("输入地址或连接码").click();
  await page.keyboard.type("HX1:abc");
  await page.keyboard.press("Enter");
  await page.getByRole("alert").waitFor();
  expect(await page.getByRole("textbox").inputValue()).toBe("HX1:abc");
  await page.keyboard.press("Escape");
  await page.getByText("通过 Apple 登录").waitFor();
});

test("links, keys and a window of its own show what they name", async () => {
  const shell = joined();
  const page = await shell.page();
  await entry(page, "小满").waitFor();

  await (await shell.look()).openLink("halvexbot://apps?id=notion");
  await page.getByRole("dialog", { name: "连接应用" }).waitFor();
  await page.keyboard.press("Control+k");
  await page.getByRole("dialog", { name: "搜索" }).waitFor();
  expect(await page.getByRole("dialog").count()).toBe(1);
  await page.keyboard.press("Control+k");
  await until(async () => expect(await page.getByRole("dialog").count()).toBe(0));
  await page.getByTitle("查看详情").hover();
  await page.getByTitle("查看详情").locator("[data-follow]").waitFor();

  await page.evaluate(() => halvex.popOut("digest"));
  const own = await shell.page("?solo=digest");
  await until(async () => expect(await own.title()).toBe("小满"));
  expect(await own.locator("nav").count()).toBe(0);
  // What a card or a word there leads to stands in the main window.
  await own.evaluate(() => location.assign("halvexbot://apps?id=notion"));
  await page.getByRole("dialog", { name: "连接应用" }).waitFor();
  await page.evaluate(() => halvex.unpair());
  await own.getByText("现在没有登录").waitFor();
});

test("a link from outside takes no letter, and its question no Enter, from whoever writes", async () => {
  const shell = joined();
  const page = await shell.page();
  await entry(page, "小满").waitFor();
  const draft = (name: string) => page.getByRole("textbox", { name: `给 ${name} 发消息` });
  const { openLink } = await shell.look();
  await draft("知夏").click();
  await page.keyboard.type("only ");
  void openLink("halvexbot://bot?id=digest");
  // What is spoken to the system comes without keys.
  const speak = await inputMethod(page);
  for (const letter of "for you") {
    await page.waitForTimeout(200);
    await speak("", letter);
  }
  await draft("小满").waitFor();
  await page.keyboard.type(" of all");
  expect((await draft("小满").innerText()).trim()).toBe("");
  await page.waitForTimeout(500); // just after a link no press counts
  await entry(page, "知夏").click();
  expect(await draft("知夏").innerText()).toBe("only for you");

  const bots = () => page.evaluate(async () => (await halvex.call("agents.list")) as { agents: unknown[] });
  const { length } = (await bots()).agents;
  void openLink("halvexbot://template?id=demo12345678");
  const install = page.getByRole("button", { name: "装上" });
  await page.getByRole("alertdialog").locator(":focus").waitFor();
  await page.keyboard.press("Enter");
  await install.waitFor({ state: "detached" });
  await page.keyboard.type(" now");
  expect(await draft("知夏").innerText()).toBe("only for you now");
  expect((await bots()).agents).toHaveLength(length);
});

test("what a link leads to lies beneath no question", async () => {
  const shell = joined();
  const page = await shell.page();
  await entry(page, "小满").waitFor();
  const { openLink } = await shell.look();
  const install = page.getByText("装上模板「晨报助手」？");
  for (const [link, name] of [
    ["settings", "设置"],
    ["settings?id=vault", "设置"],
    ["apps", "连接应用"],
  ]) {
    void openLink("halvexbot://template?id=demo12345678");
    await install.waitFor();
    void openLink(`halvexbot://${link}`);
    await page.getByRole("dialog", { name }).waitFor();
    await install.waitFor({ state: "detached" });
  }
});

test("an installed template leaves its Bot's chat open, and no question over it", async () => {
  const shell = joined();
  const page = await shell.page();
  await entry(page, "小满").waitFor();
  void (await shell.look()).openLink("halvexbot://template?id=demo12345678");
  const install = page.getByRole("button", { name: "装上" });
  await install.click();
  await page.getByRole("textbox", { name: "给 晨报助手 发消息" }).waitFor();
  await install.waitFor({ state: "detached" });
});

test.each([
  [100, 1],
  [900, 6],
])("what is typed while a screen comes for %i ms stands in its field", async (late, slower) => {
  const page = await joined().page();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: slower });
  await entry(page, "小满").waitFor();
  const bringSheet = await keepBack(page, /Opening-/);
  await page.route(/NewRoom|Apps-/, async (route) => {
    await page.waitForTimeout(late / 2);
    bringSheet();
    await page.waitForTimeout(late / 2);
    await route.continue();
  });
  const draft = page.getByRole("textbox", { name: "给 知夏 发消息" });
  await draft.click();
  await page.keyboard.press("Control+k");
  await page.keyboard.type("新建群聊");
  await page.getByRole("option", { name: /新建群聊/ }).waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type("the whole team of this week", { delay: 50 });
  const name = page.getByRole("textbox", { name: "群的名字" });
  await until(async () => expect(await name.inputValue()).toBe("the whole team of this week"));
  await page.keyboard.press("Escape");
  await name.waitFor({ state: "detached" });
  await page.keyboard.type("hi");
  expect((await draft.innerText()).trim()).toBe("hi");

  const apps = page.getByRole("button", { name: "连接应用" });
  await apps.press("Enter");
  // At once: what stood there while the screen was coming is still fading.
  await page.waitForFunction(() => document.activeElement?.ariaLabel === "连接应用");
  await page.keyboard.press("Escape");
  await until(async () => expect(await apps.evaluate((one) => one === document.activeElement)).toBe(true));
});

/** Keeps such code from the page until the answer is called. */
async function keepBack(page: Page, code: RegExp): Promise<() => void> {
  let bring = () => {};
  const wanted = new Promise<void>((done) => {
    bring = done;
  });
  await page.route(code, async (route) => {
    await wanted;
    await route.continue();
  });
  await page.evaluate(() => {}); // a busy page hears of the route later than of a key
  return bring;
}

test("while a question comes, Escape is for it and no key presses what stands behind it", async () => {
  const page = await joined().page();
  const ask = async () => {
    await entry(page, "小满").click({ button: "right" });
    await page.getByRole("menuitem", { name: "删除" }).click();
  };
  await entry(page, "小满").waitFor();
  const bring = await keepBack(page, /RemoveEntry/);
  const coming = page.getByRole("textbox", { name: "正在打开" });
  await ask();
  await page.keyboard.press("Escape");
  await coming.waitFor({ state: "detached" });

  await ask();
  await coming.waitFor();
  const met = page.evaluate(async () => {
    const all = new Set<string | null>();
    for (let at = document.activeElement; at?.textContent !== "取消"; at = document.activeElement) {
      all.add(at?.ariaLabel ?? null);
      // A timer would wait for the next frame.
      await new Promise((done) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = done;
        port2.postMessage("");
      });
    }
    return [...all];
  });
  bring();
  expect(await met).not.toContain("小满");
});

test("a word that an input method writes as a screen comes stands whole in its field", async () => {
  const page = await joined().page();
  await entry(page, "小满").waitFor();
  const compose = await inputMethod(page);
  const bring = await keepBack(page, /NewRoom/);
  const here = page.waitForResponse(/NewRoom.*js/);
  await page.keyboard.press("Control+Shift+n");
  await compose("ben");
  bring();
  await (await here).finished();
  await page.waitForTimeout(300);
  await compose("benzhou", "本周");
  await compose("fu", "复");
  const name = page.getByRole("textbox", { name: "群的名字" });
  await until(async () => expect(await name.inputValue()).toBe("本周复"));
});

test("what is typed stays together as the window becomes narrow, and goes on in the draft behind a new name", async () => {
  const page = await joined().page();
  const compose = await inputMethod(page);
  const resize = (width: number) => page.setViewportSize({ width, height: 700 });
  const draft = page.getByRole("textbox", { name: "给 知夏 发消息" });
  await resize(1300);
  await draft.click();
  await entry(page, "小满").click({ button: "right" });
  await page.getByRole("menuitem", { name: "重命名 Bot" }).click();
  await compose("zao", "早");
  await compose("b");
  await resize(600);
  await compose("bao", "报");
  await resize(1300);
  await page.keyboard.press("Enter");
  await until(async () => expect(await draft.evaluate((one) => one === document.activeElement)).toBe(true));
  await compose("ni", "你");
  await entry(page, "早报").click({ button: "right" });
  await page.getByRole("menuitem", { name: "置顶" }).click();
  await compose("men", "们");

  await page.getByTitle("查看详情").click();
  await page.getByRole("complementary", { name: "知夏 的资料" }).waitFor();
  await draft.click();
  await compose("h");
  await resize(600);
  await compose("hao", "好");
  expect(await draft.innerText()).toBe("你们好");

  await resize(1300);
  await page.getByTitle("查看详情").click();
  await page.getByTitle("点一下改名").click();
  await compose("summer", "夏夏");
  await page.keyboard.press("Control+2");
  await entry(page, "夏夏").waitFor();
});

test("a name that is given while the one before is on its way counts, too", async () => {
  const page = await joined().page();
  gateway.switches.trouble({ at: "agents.update", delay: 600_000, times: 1 });
  for (const [name, next] of [
    ["小满", "早报"],
    ["阿衡", "数据"],
  ] as const) {
    await entry(page, name).click({ button: "right" });
    await page.getByRole("menuitem", { name: "重命名 Bot" }).click();
    await page.getByRole("textbox", { name: "新名字" }).fill(next);
    await page.keyboard.press("Enter");
    await entry(page, next).waitFor();
  }
});

test("the list of a narrow window tells that the link is away, and takes letters for nothing", async () => {
  const page = await joined().page();
  const errors: Error[] = [];
  page.on("pageerror", (error) => errors.push(error));
  await page.setViewportSize({ width: 480, height: 700 });
  await entry(page, "小满").waitFor();
  await page.keyboard.type("早");
  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await page.getByRole("navigation", { name: "对话" }).getByText("正在连接…").waitFor();
  expect(errors).toEqual([]);
});

test("a yes that doesn't reach the gateway is told where the person looks, under the cards", async () => {
  const page = await joined().page();
  await page.getByText("不客气，会前一天我再提醒你。").last().waitFor();
  for (const command of ["make", "make test"]) {
    const request = { command, sessionKey: "agent:main:main" };
    void gateway.devices.hold({ kind: "exec", request });
  }
  const allow = page.getByRole("button", { name: "允许一次", exact: true });
  await until(async () => expect(await allow.count()).toBe(2));
  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await page.getByText("正在连接…").waitFor();
  const told = page.getByText("你的回答没有送到：还没连上云电脑");
  await until(async () => {
    await allow.last().click({ timeout: 500 });
    expect(await told.count()).toBe(1);
  });
  const bottom = (one: Element) => one.getBoundingClientRect().bottom;
  expect(await told.evaluate(bottom)).toBeLessThan(await page.getByRole("log").evaluate(bottom));
});

test("who travels finds the times and the time zone of the place where they are", async () => {
  const page = await joined().page();
  const browser = await page.context().newCDPSession(page);
  const travel = async (timezoneId: string) => {
    await browser.send("Emulation.setTimezoneOverride", { timezoneId });
    await comeBack(page);
  };
  const zone = page.getByRole("dialog").getByLabel("时区");
  await travel("Asia/Shanghai");
  await entry(page, "小满").click();
  await page.keyboard.press("Control+,");
  await zone.getByText("Asia/Tokyo", { exact: true }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByTitle("查看详情").click();
  const next = page.getByText(/下次/).first();
  const there = await next.innerText();
  await travel("Asia/Tokyo");
  await until(async () => expect(await next.innerText()).not.toBe(there));
  await page.keyboard.press("Control+,");
  await zone.getByText("自动检测（Asia/Tokyo）").waitFor();
});

test("a double click and a key that is held do what one press does", async () => {
  const page = await joined().page();
  await entry(page, "小满").click();
  await page.getByRole("textbox", { name: "给 小满 发消息" }).fill("明天东京天气怎么样？");
  await page.getByRole("button", { name: "发送" }).dblclick({ delay: 100 });
  await page.getByText("收到：「明天东京天气怎么样？」").last().waitFor();
  const said = page.getByRole("log").getByText(/明天东京天气怎么样？/);
  for (const line of [said.first(), said.last()]) {
    await line.click({ button: "right" });
    await page.getByRole("menuitem", { name: "置顶" }).click();
  }
  await page.getByRole("button", { name: "取消置顶" }).dblclick({ delay: 100 });
  await page.waitForTimeout(300);
  expect(await page.getByRole("button", { name: "置顶消息" }).count()).toBe(1);

  await page.getByTitle("查看详情").dblclick({ delay: 100 });
  await page.getByRole("complementary", { name: "小满 的资料" }).waitFor();
  await page.getByRole("button", { name: "搜索", exact: true }).dblclick({ delay: 100 });
  const search = page.getByRole("dialog", { name: "搜索" });
  await search.waitFor();
  await page.waitForTimeout(300);
  expect(await search.count()).toBe(1);

  await page.keyboard.press("Control+,");
  const choice = page.getByRole("switch", { name: /发送/ });
  await restingPlace(choice);
  await choice.dblclick({ delay: 100 });
  expect(await choice.getAttribute("aria-checked")).toBe("true");
  await choice.click();
  await page.getByRole("button", { name: "权限" }).click();
  await page.getByRole("button", { name: "添加" }).nth(1).click();
  for (const rule of ["all mail", "my diary"]) {
    await page.keyboard.type(rule);
    await page.keyboard.press("Enter");
  }
  const remove = page.getByRole("button", { name: "移除「all mail」" });
  const { x, y } = await restingPlace(remove);
  await page.mouse.move(x + 9, y + 9);
  await page.mouse.down();
  await Promise.all([page.mouse.up(), page.mouse.down({ clickCount: 2 })]);
  // The next rule takes its place under the button that is still down.
  await remove.waitFor({ state: "detached" });
  await page.mouse.up({ clickCount: 2 });
  await page.waitForTimeout(300);
  expect(await page.getByRole("button", { name: "移除「my diary」" }).count()).toBe(1);

  // The palette leads to a field whose draft is not to be sent yet.
  await page.keyboard.press("Escape");
  const field = page.getByRole("textbox", { name: "给 小满 发消息" });
  await field.fill("还没写完");
  await page.keyboard.press("Control+k");
  await page.keyboard.type("小满");
  await page.keyboard.down("Enter");
  await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  expect(await field.innerText()).toBe("还没写完");
});

test("a question from the quick panel stands in the Bot's chat", async () => {
  const shell = joined();
  const page = await shell.page();
  await entry(page, "小满").waitFor();
  await (await shell.look()).shortcuts["Alt+Space"]?.();
  const quick = await shell.page("?quick=1");
  await quick.getByPlaceholder("问 知夏").waitFor();
  await until(async () => expect((await panel(shell))?.bounds.height).toBeLessThan(110));

  await quick.keyboard.press("Tab");
  const field = quick.getByPlaceholder("问 阿衡");
  await field.fill("今天有什么新闻？");
  await field.dispatchEvent("keydown", { key: "Enter", isComposing: true });
  expect(await field.inputValue()).toBe("今天有什么新闻？");
  await sendOff(field, "已发给 阿衡");
  await until(async () => expect((await panel(shell))?.visible).toBe(false));
  await entry(page, "阿衡").click();
  await page.locator("main").getByText("今天有什么新闻？", { exact: true }).waitFor();

  await (await shell.look()).shortcuts["Alt+Space"]?.();
  await field.fill("再说一件");
  await field.press("Control+Enter");
  await page.locator("main").getByText("再说一件").waitFor();
  expect((await panel(shell))?.visible).toBe(false);

  await (await shell.look()).shortcuts["Alt+Space"]?.();
  await until(async () => expect((await panel(shell))?.visible).toBe(true));
  await field.blur();
  await quick.keyboard.press("Escape");
  await until(async () => expect((await panel(shell))?.visible).toBe(false));
});

test("a picture that can't be drawn to its end holds the window up no further than to the next start", async () => {
  const masked = (mask: string) => `<rect width="60" height="60" mask="url(#${mask})"/>`.repeat(12);
  const masks = Array.from({ length: 9 }, (_, at) => `<mask id="m${at + 1}">${masked(`m${at}`)}</mask>`);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">${masks.join("")}${masked("m9")}</svg>`;
  await gateway.stop();
  gateway = await startServer({
    answer: () => (reply) => {
      reply.write(said([file("画.svg", "drawing", { mimeType: "image/svg+xml" })]));
      reply.end(0);
    },
  });
  const data = Buffer.from(drawing).toString("base64");
  gateway.switches.trouble({ at: "artifacts.download", answer: { data } });
  const shell = joined();
  const page = await shell.page();
  // Its chats are there at the next start.
  await page.waitForFunction(() => localStorage.getItem("halvex.snapshot") !== null);
  await page.getByRole("textbox", { name: "给 知夏 发消息" }).fill("画");
  await page.keyboard.press("Enter");
  const answers = () => Promise.race([page.evaluate(() => true), sleep(8000, false)]);
  await until(async () => expect(await answers()).toBe(false));
  await shell.stop();

  const next = await startShell({ data: shell.data }).page();
  await next.getByText("把那条消息删除，再重新打开就好").waitFor();
  await next.getByText("画.svg").waitFor();
  const refused = next.evaluate(
    () => new Promise((done) => addEventListener("securitypolicyviolation", done, { once: true })),
  );
  await next.evaluate(() => Object.assign(new Image(), { src: "https://web.example/a.png" }));
  await refused;
});
