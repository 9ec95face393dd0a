import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

let server: GatewayServer;
afterAll(async () => {
  await stopShells();
  await server?.stop();
});

/** What somebody can press, but for what is this device's own or leads out. */
const controls =
  "button:enabled:not([role=tab]), [role=switch]:not([data-disabled]), [role=combobox]:not([data-disabled])";
const elsewhere = /^(关闭|退出登录|打开|连接应用.*)$/;
const brief = { timeout: 2000 };

async function closeAll(page: Page): Promise<void> {
  do await page.keyboard.press("Escape");
  while (await page.locator("[role=menu], [role=dialog], [role=alertdialog]").count());
}

/** Presses all that a place offers, with the questions and choices that follow. */
async function pressAll(page: Page, place: Locator, open: () => Promise<unknown>): Promise<void> {
  for (let next = 0; next < 40; next++) {
    if (!(await place.isVisible())) {
      await closeAll(page);
      await open();
    }
    const control = place.locator(controls).nth(next);
    if ((await control.count()) === 0) return;
    if (elsewhere.test((await control.getAttribute("aria-label")) ?? (await control.innerText()).trim()))
      continue;
    await control.click({ ...brief, force: true }).catch(() => {});
    const choice = page
      .locator("[role=option]:not([data-selected]), [role=menuitem]:not([data-disabled])")
      .last();
    if (await choice.isVisible()) await choice.click(brief).catch(() => {});
    const question = page.getByRole("alertdialog").getByRole("button").last();
    if (await question.isVisible()) await question.click(brief).catch(() => {});
  }
}

/** Chooses every item of a menu. */
async function chooseAll(page: Page, owner: Locator): Promise<void> {
  for (let next = 0; ; next++) {
    await closeAll(page);
    if (!(await owner.isVisible())) return; // it was hidden
    await owner.click({ button: "right" });
    const item = page.getByRole("menu").locator("[role=menuitem]:not([data-disabled])").nth(next);
    await page.getByRole("menu").waitFor();
    if ((await item.count()) === 0) return;
    await item.click(brief).catch(() => {});
    const question = page.getByRole("alertdialog").getByRole("button").last();
    if (await question.isVisible()) await question.click(brief).catch(() => {});
  }
}

test("a guest is offered nothing that only the owner may do", async () => {
  const refused = new Set<string>();
  server = await startServer({ refusedGuest: (what) => refused.add(what) });
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools"));
  const shell = startShell({
    data,
    environment: {
      HALVEX_JOIN: server.switches.code({ access: "limited" }),
      HALVEX_PLATFORM: "darwin",
      HALVEX_TOOLS: join(data, "tools"),
    },
  });
  const page = await shell.page();
  const draft = page.getByRole("textbox", { name: "给 知夏 发消息" });
  await until(async () => {
    server.switches.approve();
    expect(await draft.isVisible()).toBe(true);
  });
  await draft.fill("只在我这里");

  const chats = page.getByRole("navigation", { name: "对话" });
  await chooseAll(page, chats.getByRole("button", { name: "阿衡" }).first());
  await chooseAll(page, page.getByRole("log").locator("p").last());

  const panel = page.getByRole("complementary", { name: "知夏 的资料" });
  for (const name of ["动态", "技能", "记忆"]) {
    const open = async () => {
      await page.reload();
      await page.getByRole("heading", { name: "知夏" }).getByRole("button").click();
      await panel.getByRole("tab", { name }).click();
    };
    await open();
    await pressAll(page, panel, open);
  }

  const settings = page.getByRole("dialog", { name: "设置" });
  for (const name of ["通用", "电脑", "权限", "保险库", "用量与账单"]) {
    const open = async () => {
      await page.keyboard.press("Meta+,");
      await settings.getByRole("navigation").getByRole("button", { name }).click();
    };
    await open();
    await pressAll(page, settings.locator("section").first(), open);
  }
  expect([...refused]).toEqual([]);
}, 300_000);
