import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

// The whole application with the practice gateway: what a person does with what was said.
let gateway: GatewayServer | undefined;

afterAll(async () => {
  await stopShells();
  await gateway?.stop();
});

test("a question is written anew and the former version comes back, the chat is handed out whole, and pictures are forwarded", async () => {
  gateway = await startServer();
  const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
  const page = await shell.page();
  const said = (text: string) =>
    page.locator("[role=log]:not([aria-hidden] *)").getByText(text, { exact: true });
  const choose = (name: string) => page.getByRole("menuitem", { name, exact: true }).click();
  const thanks = said("谢谢，帮大忙了。");
  await thanks.waitFor();

  await thanks.click({ button: "right" });
  await choose("改写这条");
  const draft = page.getByRole("textbox").last();
  await expect.poll(() => draft.innerText()).toContain("谢谢，帮大忙了。");
  await draft.fill("谢谢，再查一下天气。");
  await page.keyboard.press("Enter");
  await said("谢谢，再查一下天气。").waitFor();
  // The Bot has put its emoji there.
  await page.getByRole("log").getByText("👍").first().waitFor();
  await expect.poll(() => page.getByRole("button", { name: "停下" }).count()).toBe(0);
  expect(await thanks.count()).toBe(0);

  await draft.click();
  await page.keyboard.type("/branch");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "切到这一版" }).first().click();
  await thanks.waitFor();

  const path = join(shell.data, "对话.md");
  await page.getByRole("button", { name: "更多" }).first().click();
  await choose("导出对话…");
  const dialog = await until(async () => {
    const [asked] = (await shell.look()).dialogs;
    expect(asked?.kind).toBe("save");
    return asked!;
  });
  await dialog.answer(path);
  await page.getByText("已导出").waitFor();
  expect(readFileSync(path, "utf8")).toContain("谢谢，帮大忙了。");

  await draft.click();
  await page.keyboard.type("/select");
  await page.keyboard.press("Enter");
  await said("这几张是上次评审的白板。").click();
  await page.getByRole("button", { name: "转给…" }).click();
  await choose("小满");
  await expect.poll(() => page.getByRole("button", { name: /^去掉 / }).count()).toBe(4);
  await page.getByText("“这几张是上次评审的白板。”").waitFor();
});
