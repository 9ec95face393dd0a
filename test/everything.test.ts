import { afterEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import type { Host } from "../src/shared/channels.ts";
import { toolModeNames } from "../src/shared/local.ts";
import { pressAll } from "./press-all.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

let server: GatewayServer;

afterEach(async () => {
  await stopShells();
  await server.stop();
});

async function start() {
  server = await startServer();
  return startShell({ environment: { HALVEX_JOIN: server.switches.code() } }).page();
}

/** As long as one of these is open, the page may hold still. */
const open =
  ":is([role=menu], [role=listbox], [role=dialog], [role=alertdialog]):not([data-ending-style]), nav input";

/** Leads out of the window, or is a sheet's, or takes away what is visited. */
const except = /^(?!\[|main|阿衡 ›|阿衡 的资料|消息菜单)|新窗口|隐藏|› 删除|› (继续|重新开始)$|回应 [^👍›]/u;

test("whatever one presses, the list and the chat follow the gateway afterwards", async () => {
  const page = await start();
  const chats = page.getByRole("navigation", { name: "对话" });
  const row = chats.getByRole("button", { name: "阿衡" }).first();
  const log = page.getByRole("log");
  const elsewhere = (method: "agents.create" | "chat.inject", params: object) =>
    page.evaluate(
      ([method, params]) => (halvex.call as (...call: unknown[]) => Promise<unknown>)(method, params),
      [method, params] as const,
    );
  /** Each has the gateway tell something, which the page shows then. */
  const follows = {
    async list(news: string) {
      await elsewhere("agents.create", { name: news });
      await until(async () => expect(await chats.textContent()).toContain(news));
    },
    async chat(news: string) {
      await elsewhere("chat.inject", { sessionKey: "agent:analyst:main", message: news });
      await until(async () => expect(await log.textContent()).toContain(news));
    },
  };

  const faults: string[] = [];
  const used: string[] = [];
  const visit = (
    what: keyof typeof follows,
    place: string,
    press: (limit?: { timeout: number }) => Promise<unknown>,
  ) =>
    pressAll(page, {
      place,
      used,
      except,
      async open() {
        for (const key of ["Escape", "Escape"]) await page.keyboard.press(key);
        await press({ timeout: 3000 }).catch(async () => {
          await page.reload();
          await row.click();
          await press();
        });
      },
      async onUsed(name) {
        if (await page.locator(open).first().isVisible()) return;
        await follows[what](`新闻 ${used.length}`).catch(() => faults.push(name));
      },
    });
  await row.click();
  await follows.chat("早");
  await visit("list", "[role=menu]", (limit) => row.click({ button: "right", ...limit }));
  await visit("chat", "[role=menu]", async (limit) => {
    await row.click(limit);
    await log
      .getByText("早")
      .first()
      .click({ button: "right", ...limit });
  });
  await visit("chat", "main", (limit) => row.click(limit));
  await visit("chat", "aside[aria-label^=阿衡]", async (limit) => {
    await row.click(limit);
    await page.getByTitle("查看详情").click(limit);
  });
  expect(faults).toEqual([]);
});

test("what Bots may do with a connected app is what was chosen, also where its accounts differed", async () => {
  const page = await start();
  const apps = page.getByRole("dialog", { name: "连接应用" });
  const policy = () => page.evaluate(() => halvex.call("halvex.tools.policy"));
  const choose = async (kind: string, name: string) => {
    await apps.getByRole("combobox", { name: kind }).click();
    await page.getByRole("option", { name }).last().click(); // another list may still fade
    await apps.getByRole("combobox", { name: kind }).getByText(name).waitFor();
  };
  await page.getByRole("button", { name: "连接应用" }).click();
  for (const [tier, name] of Object.entries(toolModeNames)) {
    await page.evaluate(
      async (tiers) => {
        for (const [server, tier] of Object.entries(tiers))
          await halvex.call("halvex.tools.set", { server, reads: tier, writes: tier });
      },
      { github: "ask", "github-2": "review" } as const,
    );
    const github = apps.getByRole("button", { name: /^GitHub/ });
    const back = apps.getByRole("button", { name: "返回" });
    await github.click();
    await apps.getByText("各不相同").nth(1).waitFor();
    // Whoever leaves meanwhile and comes back sees what they chose.
    server.switches.trouble({ at: "halvex.tools.set", delay: 600_000 });
    await choose("查看和搜索", name);
    await back.click();
    await github.click();
    await apps.getByRole("combobox", { name: "查看和搜索" }).getByText(name).waitFor();
    server.switches.calm();
    await choose("改动、发送、删除", name);
    await back.click();
    const chosen = { reads: tier, writes: tier };
    await until(async () =>
      expect(await policy()).toMatchObject({ servers: { github: chosen, "github-2": chosen } }),
    );
  }
});
