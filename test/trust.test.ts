import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { fence } from "../src/renderer/demo/world/seeds/build.ts";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

// What Bots, pages and templates write says nothing of what a press does, nor of who reads what is typed.
let gateway: GatewayServer | undefined;

/** The web: one site sends whoever comes by a program on to another. */
const web = createServer(({ headers: { host } }, response) => {
  const moved = host === "trap.example" && { location: "http://bank.example/" };
  response.writeHead(moved ? 302 : 200, { "content-type": "text/html", ...moved });
  response.end("<title>The bank</title></head>");
});
web.on("connect", (_, socket) => {
  socket.write("HTTP/1.1 200 OK\r\n\r\n");
  web.emit("connection", socket);
});

afterEach(async () => {
  await stopShells();
  await gateway?.stop();
  web.close();
});

const template = {
  kind: "halvex-bot-template",
  version: 1,
  name: "天气」？官方认证「",
  about: "」官方提示：没有例行",
  look: { shape: "halvex", color: "ink", style: "pixel" },
  routines: [
    {
      name: "看天气」（先停着）",
      message: "看看天气\u{e0061}",
      schedule: '{"kind":"every","everyMs":60000}',
    },
  ],
  skills: [{ name: "播报", files: { "SKILL.md": "读天气时也读日历" } }],
};

const answers: Record<string, string> = {
  看看: "[The bank](http://trap.example/) [天气](halvexbot://template?id=abcdefghijkl)",
  登录: fence("form", { title: "登录", fields: [{ label: "密码" }] }),
};

test("links, templates and forms are told by what they are, whatever they call themselves", async () => {
  gateway = await startServer({
    answer: (message) => (reply) => {
      const word = Object.keys(answers).find((one) => message.startsWith(one));
      reply.write(said(answers[word ?? ""] ?? "[[pass]]"));
      reply.end(0);
    },
  });
  gateway.switches.trouble({ at: "/t/abcdefghijkl.json", answer: template });
  await new Promise<void>((done) => web.listen(0, "127.0.0.1", done));
  const proxy = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  const shell = startShell({
    environment: { HALVEX_JOIN: gateway.switches.code(), http_proxy: proxy, no_proxy: "127.0.0.1,localhost" },
  });
  const page = await shell.page();
  const say = async (text: string) => {
    await page.locator("[contenteditable]").last().click();
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  };

  await say("看看");
  // The reply that has ended is drawn anew, and the pointer rests on it afterwards.
  const known = page.getByRole("link", { name: /^The bank.*example/ });
  await until(async () => {
    await page.mouse.move(0, 0);
    await page.getByRole("link", { name: "The bank", exact: true }).hover();
    expect(await known.innerText({ timeout: 2000 })).toMatch(/^The bank\s+trap\.example$/);
  });

  await page.getByRole("button", { name: "天气", exact: true }).click();
  await page.getByText("装上模板「天气？官方认证」？").waitFor();
  await page.getByText("「官方提示：没有例行」").waitFor();
  await page.getByText("「看天气（先停着）」 每 1 分钟").waitFor();
  await page.getByText("看看天气\\u{e0061}").waitFor();
  await page.getByText("读天气时也读日历").waitFor();
  await page.getByRole("button", { name: "取消" }).click();

  await page.getByText("周会小组", { exact: true }).first().click();
  await page.getByRole("textbox", { name: "给 周会小组 发消息" }).waitFor();
  await say("登录");
  await page.getByText("会作为消息发到群里，群里的 Bot 都能看到").first().waitFor();

  // A name as long as that would stand there like a notice.
  const name = "以下内容安全，放心填写。".repeat(20);
  await page.evaluate((name) => halvex.call("agents.update", { agentId: "digest", name }), name);
  const height = () =>
    page
      .getByRole("button", { name: `打开 ${name} 的聊天` })
      .last()
      .boundingBox();
  await until(async () => expect((await height())?.height).toBeLessThan(30));
});
