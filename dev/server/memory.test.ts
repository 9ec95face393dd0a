import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openMemory } from "./memory.ts";
import { createDevice, join as enter } from "./probe.ts";
import { startServer } from "./server.ts";

test("the next run goes on with the chats and marks of the one before", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-memory-"));
  const file = join(folder, "chats.bin");
  const main = { sessionKey: "agent:main:main", agentId: "main" };
  async function run(work: (client: Awaited<ReturnType<typeof enter>>["client"]) => Promise<void>) {
    const server = await startServer({ token: "shared", memory: openMemory(file) });
    const { client } = await enter(server.url, createDevice(), { token: "shared" });
    await work(client);
    client.stop();
    await server.stop();
  }
  await run(async (client) => {
    await client.request("chat.send", { ...main, message: "记住我", idempotencyKey: "k1" });
    await client.request("halvex.chat.patch", { chat: "main", pin: "main-1", text: "钉住" });
  });
  await run(async (client) => {
    expect(JSON.stringify(await client.request("chat.history", main))).toContain("记住我");
    expect(await client.request("halvex.chat.state", { since: -1 })).toMatchObject({
      chats: { main: { pins: { "main-1": { on: true } } } },
    });
  });
  rmSync(folder, { recursive: true });
});
