import { chromium, devices } from "playwright-core";
import { createServer } from "vite";
import { expect, test } from "vitest";
import { startServer } from "../dev/server/server.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { card } from "../src/renderer/demo/world/seeds/build.ts";

const question = { question: "周会改到哪天？", options: [{ label: "周三" }, { label: "周五" }] };

const own = (path: string): string => new URL(path, import.meta.url).pathname;

test("a person joins with a code, talks by touch, sends a photo from a tunnel, makes a Bot and comes back", {
  timeout: 240_000,
}, async () => {
  const heard: string[] = [];
  const gateway = await startServer({
    answer: (message) => (reply) => {
      heard.push(message);
      const asks = card("ask", Date.now(), "好", question, "ui__ask");
      const answer = message === "问我" ? asks : [said("好，[重新连接](halvexbot://setup?code=x)")];
      reply.end(400, () => reply.write(...answer));
    },
  });
  const pages = await createServer({
    root: own("../phone"),
    logLevel: "error",
    cacheDir: own("../.build/vite-phone"),
    server: { port: 0, hmr: false, watch: null, fs: { strict: false } },
  });
  await pages.listen();
  const browser = await chromium.launch({
    executablePath: process.env.HALVEX_BROWSER,
    args: ["--no-sandbox"],
  });
  try {
    const phone = await browser.newContext({ ...devices["iPhone 15"] });
    phone.setDefaultTimeout(60_000);
    const page = await phone.newPage();
    await page.goto(`${pages.resolvedUrls!.local[0]}?web`);
    // Two tabs keep their first secrets at the same time.
    const kept = await page.evaluate(`(async () => {
      const { sealedStore } = await import("/host/sealed.ts");
      const tabs = [0, 1].map(() => sealedStore({ now: Date.now, after: () => () => {} }));
      await Promise.all(tabs.map((tab, place) => tab.set(String(place), "secret " + place)));
      return Promise.all(tabs.map((tab, place) => tab.get(String(1 - place))));
    })()`);
    expect(kept).toEqual(["secret 1", "secret 0"]);
    await page.getByRole("button", { name: "输入地址或连接码" }).tap();
    await page.getByPlaceholder("云电脑的地址，或者连接码").fill(gateway.switches.code());
    await page.getByRole("button", { name: "继续" }).tap();

    await page.getByRole("button", { name: /小满/ }).first().tap();
    const field = page.getByRole("textbox", { name: /小满/ });
    await field.fill("问我");
    const tapTwice = async (name: string) => {
      const button = page.getByRole("button", { name });
      // The chat may still be sliding in.
      await button.tap({ trial: true });
      const { x, y, width, height } = (await button.boundingBox())!;
      for (const pause of [80, 0]) {
        await page.touchscreen.tap(x + width / 2, y + height / 2);
        await page.waitForTimeout(pause);
      }
    };
    // The second tap of two must not stop the reply.
    await tapTwice("发送");
    await page.getByRole("radio").first().tap();
    await expect.poll(() => heard, { timeout: 60_000 }).toEqual(["问我", "周三"]);

    await page.getByRole("button", { name: "发送" }).waitFor();
    await phone.setOffline(true);
    gateway.switches.cut();
    const photo = { name: "照片.png", mimeType: "image/png", buffer: await page.screenshot() };
    await page.locator("input[type=file]").setInputFiles(photo);
    await field.fill("看看这张");
    await page.getByRole("button", { name: "发送" }).tap();
    await phone.setOffline(false);
    await page.getByRole("img", { name: "照片.png" }).waitFor();
    await expect.poll(() => heard.at(-1), { timeout: 60_000 }).toBe("看看这张");

    await page.getByRole("button", { name: /^返回/ }).tap();
    await page.getByRole("button", { name: "新建 Bot" }).tap();
    await page.getByPlaceholder("给你的 Bot 起个名字").fill("小秋");
    await page.getByRole("button", { name: "创建" }).tap();
    await page.getByRole("textbox", { name: "给 小秋 发消息" }).waitFor();
    await page.getByTitle("查看详情").tap();
    const profile = page.getByRole("dialog", { name: "小秋 的资料" });
    await profile.getByRole("button", { name: "编辑" }).tap();
    await page.getByLabel("它负责什么").last().fill("每天早上理报表");
    await profile.getByRole("button", { name: "返回" }).tap();
    await page.getByText("刚才写的会丢掉。").waitFor();
    await page.getByRole("button", { name: "不保存" }).tap();
    await profile.getByRole("button", { name: "更多" }).tap();
    await page.getByRole("menuitem", { name: "删除 Bot" }).tap();
    await page.getByRole("button", { name: "删除", exact: true }).tap();
    // Its profile goes with it, and no other takes its place.
    await page.getByRole("textbox", { name: /^给 (?!小秋)/ }).waitFor();
    await expect.poll(() => page.getByRole("dialog").count()).toBe(0);

    await page.reload();
    await page.getByRole("button", { name: "账户" }).tap();
    await page.getByRole("menuitem", { name: "新手引导" }).tap();
    await page.getByRole("button", { name: "下一步" }).waitFor();
    await tapTwice("下一步");
    await page.getByRole("heading", { name: "它有自己的电脑" }).waitFor();
    await page.reload();
    const chat = page.getByRole("button", { name: /小满/ }).first();
    const { x, y } = (await chat.boundingBox())!;
    const finger = await phone.newCDPSession(page);
    const touch = (type: "touchStart" | "touchEnd", touchPoints: { x: number; y: number }[]) =>
      finger.send("Input.dispatchTouchEvent", { type, touchPoints });
    await touch("touchStart", [{ x: x + 80, y: y + 20 }]);
    await page.getByRole("menuitem", { name: "标为未读" }).waitFor();
    await touch("touchEnd", []);
    const last = (await page.getByRole("menuitem", { name: "删除" }).boundingBox())!;
    expect(last.y + last.height).toBeLessThan(page.viewportSize()!.height);
    await page.getByRole("menuitem", { name: "标为未读" }).tap();
    // A tablet may have a mouse.
    await chat.click({ button: "right" });
    await page.getByRole("menuitem", { name: "标为未读" }).waitFor();
    await page.keyboard.press("Escape");
    await page.getByRole("menu").waitFor({ state: "detached" });
    await chat.tap();
    await page.getByText("问我", { exact: true }).last().waitFor();
    // What a Bot writes joins no gateway.
    await page.getByText("重新连接").last().waitFor();
    expect(await page.locator("a[href^=halvexbot]").count()).toBe(0);
  } finally {
    await browser.close();
    await pages.close();
    await gateway.stop();
  }
});
