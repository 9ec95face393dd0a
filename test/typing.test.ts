import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Locator } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { card, fence } from "../src/renderer/demo/world/seeds/build.ts";
import type { Host } from "../src/shared/channels.ts";
import { createRandom } from "./random.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

// Somebody types as fast as anybody can, here and there, while all that can comes in between, each time in another
// order. The name of the test says which: SEED plays that one again. WORDS asks for a longer run.
declare const halvex: Host;

const count = Number(process.env.WORDS ?? 60);
const seed = Number(process.env.SEED) || Date.now() % 1_000_000;
let random: () => number;
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
const upTo = (most: number) => Math.ceil(random() * most);

const newWord = () =>
  Array.from({ length: 2 + upTo(6) }, () => pick([..."abcdefghijklmnopqrstuvwxyz"])).join("");

/** Whoever pauses for longer may be led elsewhere. */
const pause = 800;

let gateway: GatewayServer;

afterEach(async () => {
  await stopShells();
  await gateway?.stop();
});

async function start() {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools"));
  const shell = startShell({
    data,
    environment: {
      HALVEX_JOIN: gateway.switches.code(),
      HALVEX_PLATFORM: "darwin",
      HALVEX_TOOLS: join(data, "tools"),
    },
  });
  const page = await shell.page();
  await page.getByRole("navigation", { name: "对话" }).getByText("小满", { exact: true }).waitFor();
  return { shell, page };
}

/** What a field holds; a draft ends in a space that can't be told from none. */
const textIn = async (field: Locator) => {
  const value = await field.evaluate((field: HTMLInputElement) => field.value);
  return (value ?? (await field.innerText())).replaceAll("\u00a0", " ").trim();
};

interface Place {
  name: string;
  /** The Bot in whose chat it is, if any. */
  bot?: string;
  /** Leads there by presses; whoever writes at once writes there. */
  go(): Promise<unknown>;
  /** What stands there, wherever one was taken meanwhile. */
  read(): Promise<string>;
  text: string;
  /** Takes so many letters. */
  longest?: number;
  /** Begins empty each time. */
  fresh?: boolean;
  /** How often Enter follows at once, and what it does with the words. */
  enter?: number;
  entered?(text: string): unknown;
  leave?(): Promise<unknown>;
}

test(`${count} words stand where they were typed (SEED=${seed})`, {
  timeout: 60_000 * count,
}, async () => {
  random = createRandom(seed); // a second try types the same
  gateway = await startServer({
    answer: (message) => (reply) => {
      const [asked, site] = message.split(" ");
      const login = { site, kind: "login", refs: { username: "e1", password: "e2" } };
      reply.write(
        ...(asked === "登录" ? card(message, Date.now(), "", login, "ui__secure_form") : [said("好")]),
      );
      reply.end(upTo(900));
    },
  });
  const { shell, page } = await start();
  const { keyboard } = page;
  const { openLink } = await shell.look();
  await page.evaluate(() => halvex.setLocal({ channels: { shell: true } }));
  await page.evaluate(() => halvex.popOut("digest"));

  const chats = page.getByRole("navigation", { name: "对话" });
  const log = page.getByRole("main").getByRole("log");
  const pane = page.getByRole("complementary");
  const sheet = page.getByRole("dialog");
  const question = page.getByRole("alertdialog");
  const names: Record<string, string> = {
    main: "知夏",
    analyst: "阿衡",
    gallery: "卡片一览",
    digest: "小满",
    team: "周会小组",
  };
  const draftOf = (bot: string, within = page) =>
    within.getByRole("textbox", { name: `给 ${names[bot]} 发消息` });
  const show = async (bot: string, within = page) => {
    const chats = within.getByRole("navigation", { name: "对话" });
    await chats.getByText(names[bot]!, { exact: true }).first().click();
    await draftOf(bot, within).waitFor();
  };
  const elsewhere = async (method: string, params: object) => {
    // The link may just have been cut.
    await until(async () => expect((await page.evaluate(() => halvex.state())).phase).toBe("ready"));
    return page.evaluate(
      ([method, params]) => (halvex.call as (...call: unknown[]) => Promise<unknown>)(method, params),
      [method, params] as const,
    );
  };

  const sent: Record<string, string[]> = { main: [], analyst: [] };
  const draft = (bot: string): Place => ({
    name: "draft",
    bot,
    go: () => show(bot),
    read: () => show(bot).then(() => textIn(draftOf(bot))),
    text: "",
    enter: 0.4,
    entered: (text) => sent[bot]?.push(text),
  });
  let number = 0;
  const cardField = (label: string, ask: (title: string) => Promise<unknown>): Place => {
    const field = log.getByLabel(label).last();
    return {
      name: label,
      bot: "gallery",
      async go() {
        await show("gallery");
        await ask(`card${++number}.example`);
        await log.getByRole("article", { name: `card${number}.example` }).waitFor();
        await field.click();
      },
      read: () => show("gallery").then(() => textIn(field)),
      text: "",
      fresh: true,
    };
  };
  const thread = async () => {
    await show("gallery");
    if (await pane.isVisible()) return;
    await page.getByRole("button", { name: "后台任务" }).click();
    await page.getByRole("region", { name: "后台任务" }).getByRole("button", { name: "thread" }).click();
  };
  const places: Place[] = [
    draft("main"),
    draft("analyst"),
    cardField("议题", (title) => {
      const form = fence("form", {
        title,
        submit: "好",
        fields: [{ id: title, label: "议题", type: "text" }],
      });
      return elsewhere("chat.inject", { sessionKey: "agent:gallery:main", message: form });
    }),
    cardField("密码", (title) =>
      elsewhere("chat.send", {
        sessionKey: "agent:gallery:main",
        message: `登录 ${title}`,
        idempotencyKey: title,
      }),
    ),
    {
      name: "thread",
      bot: "gallery",
      async go() {
        await thread();
        await pane.getByRole("textbox").click();
        await keyboard.press("Control+End");
      },
      read: () => thread().then(() => textIn(pane.getByRole("textbox"))),
      text: "",
      enter: 0.3,
      entered: async (text) => {
        await thread();
        await pane.getByText(text, { exact: true }).waitFor();
      },
    },
    {
      name: "group's name",
      async go() {
        await chats.getByRole("button", { name: this.text, exact: true }).click({ button: "right" });
        await page.getByRole("menuitem", { name: "重命名" }).click();
        await page.getByRole("textbox", { name: "分组名字" }).waitFor();
      },
      read: async () => (await chats.locator("[data-flip^=head] button").first().innerText()).trim(),
      text: "group",
      fresh: true,
      longest: 24,
    },
    {
      name: "vault",
      async go() {
        await keyboard.press("Control+,");
        await sheet.getByRole("button", { name: "保险库" }).click();
        await sheet.getByRole("button", { name: "新项目" }).click();
        await page.getByRole("menuitem", { name: "登录信息" }).click();
        await sheet.getByLabel("密码").click();
      },
      read: () => textIn(sheet.getByLabel("密码")),
      text: "",
      fresh: true,
      async leave() {
        await sheet.getByRole("button", { name: "关闭" }).click();
        await question.getByRole("button", { name: "不保存" }).click();
        await sheet.waitFor({ state: "detached" });
      },
    },
  ];

  const device = (await start()).page;
  await show("team", device);
  const others = { digest: await shell.page("?solo=digest"), team: device };
  const theirs = { digest: "", team: "" };
  const writeIn = (bot: keyof typeof others) => async () => {
    const word = newWord();
    theirs[bot] += word;
    await draftOf(bot, others[bot]).pressSequentially(word, { delay: 30 });
  };
  const led = (to: Locator) => async () => {
    await to.or(question).first().waitFor();
    await wait(500); // sooner no press counts
    if (await question.isVisible()) await question.getByRole("button", { name: "取消" }).click();
    else if (await sheet.isVisible()) {
      await sheet.getByRole("button", { name: "关闭" }).click();
      // On a slow computer they are led there amid their words, and write on in it.
      if (await question.isVisible()) await question.getByRole("button", { name: "关掉" }).click();
    }
  };
  /** What comes, and perhaps what the person does about it once they have written. */
  const comes: Record<string, (bot: string) => Promise<unknown>> = {
    "a reply": (bot) =>
      elsewhere("chat.inject", { sessionKey: `agent:${bot}:main`, message: "说完了。\n\n".repeat(upTo(20)) }),
    "a question": (bot) =>
      gateway.devices.call({
        command: "shell.run",
        params: { command: "touch a" },
        sessionKey: `agent:${bot}:main`,
        timeoutMs: 1500,
      }),
    "a list of Bots": () => elsewhere("agents.update", { agentId: "digest", name: "小满" }),
    "a lost link": async () => gateway.switches.cut(),
    "another window's words": writeIn("digest"),
    "another device's words": writeIn("team"),
    "a link to a chat": () => openLink("halvexbot://bot?id=digest").then(() => led(draftOf("digest"))),
    "a link to an app": () =>
      openLink("halvexbot://apps?id=notion").then(() => led(sheet.filter({ hasText: "Notion" }))),
  };

  // What there is to write in from the start.
  await chats.getByText("周会小组", { exact: true }).first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "移至" }).click();
  await page.getByRole("menuitem", { name: "创建分组" }).click();
  await page.getByRole("textbox", { name: "分组名字" }).waitFor();
  await keyboard.type("group");
  await keyboard.press("Enter");
  await show("gallery");
  await log.getByText("不客气～").click({ button: "right" });
  await page.getByRole("menuitem", { name: "在线程里回复" }).click();
  await sheet.getByRole("textbox", { name: "想接着问什么" }).waitFor();
  await keyboard.type("thread");
  await keyboard.press("Enter");
  await pane.getByRole("textbox").waitFor();

  const faults: object[] = [];
  for (let typed = 0; typed < count; ) {
    const place = pick(places);
    const what = pick(Object.keys(comes));
    let words = newWord();
    for (let more = upTo(6); more > 0 && words.length < (place.longest ?? 60) - 8; more--)
      words += ` ${newWord()}`;
    typed += words.split(" ").length;
    const begins = upTo(words.length - 1); // whoever has not begun to write may be led elsewhere
    const enters = random() < (place.enter ?? 0);

    // Where the chat that it leads to is open already, nothing tells when the link has been followed.
    if (what === "a link to a chat") await show("main");
    await place.go();
    if (place.text && !place.fresh) words = ` ${words}`;
    let coming: Promise<unknown> | undefined;
    let slowest = 0;
    let last = Date.now();
    for (const [index, letter] of [...words].entries()) {
      if (index === begins) coming = comes[what]?.(place.bot ?? "main");
      await keyboard.type(letter);
      slowest = Math.max(slowest, Date.now() - last);
      last = Date.now();
      await wait(20 + random() * 60);
    }
    if (enters || place.longest) await keyboard.press("Enter");
    const next = await coming;
    if (next instanceof Function) await next();
    const whole = place.fresh ? words : place.text + words;
    if (enters) await place.entered?.(whole);
    const meant = enters ? "" : whole;
    place.text = await place.read();
    if (place.text !== meant && slowest < pause)
      faults.push({ typed, place: place.name, what, meant, found: place.text });
    await place.leave?.();
  }
  expect(faults).toEqual([]);

  const heard = async (bot: string) => {
    const history = await elsewhere("chat.history", { sessionKey: `agent:${bot}:main`, limit: 1e4 });
    const { messages } = history as { messages: { role: string; content: string }[] };
    return messages.flatMap(({ role, content }) =>
      role === "user" && /^[a-z ]+$/.test(content) ? content : [],
    );
  };
  for (const [bot, texts] of Object.entries(sent))
    await until(async () => expect(await heard(bot)).toEqual(texts));
  for (const bot of ["digest", "team"] as const) {
    await show(bot);
    for (const field of [draftOf(bot, others[bot]), draftOf(bot)])
      await until(async () => expect(await textIn(field)).toBe(theirs[bot]));
  }
});
