/*
 * Runs a real Session over a key store in a temporary folder, with scripted HTTP replies and a
 * clock that stands still. The tests go through stand(), which stores a descriptor and maps
 * addresses to replies. They then judge the session by what it returns or throws, the requests
 * noted in asked and what is left in the store.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Answer, Ask } from "../net/http.ts";
import { SealedKeyStore } from "./key-store.ts";
import { Session } from "./session.ts";

const now = 1_000_000_000;
const minute = 60_000;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-session-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** "down": nobody is there; "cut": the connection broke before the answer. */
type Reply = { status: number; text?: string } | "down" | "cut";

/** A session whose cloud service answers each address as told, and what was asked of it. */
async function stand(gateway: string, descriptor: object, replies: Record<string, Reply> = {}) {
  const vault = new SealedKeyStore(folder, { ready: Promise.resolve(), sealing: null });
  await Promise.resolve();
  vault.write(() => ({
    descriptor: { headers: { ticket: "old" }, refresh: "r", receivedAt: now, ...descriptor },
  }));
  const asked: [string, Ask["headers"]][] = [];
  const http = async (url: URL, { headers, body }: Ask): Promise<Answer> => {
    // Noted before the reply is chosen, so requests that end in an error count too.
    asked.push([url.href, headers]);
    const renewed = JSON.stringify({ headers: { ticket: "new" }, refresh: "r2" });
    // An address without a told reply answers 200: new credentials for a body with a refresh
    // token, otherwise an empty text, which send() gives back as null.
    const reply = replies[url.href] ?? { status: 200, text: body?.includes("refresh") ? renewed : "" };
    if (reply === "down") throw new Error("connect ECONNREFUSED");
    if (reply === "cut") throw new Error("socket hang up");
    const { status, text = "" } = reply;
    return { status, ok: status === 200, text, bytes: Buffer.from(text) };
  };
  const clock = { now: () => now, after: () => () => {} };
  return { session: new Session(gateway, { keys: vault, http, clock }), vault, asked };
}

// The number is the round in which the new ticket first shows. Four minutes left is under the
// five-minute margin, so round 1 renews. With six left only the failure count helps: it reads 0,
// 1, 2, then 3 in round 4, which reaches the default of 3. Zero seconds counts as no renewal time.
test.each([
  ["runs out in 4 minutes", { expiresAt: now + 4 * minute }, 1],
  ["runs out in 6 minutes", { expiresAt: now + 6 * minute }, 4],
  ["is to be renewed by now", { credentialsRefreshAfterSeconds: 60, receivedAt: now - minute }, 1],
  ["has no time to be renewed", { credentialsRefreshAfterSeconds: 0, receivedAt: 0 }, 4],
  ["allows five failures", { tuning: { "reconnect.failuresBeforeRefresh": 5 } }, 6],
])("a session that %s gets new credentials in time", async (_, descriptor, attempt) => {
  const { session } = await stand("wss://gate.example", descriptor);
  let attempts = 0;
  // connected() is not called here, so the attempts add up from round to round until a renewal.
  for (let ticket: string | undefined; ticket !== "new"; attempts++) {
    await session.headers("node");
    ticket = (await session.headers("chat")).ticket;
  }
  expect(attempts).toBe(attempt);
});

// 401 has no row because send() would try a renewal first. The 200 row fails all the same, since
// its text is no JSON.
test.each([
  [{ status: 402, text: '{"reason":"要升级"}' }, "要升级"],
  [{ status: 402, text: "<html>" }, "这是付费功能"],
  [{ status: 403, text: "no member" }, "你在这台云电脑上是成员，这件事要让主人来做"],
  [{ status: 403 }, "没有权限"],
  [{ status: 404 }, "云端还不支持这个操作"],
  [{ status: 410 }, "这台设备已经被移除了"],
  [{ status: 500, text: "坏了" }, "坏了"],
  [{ status: 302 }, "云端返回 302"],
  [{ status: 502, text: "<html><h1>502 Bad Gateway</h1></html>" }, "云端返回 502"],
  [{ status: 200, text: "<html>" }, "云端返回 200"],
  ["down" as const, "连不上云端：没有回应，检查一下网络"],
])("the answer %o reads %s", async (reply, message) => {
  const { session } = await stand("wss://gate.example", {}, { "https://gate.example/session/x": reply });
  await expect(session.send("/session/x")).rejects.toHaveProperty("message", message);
});

test("a refused renewal ends the session, any other failure leaves it", async () => {
  const at = "https://gate.example/session";
  for (const [status, left] of [
    [500, true],
    [401, false],
  ] as const) {
    // A 500 says nothing about the credentials, so the descriptor stays for a later try; a 401
    // makes renew() drop it.
    const { session, vault } = await stand("wss://gate.example", {}, { [at]: { status } });
    expect(await session.renew()).toBe(false);
    expect(vault.read().descriptor !== undefined).toBe(left);
  }
});

test("the control address comes first, tickets travel guarded, and no path leads elsewhere", async () => {
  const control = "https://control.example";
  // The control address is accepted because it is https. It is down, so the GET goes on to the
  // gateway's own origin, whose plain http gets no ticket.
  const { session, asked } = await stand(
    "ws://192.168.1.2:9",
    { controlUrl: `${control}/x` },
    { [`${control}/session/x`]: "down" },
  );
  expect(await session.send("/session/x")).toBeNull();
  expect(asked).toEqual([
    [`${control}/session/x`, { ticket: "old" }],
    ["http://192.168.1.2:9/session/x", {}],
  ]);
  // Each of these would resolve to another host, as a backslash counts as a slash in http
  // addresses. They fail before a request goes out, so asked stays at 2.
  for (const path of ["//evil.example/session", "https://evil.example", "/\\evil.example"])
    await expect(session.send(path)).rejects.toThrow("这个地址不在云端，没有去问");
  expect(asked).toHaveLength(2);
  const plain = await stand("wss://gate.example", { controlUrl: "http://control.example" });
  await plain.session.send("/session/x");
  expect(plain.asked.map(([url]) => url)).toEqual(["https://gate.example/session/x"]);
});

// A cut connection leaves open whether the service acted, so only the GET is repeated; a refused
// one never arrived, so even a POST may go on.
test.each([
  ["GET", "cut", 2],
  ["POST", "down", 2],
  ["POST", "cut", 1],
  ["DELETE", "cut", 1],
] as const)(
  "a %s goes on to the second address only where it does no harm: the first is %s",
  async (method, reply, times) => {
    const control = "https://control.example";
    const replies = { [`${control}/session/x`]: reply };
    const { session, asked } = await stand("wss://gate.example", { controlUrl: control }, replies);
    const end = await session.send("/session/x", { method }).catch((error) => error.message);
    expect([end, asked.length]).toEqual([
      times === 1 ? expect.stringContaining("没有等到回答") : null,
      times,
    ]);
  },
);

// https and wss forms of one host merge into one endpoint; when no named address is usable, the
// gateway's own remains.
test.each([
  [{}, ["wss://gate.example/a"]],
  [
    { baseUrl: "https://one.example/", fallbackUrl: "http://two.example/b" },
    ["wss://one.example", "ws://two.example/b"],
  ],
  [{ baseUrl: "wss://one.example", fallbackUrl: "https://one.example" }, ["wss://one.example"]],
  [{ baseUrl: "nowhere" }, ["wss://gate.example/a"]],
])("the session %o has its endpoints", async (descriptor, endpoints) => {
  const { session } = await stand("wss://gate.example/a", descriptor);
  expect(session.endpoints()).toEqual(endpoints);
});
