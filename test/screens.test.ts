import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import type { Host } from "../src/shared/channels.ts";
import { inputMethod, restingPlace } from "./pages.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

// The main path of each larger screen, on the real shell and over the real wire.

let gateway: GatewayServer;
let shell: ReturnType<typeof startShell>;
let page: Page;

beforeEach(async () => {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools"));
  gateway = await startServer();
  shell = startShell({
    data,
    environment: {
      HALVEX_JOIN: gateway.switches.code(),
      HALVEX_PLATFORM: "darwin",
      HALVEX_TOOLS: join(data, "tools"),
    },
  });
  page = await shell.page();
  await page.getByRole("textbox", { name: "给 知夏 发消息" }).waitFor();
});

afterEach(async () => {
  await stopShells();
  await gateway.stop();
});

const press = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true }).first().click();

/** What the gateway answers now, as text. */
const ask = (method: "config.get" | "cron.list" | "halvex.rules.list") =>
  page.evaluate(async (name) => {
    const call = halvex.call as unknown as (method: string) => Promise<unknown>;
    return JSON.stringify(await call(name));
  }, method);

async function menu(button: Locator, item: string | RegExp): Promise<void> {
  await button.click();
  await page.getByRole("menuitem", { name: item }).click();
}

test("a person takes over a Bot's browser, signs in, and the Bot learns the steps without the password", async () => {
  await menu(page.getByRole("button", { name: "更多" }).last(), "教它做一件事");
  const watch = page.getByRole("dialog", { name: "知夏 的电脑" });
  await watch.getByLabel("从哪个网址开始").fill("shop.example/login");
  await press(watch, "开始");

  const picture = watch.getByRole("img", { name: "它的浏览器画面" });
  await watch.getByText("正在记步骤").waitFor();
  await picture.waitFor();
  const field = watch.getByLabel("在页面上输入");
  await field.fill("half a");
  await (await shell.look()).openLink("halvexbot://bot?id=digest");
  const question = page.getByRole("alertdialog", { name: "就这样关掉？" });
  await question.locator(":focus").waitFor();
  await page.keyboard.press("Enter");
  await question.waitFor({ state: "detached" });
  await page.keyboard.type(" word");
  expect(await field.inputValue()).toBe("half a word");
  const compose = await inputMethod(page);
  await compose("ni");
  await page.waitForTimeout(500); // just after a link no press counts
  await press(watch, "只填入");
  expect(await field.inputValue()).toBe("half a wordni");
  await compose("ni", "你");
  // What could not be filled in stands there still, and the screen says why.
  await expect.poll(async () => (await field.inputValue()) && watch.innerText()).toBe("");
  // The mail field, in the middle of a picture of 1280 by 800.
  const { x, y, width, height } = await restingPlace(picture);
  const scale = Math.min(width / 1280, height / 800);
  const mail = [x + width / 2 + (200 - 640) * scale, y + height / 2 + (216 - 400) * scale] as const;
  // A picture that was overtaken by the next has no size.
  await picture.evaluate(async (image: HTMLImageElement, [clientX, clientY]) => {
    const overtaken = new Promise((done) => image.addEventListener("error", done, { once: true }));
    image.src = "blob:";
    await overtaken;
    image.dispatchEvent(new MouseEvent("click", { bubbles: true, clientX, clientY }));
  }, mail);
  const drawn = () =>
    field.evaluate((input) => getComputedStyle(input).getPropertyValue("-webkit-text-security"));
  for (const [text, key, letters] of [
    ["me@a.example", "Tab", "none"],
    ["hunter2", "Enter", "disc"],
  ] as const) {
    await expect.poll(drawn).toBe(letters);
    await field.fill(text);
    await field.press(key);
  }
  await watch.getByText(/打开 https:\/\/shop\.example\/orders.*订单 · 示例商店/).waitFor();
  gateway.switches.cut();

  await press(watch, /^录完了/);
  await watch.getByLabel("叫什么").fill("看订单");
  await press(watch, "发给 知夏");
  const told = page.getByRole("log").getByText("「看订单」").first();
  await told.waitFor();
  expect(await told.innerText()).toContain("输入了一段文字（内容没发给你，用的时候问我）");
  expect(await page.content()).not.toContain("hunter2");
});

test("a person connects an app and a server of their own, though the gateway starts anew meanwhile", async () => {
  await press(page, "连接应用");
  const apps = page.getByRole("dialog", { name: "连接应用" });
  await press(apps, /^Notion/);
  await press(apps, "返回");
  expect(await apps.locator(":focus").textContent()).toMatch(/^Notion/);
  await press(apps, /^Notion/);
  await apps.getByLabel("内部集成密钥").fill("ntn-1");
  const { openLink } = await shell.look();
  for (const leave of [
    () => page.keyboard.press("Escape"),
    () => openLink("halvexbot://apps?id=connected"),
  ]) {
    await leave();
    const question = page.getByRole("alertdialog");
    await question.waitFor();
    // Just after a link has brought the window forward no press counts.
    await until(async () => {
      if (await question.isVisible()) await press(question, "取消");
      expect(await question.count()).toBe(0);
    });
  }
  await press(apps, "连接");
  await apps.getByRole("combobox", { name: "查看和搜索" }).waitFor();

  const add = async (address: string, token = "", name = new URL(address).hostname) => {
    await press(apps, "返回");
    await press(apps, /^MCP 服务器/);
    await apps.getByLabel("名字").fill(name);
    await apps.getByLabel("地址").fill(address);
    await apps.getByLabel("Bearer 令牌").fill(token);
    await press(apps, "添加");
  };
  await add("https://fixed.example/mcp", "token-1", "slack");
  await apps.getByText("https://fixed.example/mcp").waitFor();
  const written = await ask("config.get");
  expect(written).toContain("fixed.example");
  expect(written).not.toContain("token-1");
  // To take back what its tools were allowed. It is named like an app.
  await press(apps, /^slack .*能用/);
  await apps.getByRole("combobox", { name: "改动、发送、删除" }).waitFor();
  await press(apps, "返回");

  await press(apps, /^Notion/);
  await add("https://tools.example/mcp");
  // The person's own browser shows the page, and they agree or not.
  const decide = async (pages: number, allow: boolean) => {
    await expect.poll(async () => (await shell.look()).browsed.length).toBe(pages);
    const address = (await shell.look()).browsed.at(-1) ?? "";
    const form = new URL(address).searchParams;
    if (allow) form.set("allow", "1");
    return (await fetch(new URL("/tools/authorize", address), { method: "POST", body: form })).text();
  };
  expect(await decide(1, true)).toContain("连上了");
  await press(apps, /^tools\.example .*已连接/);
  await press(apps, "重新登录");
  expect(await decide(2, false)).toContain("你取消了授权");
  // What was signed out for the new sign-in can still be signed in to, also after a while.
  await press(apps, "返回");
  await page.reload();
  await press(page, "连接应用");
  await press(apps, /^已连接/);
  await press(apps, /^tools\.example .*要处理/);
  await press(apps, "登录并连接");
  expect(await decide(3, true)).toContain("连上了");
  await apps.getByText("✓ 已连接").waitFor();
});

test("a person makes a Bot and a room, and gives the Bot a skill, updates and less to remember", async () => {
  await press(page, "新建 Bot");
  const making = page.getByRole("dialog", { name: "创建新 Bot" });
  const called = making.getByLabel("名字");
  await press(making, /^研究员/);
  await called.fill("小研");
  await page.keyboard.press("Escape");
  await press(page, "新建 Bot");
  expect(await called.inputValue()).toBe("小研");
  await press(making, "取消");
  await press(page, "新建 Bot");
  await press(making, /^研究员/);
  expect(await called.inputValue()).toBe("研究员");
  await press(making, "创建");
  await page.getByRole("heading", { name: "研究员" }).getByRole("button").click();

  const panel = page.getByRole("complementary", { name: "研究员 的资料" });
  await panel.getByRole("combobox", { name: "向我发送更新" }).click();
  await page.getByRole("option", { name: "每天" }).click();
  await panel.getByText("每天 9:00 左右").waitFor();
  expect(await ask("cron.list")).toContain("主动汇报");

  gateway.switches.trouble({ at: "agents.update", delay: 300 });
  await press(panel, "编辑 Bot 头像");
  await page.getByRole("radio", { name: "兔子" }).check({ force: true });
  await page.getByRole("radio", { name: "粉色" }).check({ force: true });
  await page.keyboard.press("Escape");

  await panel.getByRole("tab", { name: "技能" }).click();
  await press(panel, "写一个新技能");
  const skill = page.getByRole("dialog", { name: "写一个新技能" });
  await skill.getByLabel(/^名字/).fill("order-report");
  await skill.getByLabel(/^什么时候用/).fill("要看订单时用");
  await page.reload();
  await press(page.getByRole("navigation"), /^研究员/);
  await page.getByRole("heading", { name: "研究员" }).getByRole("button").click();
  await panel.getByRole("tab", { name: "技能" }).click();
  await press(panel, "写一个新技能");
  await press(skill, "存成技能");
  await press(panel, "写一个新技能");
  expect(await skill.getByLabel(/^名字/).inputValue()).toBe("");
  await page.keyboard.press("Escape");

  const known = page.getByRole("dialog", { name: "技能 order-report" });
  await panel.getByRole("button", { name: /^order-report 要看订单时用/ }).click();
  await press(known, "编辑");
  await press(known, "保存");
  await known.waitFor({ state: "detached" });
  await panel.getByRole("button", { name: /^order-report 要看订单时用/ }).click();
  await press(known, "编辑");
  await known.getByLabel(/^什么时候用/).fill("要看退货时用");
  const changeElsewhere = (from: string, to: string) =>
    page.evaluate(
      async ([from, to]) => {
        const skill = { agentId: "main", name: "order-report" };
        const file = (await halvex.call("halvex.skills.read", skill)) as { content: string; hash: string };
        const content = file.content.replace(from, to);
        await halvex.call("halvex.skills.save", { ...skill, content, base: file.hash });
      },
      [from, to] as const,
    );
  await changeElsewhere("订单", "库存");
  await press(known, "保存");
  await known.getByText("刚刚在别处改过了").waitFor();
  expect(await known.getByLabel(/^什么时候用/).inputValue()).toBe("要看退货时用");
  await page.keyboard.press("Escape");
  await press(page.getByRole("alertdialog"), "关掉");

  // Whoever writes on while it is being saved saves the rest next.
  await panel.getByRole("button", { name: /^order-report/ }).click();
  await press(known, "编辑");
  await known.getByLabel(/^什么时候用/).fill("要退款时用");
  gateway.switches.trouble({ at: "halvex.skills.save", delay: 600_000, times: 1 });
  await press(known, "保存");
  await known.getByLabel(/^它照着做/).fill("先看订单号。");
  await page.waitForTimeout(400); // sooner it would be a double click
  gateway.switches.calm();
  await press(known, "保存");
  await known.waitFor({ state: "detached" });
  await panel.getByRole("button", { name: /^order-report 要退款时用/ }).click();
  await known.getByText("先看订单号。").waitFor();

  // Whoever closes it meanwhile loses nothing, even if it is refused.
  await press(known, "编辑");
  await known.getByLabel(/^它照着做/).fill("先看金额。");
  await changeElsewhere("退款", "换货");
  gateway.switches.trouble({ at: "halvex.skills.save", delay: 600_000, times: 1 });
  await press(known, "保存");
  await page.keyboard.press("Escape");
  await known.waitFor({ state: "detached" });
  gateway.switches.calm();
  await page.getByText("研究员 · 技能 order-report：技能「order-report」没存成，写的还留着").waitFor();
  await panel.getByRole("button", { name: /^order-report/ }).click();
  expect(await known.getByLabel(/^它照着做/).inputValue()).toBe("先看金额。");
  await press(known, "保存");
  await known.waitFor({ state: "detached" });

  await panel.getByRole("tab", { name: "记忆" }).click();
  const memory = panel.getByText("回复先说结论，再说原因。");
  await memory.waitFor();
  await panel.getByRole("button", { name: "忘掉这条" }).nth(1).click();
  await memory.waitFor({ state: "detached" });

  await page.setViewportSize({ width: 420, height: 800 });
  await panel.getByRole("tab", { name: "资料库" }).click();
  await press(panel, "它的工作区");
  await panel.getByRole("button", { name: "notes", exact: true }).press("Enter");
  await panel.getByText("最近改过的").waitFor({ state: "detached" });
  expect(await panel.locator(":focus").count()).toBe(1);
  await press(panel, /^会议纪要/);
  await page.getByRole("textbox", { name: /^关于「notes/ }).click();
  await page.keyboard.press("Escape");
  await panel.getByRole("tab", { name: "动态" }).click();
  await press(panel, "新建例行任务");
  const draft = page.getByRole("textbox", { name: "给 研究员 发消息" });
  await expect.poll(() => draft.evaluate((field) => field === document.activeElement)).toBe(true);
  await draft.click();
  // In half of a laptop's screen the details lie over the chat, and give way to whoever writes there.
  await page.setViewportSize({ width: 756, height: 800 });
  await page.getByRole("heading", { name: "研究员" }).getByRole("button").click();
  await panel.waitFor();
  await page.keyboard.type("?");
  await panel.waitFor({ state: "detached" });
  expect(await draft.innerText()).toContain("?");
  await page.setViewportSize({ width: 1200, height: 800 });

  await press(page, "搜索");
  await page.keyboard.type("新建群聊");
  await page.getByRole("option", { name: /新建群聊/ }).click();
  const room = page.getByRole("dialog", { name: "新建群聊" });
  await room.getByText("研究员", { exact: true }).click();
  await room.getByLabel("群的名字").fill("小队");
  await press(room, "建群");
  await page.getByRole("heading", { name: "小队" }).waitFor();
  await page.reload();
  const chats = page.getByRole("navigation", { name: "对话" });
  await chats.getByRole("button", { name: "小队" }).waitFor();
  await chats.getByRole("button", { name: "研究员" }).locator("[data-shape=drop]").waitFor();
});

test("a person sets a rule, keeps a login and removes it, removes a device, and signs out", async () => {
  await menu(page.getByRole("button", { name: "账户和设置" }), /^设置/);
  const settings = page.getByRole("dialog", { name: "设置" });
  const open = (name: string) => press(settings.getByRole("navigation"), name);
  const agree = (name: string) => press(page.getByRole("alertdialog"), name);

  await open("权限");
  gateway.switches.trouble({ at: "halvex.rules.set", refuse: "断了", times: 1 });
  await settings.getByRole("button", { name: "添加" }).nth(1).click();
  await settings.getByRole("textbox", { name: "始终询问" }).fill("付钱之前");
  await page.keyboard.press("Enter");
  await settings.getByText("付钱之前").waitFor();
  await settings.getByText("管不到这台 Mac 上的操作").waitFor();
  await settings.getByText("改过的规则还没送到").waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type("发信之前");
  await open("保险库");
  await open("权限");
  await settings.getByRole("textbox", { name: "始终询问" }).press("Enter");
  await settings.getByText("发信之前").waitFor();
  await settings.getByText("改过的规则还没送到").waitFor({ state: "detached" });

  const login = async () => {
    await open("保险库");
    await menu(settings.getByRole("button", { name: "新项目" }), /登录信息/);
  };
  await login();
  await settings.getByLabel("密码").press("Escape");
  await settings.waitFor({ state: "detached" });
  await page.keyboard.type("hunter2");
  expect(await page.getByRole("textbox").last().innerText()).not.toContain("hunter2");
  await menu(page.getByRole("button", { name: "账户和设置" }), /^设置/);
  await login();
  const fill = async () => {
    for (const [label, text] of [
      ["名字", "示例商店"],
      ["网站", "shop.example"],
      ["用户名或邮箱", "me@a.example"],
      ["密码", "hunter2"],
    ] as const)
      await settings.getByLabel(label).fill(text);
  };
  await fill();
  for (const key of ["Escape", "Control+k"]) {
    await page.keyboard.press(key);
    await agree("取消");
  }
  // Nobody sees that they write on behind what was refused, or behind what they have thrown away.
  gateway.switches.trouble({ at: "/session/vault", refuse: "密码不对", times: 1 });
  await press(settings, "保存");
  await settings.getByText("密码不对").waitFor();
  const password = settings.getByLabel("密码", { exact: true });
  await password.click();
  await page.keyboard.type("hunter3");
  expect(await password.inputValue()).toBe("hunter3");
  await open("权限");
  await agree("不保存");
  await login();
  expect(await password.inputValue()).toBe("");
  await fill();
  await press(settings, "保存");
  await settings.getByText("示例商店").waitFor();
  // Another device gives it a new name while its password is written anew here.
  await press(settings, "编辑");
  await page.evaluate(async () => {
    const { items } = (await halvex.session("/session/vault")) as { items: { id: string; label: string }[] };
    const { id } = items.find(({ label }) => label === "示例商店")!;
    await halvex.session(`/session/vault/${id}`, { method: "PATCH", body: { label: "新商店", values: {} } });
  });
  await password.fill("hunter4");
  await press(settings, "保存");
  await settings.getByText("新商店").waitFor();
  await press(settings, "删除");
  await agree("删除");
  await settings.getByText("新商店").waitFor({ state: "detached" });

  await open("电脑");
  const phone = settings.getByText("iPhone · 上次在线", { exact: false });
  await phone.waitFor();
  await settings.getByRole("button", { name: "移除" }).last().click();
  await agree("移除");
  await phone.waitFor({ state: "detached" });

  // The rule that was not sent goes out when the page is opened again.
  await open("权限");
  await expect.poll(() => ask("halvex.rules.list")).toContain("付钱之前");
  await open("通用");
  await press(settings, "退出登录");
  await agree("退出登录");
  await page.getByText("输入地址或连接码").waitFor();
});

test("no press lets in a stranger, or agrees to a skill, that has just come before another or was not read", async () => {
  const bindings = [{ agentId: "main", match: { channel: "slack", accountId: "zhixia" } }];
  const config = { channels: { slack: { accounts: { zhixia: {} } } }, bindings };
  const wait = (...names: string[]) => {
    gateway.switches.calm();
    const drafts = names.map((id, at) => ({ id, skillName: id, createdAtMs: -at }));
    const requests = names.map((id) => ({
      id,
      channel: "slack",
      accountId: "zhixia",
      senderId: id,
    }));
    for (const [at, answer] of Object.entries({
      "config.get": { config },
      "channels.pairing.list": { requests },
      "skills.workshop.list": { drafts },
      "skills.workshop.read": { content: `${"先看一眼\n".repeat(99)}再转发给他` },
    }))
      gateway.switches.trouble({ at, answer });
    for (const at of ["channels.pairing.approve", "skills.workshop.applyDraft"])
      gateway.switches.trouble({ at, refuse: "答应了" });
  };
  await page.getByRole("heading", { name: "知夏" }).getByRole("button").click();
  for (const name of ["批准", "收下"]) {
    wait("朋友");
    gateway.switches.cut();
    const yes = page.getByRole("button", { name, exact: true });
    await expect.poll(() => yes.count()).toBe(1);
    await page.evaluate((name) => {
      new MutationObserver((_, watch) => {
        const all = [...document.querySelectorAll("button")].filter((one) => one.textContent === name);
        if (all.length < 2) return;
        watch.disconnect();
        all[0]!.click();
        document.body.dataset.pressed = name;
      }).observe(document.body, { childList: true, subtree: true });
    }, name);
    wait("生人", "朋友");
    gateway.switches.cut();
    await page.locator(`[data-pressed="${name}"]`).waitFor();
    await expect.poll(() => yes.first().isEnabled()).toBe(true);
    const agreed = page.getByText("答应了");
    expect(await agreed.count()).toBe(0);
    await yes.first().click();
    if (name === "收下") {
      const skill = page.getByRole("dialog", { name: "看改了什么" });
      const keep = skill.getByRole("button", { name }).and(page.locator(":not([aria-disabled])"));
      await keep.click();
      await page.waitForTimeout(500);
      expect(await agreed.count()).toBe(0);
      await skill.getByText("再转发给他").scrollIntoViewIfNeeded();
      await keep.click();
    }
    await agreed.first().waitFor();
  }
});

test("no screen breaks over a gateway and a cloud service that answer nonsense", async () => {
  const odd = ["constructor", "__proto__", "..", "", "a\u202e\nb", 7, null, {}].map((word) => ({
    ...Object.fromEntries(
      ["id", "name", "label", "title", "path", "state", "kind", "status", "source", "text", "reason"].map(
        (key) => [key, word],
      ),
    ),
    ...Object.fromEntries(
      ["savedAt", "usedAt", "until", "slot", "size", "checkedAt"].map((key) => [key, 1e20]),
    ),
    fields: [{ key: word, required: true }],
    currency: word,
    source: "vezuzido-workshop",
  }));
  const lists = ["catalog", "connections", "servers", "backups", "machines", "items", "grants", "proposals"];
  const more = ["skills", "drafts", "requests", "entries", "files", "providers", "ask", "allow"];
  const answer = Object.fromEntries([...lists, ...more].map((name) => [name, odd]));
  const paths = ["connectors", "mcp", "backups", "machines", "vault", "vault/grants", "plan", "proposals"];
  const methods = ["halvex.tools.policy", "halvex.memory.list", "skills.status", "skills.workshop.list"];
  const others = ["sessions.files.list", "channels.status", "channels.pairing.list", "halvex.rules.list"];
  for (const at of [...paths.map((path) => `/session/${path}`), ...methods, ...others, "usage.status"])
    gateway.switches.trouble({ at, answer });
  gateway.switches.trouble({ at: "device.pair.setupCode", answer: { setupCode: "A".repeat(6000) } });

  const broken: string[] = [];
  page.on("console", (line) => line.type() === "error" && broken.push(line.text()));
  const settled = () => page.waitForTimeout(500);
  const links = [
    ...["connected", "constructor", "__proto__"].map((id) => `apps?id=${id}`),
    ...["general", "backups", "permissions", "vault", "usage"].map((id) => `settings?id=${id}`),
  ];
  for (const link of links) {
    await (await shell.look()).openLink(`halvexbot://${link}`);
    await page.getByRole("dialog").first().waitFor();
    await settled();
  }
  await press(page, "连接手机");
  await page.getByRole("img", { name: "连接二维码" }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.getByRole("heading", { name: "知夏" }).getByRole("button").click();
  for (const name of ["技能", "资料库", "记忆", "动态"]) {
    await page.getByRole("tab", { name }).click();
    await settled();
  }
  expect(broken.filter((line) => !line.startsWith("Failed to load resource"))).toEqual([]);
});
