import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { standIns } from "../dev/tools/tools.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { guestVisits } from "./guest-visits.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

const servers: GatewayServer[] = [];
afterAll(async () => {
  await stopShells();
  await Promise.all(servers.map((server) => server.stop()));
});

/** The application of a guest, and the ways to what they visit there. */
async function guest() {
  const refused: string[] = [];
  const server = await startServer({
    answer: () => (reply) => reply.end(50, () => reply.write(said("好"))),
    refusedGuest: (what) => refused.push(what),
  });
  servers.push(server);
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  standIns(join(data, "tools"));
  for (const file of ["stamp", "node/bin/node", "app/boot.mjs"]) {
    mkdirSync(dirname(join(data, "gateway", file)), { recursive: true });
    writeFileSync(join(data, "gateway", file), "");
  }
  const shell = startShell({
    data,
    environment: {
      HOME: data,
      HALVEX_HOST_BUNDLE: join(data, "gateway"),
      HALVEX_JOIN: server.switches.code({ access: "limited" }),
      HALVEX_PLATFORM: "darwin",
      HALVEX_TOOLS: join(data, "tools"),
    },
  });
  const page = await shell.page();
  const chats = page.getByRole("navigation", { name: "对话" });
  const entry = (name: string) => chats.getByRole("button", { name }).first();
  await until(async () => {
    server.switches.approve();
    expect(await entry("知夏").isVisible()).toBe(true);
  });

  const anew = async () => {
    await page.reload();
    await entry("知夏").waitFor();
  };
  const chat = async (name: string) => {
    await anew();
    await entry(name).click();
    await page.getByRole("main").getByRole("heading", { name }).waitFor();
  };
  const details = async (name: string) => {
    await chat(name);
    await page.getByTitle("查看详情").click();
  };
  return { page, entry, anew, chat, details, ...guestVisits(page, refused) };
}

test.concurrent("a guest is offered nothing that only the owner may do: apps, settings and the list", async () => {
  const { page, entry, anew, visit, check } = await guest();
  await visit("[role=dialog][aria-label=连接应用]", async () => {
    await anew();
    await page.getByRole("button", { name: "连接应用" }).click();
  });
  await visit("[role=dialog][aria-label=设置]", async () => {
    await anew();
    await page.keyboard.press("Meta+,");
  });
  await visit("nav[aria-label=对话]", anew);
  await visit("[role=menu]", async () => {
    await anew();
    await entry("阿衡").click({ button: "right" });
  });
  await visit("[role=dialog][aria-label=搜索]", async () => {
    await anew();
    await page.keyboard.press("Meta+k");
  });

  check("POST /session/host", "halvex.tools.set");
});

test.concurrent("a guest is offered nothing that only the owner may do: chats and their details", async () => {
  const { chat, details, visit, check } = await guest();
  await visit("aside[aria-label^=知夏]", () => details("知夏"));
  await visit("aside[aria-label^=周会小组]", () => details("周会小组"));
  await visit("main", () => chat("卡片一览"));
  await visit("main", () => chat("周会小组"));

  check();
});
