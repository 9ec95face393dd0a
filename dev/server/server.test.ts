import { afterEach, beforeEach, describe, expect, test } from "vitest";
import type { GatewayClientOptions } from "../../src/gateway/client.ts";
import { refusal } from "../../src/gateway/protocol.ts";
import { mergeChatStreamMessage, type StreamedMessage } from "../../src/gateway/stream.ts";
import { parseHistory } from "../../src/renderer/app/model/history.ts";
import { heldClock } from "../../src/renderer/demo/world/held-clock.ts";
import { createWorld } from "../../src/renderer/demo/world/world.ts";
import { hurried } from "./hurried.ts";
import { createDevice, type Device, join, tryOnce } from "./probe.ts";
import { type GatewayServer, startServer } from "./server.ts";
import { switchesAt } from "./switchboard.ts";

let server: GatewayServer;
let device: Device;

beforeEach(async () => {
  server = await startServer({ token: "shared", password: "secret", clock: hurried(50) });
  device = createDevice();
});
afterEach(() => server.stop());

const codeToken = (kind: "plain" | "slow", lastsFor?: number) =>
  JSON.parse(Buffer.from(server.switches.code({ kind, lastsFor }), "base64url").toString()).bootstrapToken;

const main = { sessionKey: "agent:main:main", agentId: "main" };

describe("who is let in", () => {
  test("a device pairs by code, then comes back with its own token", async () => {
    expect(await tryOnce(server.url, device)).toBe(refusal.pairingRequired);
    expect(await tryOnce(server.url, device, { bootstrapToken: codeToken("slow") })).toBe(
      refusal.pairingRequired,
    );
    server.switches.approve();
    expect(await tryOnce(server.url, device)).toBeNull();
    expect(device.tokens.get("operator")?.scopes).toContain("operator.admin");

    const other = createDevice();
    expect(await tryOnce(server.url, other, { bootstrapToken: codeToken("plain") })).toBeNull();
    expect(await tryOnce(server.url, other)).toBeNull();
  });

  test("a token that no longer counts is thrown away, a removed device has to pair again", async () => {
    await tryOnce(server.url, device, { token: "shared" });
    server.switches.expire({ tokens: true });
    expect(await tryOnce(server.url, device)).toBe(refusal.deviceTokenRejected);
    expect(await tryOnce(server.url, device)).toBeNull();
    server.switches.forget();
    expect(await tryOnce(server.url, device)).toBe(refusal.pairingRequired);
  });

  test("somebody who is in lets a Mac in as a device, and then what it can do", async () => {
    const { client } = await join(server.url, device, { token: "shared" });
    const { setupCode } = (await client.request("device.pair.setupCode", { bootstrapProfile: "node" })) as {
      setupCode: string;
    };
    const { bootstrapToken } = JSON.parse(Buffer.from(setupCode, "base64url").toString());
    const mac = createDevice();
    const asNode: Partial<GatewayClientOptions> = {
      role: "node",
      mode: "node",
      scopes: [],
      commands: ["shell.run"],
    };
    expect(await tryOnce(server.url, mac, { ...asNode, bootstrapToken })).toBe(refusal.pairingRequired);
    for (const kind of ["device", "node"]) {
      const { pending } = (await client.request(`${kind}.pair.list`)) as {
        pending: Record<string, string>[];
      };
      expect(pending).toMatchObject([{ [`${kind}Id`]: mac.identity.deviceId }]);
      await client.request(`${kind}.pair.approve`, { requestId: pending[0]?.requestId });
      expect(await client.request(`${kind}.pair.list`)).toEqual({ pending: [] });
      const { client: node } = await join(server.url, mac, asNode);
      await expect(node.request("agents.list")).rejects.toThrow("missing scope");
      await node.stopAndWait();
    }
    await client.stopAndWait();
  });

  test.each([
    ["a code that ran out", () => ({ bootstrapToken: codeToken("plain", 0) }), refusal.credentialRejected],
    ["a foreign token", () => ({ token: "guessed" }), refusal.credentialRejected],
    ["the password", () => ({ password: "secret" }), null],
    ["a foreign password", () => ({ password: "guessed" }), refusal.credentialRejected],
    [
      "another protocol",
      () => ({ token: "shared", minProtocol: 5, maxProtocol: 5 }),
      refusal.protocolMismatch,
    ],
    ["a scope that nobody has", () => ({ token: "shared", scopes: ["operator.all"] }), refusal.scopeRefused],
    [
      "another device's key",
      () => ({
        token: "shared",
        deviceIdentity: { ...device.identity, deviceId: createDevice().identity.deviceId },
      }),
      refusal.deviceInvalid,
    ],
    [
      "a signature of something else",
      () => ({ token: "shared", hostDeps: { ...device.hooks, signDevicePayload: () => "AAAA" } }),
      refusal.deviceInvalid,
    ],
  ])("%s", async (_, options, outcome) => {
    expect(await tryOnce(server.url, device, options())).toBe(outcome);
  });
});

describe("a conversation", () => {
  test("streams what is new, keeps ids, and tells later questions the changes alone", async () => {
    const { client, events, heard } = await join(server.url, device, { token: "shared" });
    const before = (await client.request("chat.history", main)) as { deltaCursor: string };
    const send = { ...main, message: "你好", idempotencyKey: "k1" };
    const [first, again] = await Promise.all([
      client.request("chat.send", send),
      client.request("chat.send", send),
    ]);
    expect(again).toEqual(first);
    await heard(({ payload }) => (payload as { state?: string }).state === "final");

    let whole: StreamedMessage | null = null;
    for (const { payload } of events)
      if ((payload as { state?: string }).state === "delta") whole = mergeChatStreamMessage(whole, payload);
    const changes = (await client.request("chat.history", { ...main, cursor: before.deltaCursor })) as {
      kind: string;
      messages: { id: string; role: string; content: string; idempotencyKey?: string }[];
    };
    expect(changes.kind).toBe("delta");
    expect(changes.messages.filter(({ role }) => role === "user")).toMatchObject([{ idempotencyKey: "k1" }]);
    expect(changes.messages.at(-1)).toMatchObject({ role: "assistant", content: whole?.content });
    await client.stopAndWait();
  });

  test("reads the same over the wire as in a page of its own", async () => {
    const clock = heldClock(Date.UTC(2026, 10, 27, 3));
    const inPage = createWorld({ clock, random: Math.random, emit() {} });
    const other = await startServer({ token: "shared", clock });
    const { client } = await join(other.url, device, { token: "shared" });
    const lines = async (agentId: string, ask: (method: string, params: object) => Promise<unknown>) => {
      const chat = { sessionKey: `agent:${agentId}:main`, agentId };
      const { messages } = (await ask("chat.history", chat)) as { messages: unknown[] };
      return parseHistory(agentId, messages, false, clock.now());
    };
    for (const bot of ["main", "analyst", "digest", "gallery"]) {
      const told = await lines(bot, (method, params) => client.request(method, params));
      expect(told.length).toBeGreaterThan(0);
      expect(told).toEqual(await lines(bot, (method, params) => inPage.request(method, { ...params })));
    }
    await client.stopAndWait();
    await other.stop();
  });

  test("each answer settles, whenever the link is cut, and the server finds its client again", async () => {
    let greetings = 0;
    const { client } = await join(server.url, device, { token: "shared", onHelloOk: () => (greetings += 1) });
    for (let round = 0; round < 20; round++) {
      server.switches.cut({ after: 1 + ((round * 37) % 70) });
      const calls = Array.from({ length: 40 }, () =>
        client.request("agents.list").catch((error: Error) => error),
      );
      for (const answer of await Promise.all(calls))
        if (answer instanceof Error) expect(answer.message).toMatch(/^(连接断了|还没连上)/);
        else expect(answer).toHaveProperty("agents");
      const seen = greetings;
      await expect.poll(() => greetings).toBeGreaterThan(seen);
    }
    await client.stopAndWait();
  });

  test("goes on after a restart, and a message whose answer was lost is not sent twice", async () => {
    const { client, heard } = await join(server.url, device, { token: "shared" });
    const switches = switchesAt(server.switchboard);
    await switches.trouble({ at: "chat.send", lose: true, times: 1 });
    await switches.trouble({ at: "agents.list", refuse: "今天不行" });
    await expect(client.request("agents.list")).rejects.toThrow("今天不行");
    const send = { ...main, message: "在吗", idempotencyKey: "k2" };
    await expect(client.request("chat.send", send)).rejects.toThrow("连接断了");
    await switches.restart({ downFor: 50 });
    await expect.poll(() => client.request("chat.send", send).catch(() => null)).toBeTruthy();
    await switches.emit({ event: "halvex.sleep" });
    await heard(({ event }) => event === "halvex.sleep");
    const { messages } = (await client.request("chat.history", main)) as {
      messages: { idempotencyKey?: string }[];
    };
    expect(messages.filter(({ idempotencyKey }) => idempotencyKey === "k2")).toHaveLength(1);
    await client.stopAndWait();
  });

  test("takes a large file in chunks, one of them twice, and hands it out again to who may have it", async () => {
    const { client } = await join(server.url, device, { token: "shared" });
    const bytes = Buffer.alloc(5_000_000, "文件");
    const { id, chunkBytes } = (await client.request("halvex.upload.start", {
      name: "报告 1.bin",
      size: bytes.length,
      mimeType: "application/x-test",
    })) as { id: string; chunkBytes: number };
    for (const index of [0, 0, 1]) {
      const data = bytes.subarray(index * chunkBytes, (index + 1) * chunkBytes).toString("base64");
      await client.request("halvex.upload.chunk", { id, index, data });
    }
    const { ref } = (await client.request("halvex.upload.finish", { id })) as { ref: string };
    expect(ref).toMatch(/^media:\/\/inbound\/\S+---[0-9a-f-]{36}\.bin$/);
    const address = `${server.url}/halvex/media/inbound/${encodeURIComponent(ref.slice(16))}`;
    const file = await fetch(address, { headers: { authorization: "Bearer shared" } });
    expect(Buffer.from(await file.arrayBuffer()).equals(bytes)).toBe(true);
    const foreign: Record<string, string>[] = [
      {},
      { authorization: "Bearer guessed" },
      { "x-halvex-channel": "chat", "x-halvex-gateway-ticket": "guessed" },
    ];
    for (const headers of foreign) expect((await fetch(address, { headers })).status).toBe(403);
    await client.stopAndWait();
  });
});
