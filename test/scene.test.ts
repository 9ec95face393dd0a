import { createHash, randomBytes } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { createDevice, join as joinGateway } from "../dev/server/probe.ts";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { heldClock } from "../src/renderer/demo/world/held-clock.ts";
import { type Stored, textPart } from "../src/renderer/demo/world/message.ts";
import { type Script, said } from "../src/renderer/demo/world/runs.ts";
import { file } from "../src/renderer/demo/world/seeds/build.ts";
import type { Host } from "../src/shared/channels.ts";
import { inputMethod } from "./pages.ts";
import { startShell, stopShells } from "./shell.ts";

declare const halvex: Host;

const main = { sessionKey: "agent:main:main", agentId: "main" };
const days = 365;
const day = 24 * 60 * 60_000;

/** The Bots live in this time, which passes only when the test says so. */
const clock = heldClock(Date.now() - days * day);
let gateway: GatewayServer;

afterEach(async () => {
  await stopShells();
  await gateway?.stop();
});

const comparison = `三家的价格：

| 产品 | 付费起价 |
| --- | --- |
| 甲 | $10 |
| 乙 | $4 |

\`\`\`python
mean = sum(prices) / len(prices)
\`\`\`

$$\\bar{p} = \\frac{1}{n}\\sum_{i=1}^{n} p_i$$

画成图是这样。`;

const compare: Script = (reply) => {
  reply.at(1000, () => reply.toolStart("status", "ui__status", { text: "核对三家的价格" }));
  reply.stream(2000, comparison, 3, 40);
  const pictures = [file("价格.png", "a3"), file("走势.png", "a4")];
  reply.at(9000, () => reply.write(said([textPart(comparison), ...pictures])));
  reply.end(9000);
};

const story = Array.from({ length: 300 }, (_, line) => `第 ${line} 回。`).join("");

const tell: Script = (reply) => {
  reply.stream(0, story, 3, 40);
  reply.at(60_000, () => reply.write(said(story)));
  reply.end(60_000);
};

const note: Script = (reply) => {
  reply.write(said("**记下了。**"));
  reply.end(0);
};

/** A Bot that has been written to every day for a year. */
async function startLongTalk(): Promise<GatewayServer> {
  const server = await startServer({
    token: "shared",
    clock,
    answer: (message) => (message.includes("比较") ? compare : message.includes("故事") ? tell : note),
  });
  const { client } = await joinGateway(server.url, createDevice(), { token: "shared" });
  for (let number = 1; number <= days; number++) {
    await client.request("chat.send", { ...main, message: `第 ${number} 天` });
    clock.pass(day);
  }
  await client.stopAndWait();
  return server;
}

test("a whole conversation: written, answered, cut off, looked back on and gone on with", async () => {
  gateway = await startLongTalk();
  const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
  const page = await shell.page();
  const errors: Error[] = [];
  page.on("pageerror", (error) => errors.push(error));
  const compose = await inputMethod(page);
  const log = page.getByRole("log");
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const writing = () => expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe("textbox");

  /** What the person has written today, as the gateway keeps it. */
  const written = () =>
    page.evaluate(async (params) => {
      const { messages } = (await halvex.call("chat.history", params)) as { messages: Stored[] };
      const users = messages.filter(({ role }) => role === "user");
      return users.slice(users.findLastIndex(({ content }) => /^第 \d+ 天$/.test(String(content))) + 1);
    }, main);
  const arrived = (count: number) => expect.poll(async () => (await written()).length).toBe(count);

  await log.getByText(`第 ${days} 天`).waitFor();
  await writing();
  await compose("qing", "请");
  await page.keyboard.type(" @");
  await page.getByRole("option", { name: "小满" }).click();
  await compose("bijiao", "比较：");

  const offer = randomBytes(20 * 1024 * 1024);
  const path = join(shell.data, "报价.bin");
  writeFileSync(path, offer);
  const choosing = page.waitForEvent("filechooser");
  await button("更多").last().click();
  await page.getByRole("menuitem", { name: "添加文件或图片" }).click();
  await (await choosing).setFiles(path);
  await button("去掉 报价.bin").waitFor();

  const lines = Array.from({ length: 1000 }, (_, line) => `${line}\t *甲*  <b> `).join("\n");
  await page.evaluate((text) => halvex.copy(text), `\n${lines}\n完`);
  await writing();
  await page.keyboard.press("Control+v");
  await page.keyboard.press("Enter");
  await arrived(1);

  clock.pass(1500);
  await page.getByText("正在核对三家的价格").waitFor();
  expect(await button("回到最新").count()).toBe(0);
  clock.pass(1000);
  await log.getByText("三家的价格：").waitFor();

  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await page.getByText("正在连接…").waitFor();
  clock.pass(1000);
  gateway.switches.unreachable({ endpoint: 0, on: false });
  await log.getByText("mean").waitFor();
  clock.pass(10_000);
  const parts = () =>
    log.evaluate((element) => ({
      tables: element.querySelectorAll("table").length,
      codes: element.querySelectorAll("pre").length,
      formulas: element.querySelectorAll("math").length,
      pictures: Array.from(element.querySelectorAll("img"), ({ naturalWidth }) => naturalWidth),
    }));
  await expect.poll(parts).toEqual({ tables: 1, codes: 1, formulas: 1, pictures: [480, 480] });

  await compose("gushi", "讲个故事");
  await page.keyboard.press("Enter");
  await arrived(2);
  clock.pass(1000);
  await log.getByText("第 1 回。").waitFor();
  await log.hover();
  const back = async () => {
    await page.mouse.wheel(0, -50_000);
    return log.getByText("第 1 天", { exact: true }).count();
  };
  await expect.poll(back).toBe(1);
  for (const [letters, choice] of [
    ["zai", "再"],
    ["duan", "短"],
    ["yidian", "一点"],
  ] as const) {
    clock.pass(500);
    await compose(letters, choice);
  }
  await page.keyboard.press("Enter");
  await arrived(3);
  clock.pass(100_000);

  const last = () =>
    log.locator("[data-line]").evaluateAll((all) => all.slice(-6).map((one) => one.textContent));
  await expect
    .poll(last)
    .toEqual([
      expect.stringMatching(/^报价.*请 小满 比较：/),
      expect.stringMatching(/^三家的价格：.*画成图是这样。/),
      "讲个故事",
      "再短一点",
      story,
      "记下了。",
    ]);
  const [first, ...others] = await written();
  expect(first?.content).toBe(`请 @小满 比较：\n${lines}\n完\n[mentions: 小满=digest]`);
  expect(others.map(({ content }) => content)).toEqual(["讲个故事", "再短一点"]);
  const [kept, ...more] = first?.__vezuzido?.media ?? [];
  expect(more).toEqual([]);
  const address = kept!.url.replace("media://inbound/", `${gateway.url}/halvex/media/inbound/`);
  const answer = await fetch(address, { headers: { "x-halvex-channel": "test" } });
  const hash = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");
  expect(hash(new Uint8Array(await answer.arrayBuffer()))).toBe(hash(offer));
  expect([errors, shell.output]).toEqual([[], ""]);
});
