import { beforeEach, expect, test } from "vitest";
import { said } from "../src/renderer/demo/world/runs.ts";
import { card } from "../src/renderer/demo/world/seeds/build.ts";
import { restingPlace } from "./pages.ts";
import { gateway, inList, open, page, phone, phoneBeside } from "./phone.ts";

const question = { question: "周会改到哪天？", options: [{ label: "周三" }, { label: "周五" }] };

/** What the person's Bots were told. */
let heard: string[];
beforeEach(() => {
  heard = [];
});

phoneBeside({
  answer: (message) => (reply) => {
    heard.push(message);
    const asks = card("ask", Date.now(), "好", question, "ui__ask");
    const answer = message === "问我" ? asks : [said("好，[重新连接](halvexbot://setup?code=x)")];
    reply.end(400, () => reply.write(...answer));
  },
});

const joined = () => open(gateway.switches.code());

/** Taps as quickly as a hurried thumb, however long the page takes for the first one. */
async function tapTwice(name: string): Promise<void> {
  const { x, y, width, height } = await restingPlace(page.getByRole("button", { name }));
  const finger = await phone.newCDPSession(page);
  const at = Date.now() / 1000;
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  for (const timestamp of [at, at + 0.1]) {
    await Promise.all([
      finger.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints, timestamp }),
      finger.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [], timestamp }),
    ]);
    await page.waitForTimeout(80);
  }
}

test("two tabs that keep their first secrets at the same time can both read them", async () => {
  await open();
  const kept = await page.evaluate(`(async () => {
    const { sealedStore } = await import("./sealed.js");
    const tabs = [0, 1].map(() => sealedStore({ now: Date.now, after: () => () => {} }));
    await Promise.all(tabs.map((tab, place) => tab.set(String(place), "secret " + place)));
    return Promise.all(tabs.map((tab, place) => tab.get(String(1 - place))));
  })()`);
  expect(kept).toEqual(["secret 1", "secret 0"]);
});

test("a person joins with a code and answers a Bot's question by touch", async () => {
  await open();
  await page.getByRole("button", { name: "输入地址或连接码" }).tap();
  await page.getByPlaceholder("云电脑的地址，或者连接码").fill(gateway.switches.code());
  await page.getByRole("button", { name: "继续" }).tap();
  await inList(/小满/).tap();
  await page.getByRole("textbox", { name: /小满/ }).fill("问我");
  // The second tap of two must not stop the reply.
  await tapTwice("发送");
  // What was typed into the card outlives the page.
  await page.getByLabel("或者自己写").fill("周四");
  await page.reload();
  await inList(/小满/).tap();
  await expect.poll(() => page.getByLabel("或者自己写").inputValue()).toBe("周四");
  await page.getByRole("radio").first().tap();
  await expect.poll(() => heard).toEqual(["问我", "周三"]);
});

test("a sign-in is not told why the code before it was refused", async () => {
  await open();
  await page.getByRole("button", { name: "输入地址或连接码" }).tap();
  for (const entry of ["hx1:x", gateway.url]) {
    await page.getByPlaceholder("云电脑的地址，或者连接码").fill(entry);
    await page.getByRole("button", { name: "继续" }).tap();
    if (entry !== gateway.url) await page.getByRole("alert").getByText("连接码不对").waitFor();
  }
  await page.getByText("核对码").first().waitFor();
  expect(await page.getByText("连接码不对").count()).toBe(0);
});

test("a photo that was sent from a tunnel arrives behind it, and shows large", async () => {
  await joined();
  await inList(/小满/).tap();
  await page.getByRole("textbox", { name: /小满/ }).fill("看看这张");
  await phone.setOffline(true);
  gateway.switches.cut();
  const photo = { name: "照片.png", mimeType: "image/png", buffer: await page.screenshot() };
  await page.locator("input[type=file]").setInputFiles(photo);
  await page.getByRole("button", { name: "发送" }).tap();
  await phone.setOffline(false);
  const sent = page.getByRole("button", { name: "看 照片.png" });
  await sent.waitFor();
  await expect.poll(() => heard).toEqual(["看看这张"]);
  await sent.tap();
  const large = page.getByRole("dialog").getByRole("img", { name: "照片.png" });
  await large.waitFor();
  await page.getByRole("button", { name: "关闭" }).tap();
  await large.waitFor({ state: "detached" });
});

test("a new Bot is made, and goes with its profile", async () => {
  await joined();
  await page.getByRole("button", { name: "新建 Bot" }).tap();
  await page.getByPlaceholder("给你的 Bot 起个名字").fill("小秋");
  await page.getByRole("radio", { name: "雪白" }).check({ force: true });
  await page.getByRole("button", { name: "关闭" }).tap();
  await page.getByRole("button", { name: "新建 Bot" }).tap();
  await expect.poll(() => page.getByRole("radio", { name: "雪白" }).isChecked()).toBe(true);
  await page.getByRole("button", { name: "创建" }).tap();
  await page.getByRole("textbox", { name: "给 小秋 发消息" }).waitFor();
  const profile = page.getByRole("dialog", { name: "小秋 的资料" });
  const job = page.getByLabel("它负责什么").last();
  const edit = async () => {
    await page.getByTitle("查看详情").tap();
    await profile.getByRole("button", { name: "编辑" }).tap();
  };
  await edit();
  await job.fill("每天早上理报表");
  // The system has ended the page.
  await page.reload();
  await inList(/小秋/).tap();
  await edit();
  await expect.poll(() => job.inputValue()).toBe("每天早上理报表");
  await profile.getByRole("button", { name: "返回" }).tap();
  await page.getByText("刚才写的会丢掉。").waitFor();
  await page.getByRole("button", { name: "不保存" }).tap();
  await profile.getByRole("button", { name: "更多" }).tap();
  await page.getByRole("menuitem", { name: "删除 Bot" }).tap();
  await page.getByRole("button", { name: "删除", exact: true }).tap();
  // No other profile takes its place.
  await page.getByRole("textbox", { name: /^给 (?!小秋)/ }).waitFor();
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
});

test("a Bot leaves a group only once the person knows what goes with it", async () => {
  await joined();
  await inList(/周会小组/).tap();
  await page.getByTitle("查看详情").tap();
  await page.getByRole("button", { name: "成员" }).tap();
  const leave = page.getByRole("button", { name: "移出" });
  for (const [answer, left] of [
    ["取消", 3],
    ["移出", 0],
  ] as const) {
    await leave.first().tap();
    const question = page.getByRole("alertdialog");
    await question.getByText("它在群里说过的话").waitFor();
    await question.getByRole("button", { name: answer }).tap();
    // Two members always stay.
    await expect.poll(() => leave.count()).toBe(left);
  }
});

test("what is written while a Bot's name is being saved still stands there", async () => {
  await joined();
  await inList(/小满/).tap();
  await page.getByTitle("查看详情").tap();
  await page.getByRole("button", { name: "编辑", exact: true }).tap();
  gateway.switches.trouble({ at: "agents.update", delay: 1500, times: 1 });
  const name = page.getByLabel("名称");
  await name.fill("大满");
  await page.getByRole("button", { name: "完成" }).tap();
  await name.fill("大满贯");
  await page.getByRole("heading", { name: "大满", exact: true }).waitFor();
  await page.getByRole("button", { name: "编辑", exact: true }).tap();
  await expect.poll(() => name.inputValue()).toBe("大满贯");
});

test("the link that launched the application is not followed again by a page that is loaded anew", async () => {
  await joined();
  await inList(/小满/).waitFor();
  await phone.addInitScript(() => {
    const App = { addListener() {}, getLaunchUrl: async () => ({ url: "halvexbot://settings?id=usage" }) };
    Object.assign(globalThis, { Capacitor: { getPlatform: () => "ios", Plugins: { App } } });
  });
  await page.reload();
  await page.getByRole("dialog", { name: "设置" }).waitFor();
  await page.reload();
  await inList(/小满/).tap();
  await page.getByRole("log").waitFor();
});

test("a phone that was removed says so in its list, and leads to where the gateway is left", async () => {
  await joined();
  await inList(/小满/).waitFor();
  gateway.switches.forget();
  await page.getByRole("navigation").getByText("这台设备被移出了").waitFor();
  await page.getByRole("button", { name: "再试一次" }).tap();
  await page.getByRole("button", { name: "断开连接" }).waitFor();
});

test("a notice leads from the list to its chat", async () => {
  await phone.addInitScript(() => {
    document.hasFocus = () => false;
    class Notification {
      static permission = "granted";
      onclick() {}
      constructor() {
        Object.assign(globalThis, { notice: this });
      }
    }
    Object.assign(globalThis, { Notification });
  });
  await joined();
  await inList(/小满/).tap();
  const field = page.getByRole("textbox", { name: /小满/ });
  await field.fill("在吗");
  await page.getByRole("button", { name: "发送" }).tap();
  await expect.poll(() => page.evaluate("globalThis.notice !== undefined")).toBe(true);
  await page.getByRole("button", { name: "返回" }).tap();
  await field.waitFor({ state: "hidden" });
  await page.evaluate("notice.onclick()");
  await field.waitFor();
});

test.each([
  ["新建 Bot", () => page.getByRole("dialog", { name: "创建新 Bot" })],
  ["账户", () => page.getByRole("menuitem", { name: "设置" })],
])("when the code behind %s does not come it says so, and opens at the next try", async (name, opened) => {
  await joined();
  await inList(/小满/).waitFor();
  await page.route(/js$/, (route) => route.abort());
  await page.getByRole("button", { name }).tap();
  const again = page.getByRole("button", { name: "再试一次" });
  await again.waitFor();
  await page.unroute(/js$/);
  await again.tap();
  await opened().waitFor();
});

test("a chat opens though its code did not come when the page began", async () => {
  const code = /\/Chat-[^/]*js$/;
  await page.route(code, (route) => route.abort());
  const failed = page.waitForEvent("requestfailed");
  await joined();
  await failed;
  await page.waitForTimeout(300);
  await page.unroute(code);
  await inList(/知夏/).tap();
  await page.getByRole("textbox", { name: /知夏/ }).waitFor();
});

test("two quick taps turn one page of the guide", async () => {
  await joined();
  await page.getByRole("button", { name: "账户" }).tap();
  await page.getByRole("menuitem", { name: "新手引导" }).tap();
  await page.getByRole("button", { name: "下一步" }).waitFor();
  await tapTwice("下一步");
  await page.getByRole("heading", { name: "它有自己的电脑" }).waitFor();
});

test("a chat's menu opens under a finger that rests, and under a mouse", async () => {
  await joined();
  const chat = inList(/小满/);
  const { x, y } = await restingPlace(chat);
  const finger = await phone.newCDPSession(page);
  const touch = (type: "touchStart" | "touchEnd", touchPoints: { x: number; y: number }[]) =>
    finger.send("Input.dispatchTouchEvent", { type, touchPoints });
  await touch("touchStart", [{ x: x + 80, y: y + 20 }]);
  await page.getByRole("menuitem", { name: "标为未读" }).waitFor();
  await touch("touchEnd", []);
  const last = await restingPlace(page.getByRole("menuitem", { name: "删除" }));
  expect(last.y + last.height).toBeLessThan(page.viewportSize()!.height);
  await page.getByRole("menuitem", { name: "标为未读" }).tap();
  // A tablet may have a mouse.
  await chat.click({ button: "right" });
  await page.getByRole("menuitem", { name: "标为未读" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("menu").waitFor({ state: "detached" });

  // A message that is only a file is answered by its name; the file itself is for a computer.
  await inList(/卡片一览/).tap();
  await page.getByRole("log").getByText("XLSX 文件 · 到电脑上看").waitFor();
  await page.getByRole("log").getByText("搬家报价.xlsx").click({ button: "right" });
  await page.getByRole("menuitem", { name: "回复" }).tap();
  await page.getByRole("main").getByText("搬家报价.xlsx").nth(1).waitFor();
});

test.each([false, true])(
  "the search leads to what was found, time and again (busy phone: %s)",
  async (busy) => {
    // It gets to nothing that has time.
    if (busy) await phone.addInitScript(() => Object.assign(globalThis, { requestIdleCallback: () => 0 }));
    await joined();
    const line = page.getByRole("log").getByText("明天东京天气怎么样");
    const inView = (element: Element) =>
      new Promise((tell) => new IntersectionObserver(([at]) => tell(at!.isIntersecting)).observe(element));
    for (let time = 0; time < 2; time++) {
      await page.getByRole("button", { name: "搜索" }).tap();
      await page.getByRole("combobox", { name: "搜索" }).fill("明天东京天气");
      await page.getByRole("option", { name: /明天东京天气/ }).tap();
      await expect.poll(() => line.evaluate(inView)).toBe(true);
      const toEnd = page.getByRole("button", { name: "回到最新" });
      await toEnd.tap();
      await toEnd.waitFor({ state: "detached" });
      await page.getByRole("button", { name: /^返回/ }).tap();
    }
  },
);

test("what a Bot writes joins no gateway, and is there after the next start", async () => {
  await joined();
  await inList(/小满/).tap();
  await page.getByRole("textbox", { name: /小满/ }).fill("在吗");
  await page.getByRole("button", { name: "发送" }).tap();
  await page.getByText("重新连接").last().waitFor();
  await page.reload();
  await inList(/小满/).tap();
  await page.getByText("在吗", { exact: true }).last().waitFor();
  await page.getByText("重新连接").last().waitFor();
  expect(await page.locator("a[href^=halvexbot]").count()).toBe(0);
});
