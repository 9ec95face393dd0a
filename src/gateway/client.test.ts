import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { GatewayClient, type GatewayClientOptions } from "./client.ts";
import { PROTOCOL_VERSION } from "./protocol.ts";
import type { SocketEvents } from "./socket.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const clock = {
  now: () => Date.now(),
  after(ms: number, run: () => void) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

/** A gateway of which each answer is said by hand. */
function setUp(more: Partial<GatewayClientOptions> = {}) {
  const log: string[] = [];
  const sockets: { events: SocketEvents; sent: { id: string; method: string }[]; pings: number }[] = [];
  const hostDeps = {
    loadOrCreateDeviceIdentity: () => ({ deviceId: "d", publicKeyPem: "p", privateKeyPem: "s" }),
    signDevicePayload: (_: string, payload: string) => payload,
    publicKeyRawBase64UrlFromPem: (pem: string) => pem,
    loadDeviceAuthToken: () => null,
    storeDeviceAuthToken: () => {},
    clearDeviceAuthToken: () => {},
  };
  const client = new GatewayClient(
    {
      url: "ws://gateway",
      clientName: "test",
      clientDisplayName: "Test",
      clientVersion: "1",
      platform: "test",
      deviceFamily: "test",
      mode: "ui",
      role: "operator",
      scopes: [],
      caps: [],
      minProtocol: PROTOCOL_VERSION,
      maxProtocol: PROTOCOL_VERSION,
      hostDeps,
      onHelloOk: () => log.push("hello"),
      onEvent: ({ event }) => log.push(event),
      onConnectError: (error) => log.push(`error ${error.message}`),
      onClose: (code, reason) => log.push(`close ${code} ${reason}`),
      onReconnectPaused: ({ detailCode }) => log.push(`paused ${detailCode}`),
      ...more,
    },
    {
      clock,
      random: () => 1,
      openSocket(_url, _headers, events) {
        const socket = { events, sent: [] as { id: string; method: string }[], pings: 0 };
        sockets.push(socket);
        return {
          send: (text) => socket.sent.push(JSON.parse(text)),
          close: () => {},
          ping: () => {
            socket.pings++;
          },
        };
      },
    },
  );
  const latest = () => sockets.at(-1)!;
  const say = (frame: unknown) => latest().events.message(JSON.stringify(frame));
  const answer = async (reply: object) => {
    say({ event: "connect.challenge", payload: { nonce: "n", timestamp: 1 } });
    await vi.advanceTimersByTimeAsync(0);
    say({ id: latest().sent[0]?.id, ...reply });
  };
  return { client, log, sockets, latest, say, answer, greet: () => answer({ result: {} }) };
}

test("waits longer after each failure, starts over after a greeting, and leaves no timer behind", async () => {
  const { client, sockets, latest, greet } = setUp();
  client.start();
  const pauses: number[] = [];
  for (let round = 0; round < 7; round++) {
    const count = sockets.length;
    const since = Date.now();
    latest().events.close(1006, "");
    while (sockets.length === count) await vi.advanceTimersByTimeAsync(500);
    pauses.push((Date.now() - since) / 1000);
  }
  expect(pauses).toEqual([1, 2, 4, 8, 16, 30, 30]);
  latest().events.close(1006, "");
  const before = sockets.length;
  client.hurry();
  client.hurry();
  expect(sockets).toHaveLength(before + 1);
  await greet();
  const lost = client.request("agents.list");
  latest().events.close(1006, "");
  await expect(lost).rejects.toThrow("连接断了");
  await vi.advanceTimersByTimeAsync(1_000);
  await greet();
  const open = client.request("agents.list");
  client.stop();
  await expect(open).rejects.toThrow("连接已经关掉");
  await expect(client.request("agents.list")).rejects.toThrow("还没连上网关");
  expect(vi.getTimerCount()).toBe(0);
});

test("hangs up on a gap in the events, but not before the end of a run is told", async () => {
  const { client, log, say, greet } = setUp();
  client.start();
  await greet();
  say({ event: "agent", seq: 7 });
  say({ event: "chat", seq: 9, payload: { state: "final" } });
  expect(log).toEqual(["hello", "agent", "chat", "close 4000 event sequence gap"]);
  client.stop();
});

test("takes frames that are nested without end, and passes none of them on", async () => {
  const payloads: unknown[] = [];
  const { client, latest, greet } = setUp({ onEvent: ({ payload }) => payloads.push(payload) });
  client.start();
  await greet();
  const deep = "[".repeat(200_000) + "]".repeat(200_000);
  const answer = client.request("agents.list");
  latest().events.message(`{"event":"chat","payload":${deep}}`);
  latest().events.message(`{"id":"${latest().sent.at(-1)?.id}","result":${deep}}`);
  await expect(answer).rejects.toThrow("网关的回答读不懂");
  expect(payloads).toEqual([undefined]);
  client.stop();
});

test("gives up a line that shows no sign of life, and only such a one", async () => {
  const { client, log, latest, greet } = setUp();
  client.start();
  await greet();
  for (let second = 1; second < 60; second++) {
    await vi.advanceTimersByTimeAsync(1_000);
    if (second % 8 === 0) latest().events.alive();
  }
  expect(log).toEqual(["hello"]);
  expect(latest().pings).toBeGreaterThan(6);
  await vi.advanceTimersByTimeAsync(7_000);
  expect(log).toEqual(["hello", "close 4000 silent"]);
  client.stop();
});

test.each([0, 6_000])(
  "notices soon after a sleep that the line is dead, and not before it was asked: %i",
  async (awake) => {
    const { client, log, latest, greet } = setUp();
    client.start();
    await greet();
    await vi.advanceTimersByTimeAsync(awake);
    const { pings } = latest();
    vi.setSystemTime(Date.now() + 3_600_000);
    await vi.advanceTimersByTimeAsync(4_900);
    expect([log.length, latest().pings]).toEqual([1, pings + 1]);
    await vi.advanceTimersByTimeAsync(5_100);
    expect(log).toEqual(["hello", "close 4000 silent"]);
    client.stop();
  },
);

test.each([
  ["no challenge", {}, 30_000, ["error 网关没有回应", "close 1008 connect challenge timeout"]],
  [
    "an ordinary refusal is tried again after four seconds",
    { error: { message: "忙" } },
    3_999,
    ["error 忙", "close 4008 忙"],
  ],
  [
    "a refusal that can't heal",
    { error: { message: "谁？", details: { code: "PAIRING_REQUIRED" } } },
    60_000,
    ["error 谁？", "paused PAIRING_REQUIRED"],
  ],
])("%s", async (_, reply, wait, expected) => {
  const { client, log, sockets, answer } = setUp();
  client.start();
  if ("error" in reply) await answer(reply);
  await vi.advanceTimersByTimeAsync(wait);
  expect(log).toEqual(expected);
  expect(sockets).toHaveLength(1);
  client.stop();
  expect(vi.getTimerCount()).toBe(0);
});
