import { mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

interface Message {
  role: string;
  content: string;
  __vezuzido?: { media: { url: string }[] };
}

afterEach(stopShells);

test("on a Mac the person speaks, frames the screen and records a meeting, which outlives the application's end but not the sign-out", async () => {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  const tools = standIns(join(data, "tools"));
  tools.play("halvex-dictate", { words: 2 });
  tools.play("halvex-meeting", { lines: 1 });
  const environment = { HALVEX_PLATFORM: "darwin", HALVEX_TOOLS: join(data, "tools") };
  const shell = startShell({ data, environment });
  const page = await shell.page();

  const said = await page.evaluate(
    () =>
      new Promise((done) => {
        const heard: (string | undefined)[] = [];
        halvex.onDictate(({ id, type, text }) => {
          if (type === "partial" && heard.push(text) === 2) void halvex.stopDictate(id);
          if (type === "final") done([...heard, text]);
        });
        void halvex.dictate("zh-CN");
      }),
  );
  expect(said).toEqual(["帮我", "帮我查一下", "帮我查一下"]);
  expect(await page.evaluate(() => halvex.captureScreen())).toMatchObject({ mimeType: "image/png" });

  const { id } = await page.evaluate(() => halvex.meetingStart({ title: "周会", bot: "main" }));
  const lines = () => page.evaluate(async () => (await halvex.meeting())?.lines.length);
  await until(async () => expect(await lines()).toBe(1));
  await shell.stop();
  expect(readdirSync(join(data, "meetings"))).toEqual([`${id}.json`]);
  const record = JSON.parse(readFileSync(join(data, "meetings", `${id}.json`), "utf8"));
  expect(record).toMatchObject({ title: "周会", bot: "main", by: "user", lines: [{ who: "them" }] });

  const again = startShell({ data, environment });
  const later = await again.page();
  expect(await later.evaluate(() => halvex.meetings())).toMatchObject([{ id, count: 1 }]);
  await later.evaluate(() => halvex.meetingStart({ title: "月会" }));
  await until(async () =>
    expect(await later.evaluate(async () => (await halvex.meeting())?.lines.length)).toBe(1),
  );
  process.kill(again.pid, "SIGKILL");
  await again.exited;
  const last = await startShell({ data, environment }).page();
  expect(await last.evaluate(() => halvex.meetings())).toMatchObject([{ title: "月会", count: 1 }, { id }]);

  await last.evaluate(() => halvex.meetingStart({ title: "年会" }));
  await last.evaluate(() => halvex.unpair());
  await until(async () => expect(await last.evaluate(() => halvex.meeting())).toBeNull());
});

test("a record that was on its way to a Bot as the application broke off is sent once, and whole", async () => {
  const gateway = await startServer();
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools")).play("halvex-meeting", { lines: 1 });
  const environment = {
    HALVEX_PLACE: "cloud",
    HALVEX_PLATFORM: "darwin",
    HALVEX_TOOLS: join(data, "tools"),
  };
  const shell = startShell({ data, environment: { ...environment, HALVEX_JOIN: gateway.switches.code() } });
  const page = await shell.page();
  const entry = { name: "知夏" };
  await page.getByRole("navigation", { name: "对话" }).getByRole("button", entry).first().click();
  await page.evaluate(() => halvex.meetingStart({ title: "周会", bot: "main" }));
  await until(async () =>
    expect(await page.evaluate(async () => (await halvex.meeting())?.lines.length)).toBe(1),
  );
  gateway.switches.trouble({ at: "chat.send", delay: 600_000, refuse: "忙" });
  await page.getByRole("button", { name: "结束，交给 知夏" }).click();
  await page.getByText("【会议记录】周会").first().waitFor();
  await until(async () => expect(await page.evaluate(() => halvex.meeting())).toBeNull());
  process.kill(shell.pid, "SIGKILL");
  await shell.exited;
  gateway.switches.calm();

  const next = await startShell({ data, environment }).page();
  await next.getByRole("button", { name: "重新发送" }).click();
  const sent = () =>
    next.evaluate(async () => {
      const chat = { sessionKey: "agent:main:main", agentId: "main", limit: 100 };
      const { messages } = (await halvex.call("chat.history", chat)) as { messages: Message[] };
      return messages.filter(({ role, content }) => role === "user" && content.includes("【会议记录】周会"));
    });
  await until(async () => expect(await sent()).toHaveLength(1));
  const reference = (await sent())[0]?.__vezuzido?.media[0]?.url ?? "";
  const file = Buffer.from(await next.evaluate((url) => halvex.inbound(url), reference), "base64");
  expect(String(file)).toContain("**对方** [00:0");
  expect(await next.evaluate(() => halvex.meeting())).toBeNull();
  await gateway.stop();
});
