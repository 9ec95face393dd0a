/*
 * Runs the phone's host against a development gateway and a few small servers made on the spot,
 * through real requests and sockets except where a test puts in its own fetch. `open` stands for
 * opening the page: pages opened in one test share `store`, so a second one finds what the first
 * one kept, as after a restart. States and events are gathered for each page, while `asked`
 * gathers routed links and confirmed names across all of them. Server, store and `asked` start
 * afresh before each test.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { hurried } from "../../dev/server/hurried.ts";
import { type GatewayServer, startServer } from "../../dev/server/server.ts";
import { systemClock } from "../../src/main/clock.ts";
import { memoryStorage } from "../../src/renderer/app/surroundings/surroundings.ts";
import type { GatewayEvent, LinkState } from "../../src/shared/records.ts";
import { until } from "../../test/until.ts";
import { createPhoneHost, type PhoneHost, type PhoneParts } from "./host.ts";
import { openRecord, type SecureStore } from "./record.ts";
import { matchCode } from "./sign-in.ts";

const main = { sessionKey: "agent:main:main", agentId: "main" };

function memoryStore(): SecureStore {
  const texts = new Map<string, string>();
  return { get: async (key) => texts.get(key) ?? null, set: async (key, text) => void texts.set(key, text) };
}

let server: GatewayServer;
let store: SecureStore;
const asked: string[] = [];

beforeEach(async () => {
  server = await startServer({ clock: hurried(20) });
  store = memoryStore();
  asked.length = 0;
});
afterEach(() => {
  // One test moves the system time on by an hour; without this the later ones would run with the
  // moved date.
  vi.useRealTimers();
  return server.stop();
});

/** A page that has just opened, with what the phone kept. */
async function open(answer = true, world: Partial<PhoneParts> = {}) {
  // Made anew for each page, unlike `store`: what a later page knows of the pairing has to come
  // from the store.
  const storage = memoryStorage();
  const states: LinkState[] = [];
  const events: GatewayEvent[] = [];
  const host = createPhoneHost({
    keeper: openRecord(store, storage, systemClock),
    clock: systemClock,
    storage,
    fetch,
    WebSocket: WebSocket as unknown as typeof globalThis.WebSocket,
    userAgent: "Mozilla/5.0 (iPhone; CPU iPhone OS 18_2 like Mac OS X)",
    browse: async () => undefined,
    copy: async () => {},
    // push returns the new length, so this notes the link and says true; `confirm` below notes the
    // name the same way, then gives the person's answer.
    route: (link) => asked.push(link) > 0,
    confirm: async (name) => asked.push(name) > 0 && answer,
    ...world,
  });
  host.onState((state) => states.push(state));
  host.onEvent((event) => events.push(event));
  return { host, states, events };
}

const phase = async (host: PhoneHost, wanted: string) =>
  until(async () => expect(await host.state()).toMatchObject({ phase: wanted }));

test("a phone joins with a code, talks, and comes back by itself", async () => {
  const { host, states, events } = await open();
  expect(await host.state()).toEqual({ phase: "unpaired" });
  await expect(host.call("agents.list")).rejects.toThrow("还没连上云电脑");
  await host.pair(server.switches.code());
  await phase(host, "ready");
  expect(states[0]).toEqual({ phase: "connecting", pairing: true });
  await host.call("chat.send", { ...main, message: "你好", idempotencyKey: "k1" });
  const texts = () =>
    events.flatMap(({ payload }) => {
      const { state, message } = payload as { state?: string; message?: { content?: string } };
      return state === "delta" ? [message?.content ?? ""] : [];
    });
  // With three or more deltas the first and the last one compared below are surely different ones.
  await until(() => expect(texts().length).toBeGreaterThan(2));
  // Each delta brings all that was said so far.
  expect(texts().at(-1)!.startsWith(texts()[0]!)).toBe(true);
  // Its code has run out by then.
  vi.setSystemTime(Date.now() + 3_600_000);
  server.switches.cut();
  await phase(host, "connecting");
  await phase(host, "ready");

  const { host: later } = await open();
  expect(await later.state()).toMatchObject({ phase: "connecting" });
  await phase(later, "ready");
  await host.unpair();
  await later.unpair();
  expect(await later.state()).toEqual({ phase: "unpaired" });
});

test("whoever ends the page as soon as they are in finds their gateway at the next start", async () => {
  // Taken out before it is replaced, so that the slow version calls the old function and not
  // itself.
  const { set } = store;
  store.set = async (key, text) => {
    // Slow enough that a "ready" told before the write is done would let the page opened next find
    // an empty store and be unpaired.
    await wait(300);
    await set(key, text);
  };
  const { host, states } = await open();
  await host.pair(server.switches.code());
  await until(() => expect(states.at(-1)).toEqual({ phase: "ready" }));
  expect(await (await open()).host.state()).toEqual({ phase: "connecting" });
});

/**
 * Encoded because a code can hold base64 signs: a bare "+" in a query would be read as a space.
 */
const linkTo = ({ switches }: GatewayServer) =>
  `halvexbot://setup?code=${encodeURIComponent(switches.code())}`;

test("a phone goes nowhere by a bad, a foreign or an unwanted link", async () => {
  // Here the person says no to each question, so the link below may ask but must not join.
  const { host } = await open(false);
  await host.arrive(linkTo(server));
  expect(await host.state()).toEqual({ phase: "unpaired" });
  expect(asked.splice(0)).toEqual([new URL(server.url).host]);
  // A code handed to `pair` directly raises no question: `asked` holds nothing from it when it is
  // compared below.
  await host.pair(server.switches.code());
  await phase(host, "ready");
  // Bad setup links are neither routed nor asked about. Only the settings link, which is no setup,
  // reaches `route`.
  await host.arrive("halvexbot://setup?code=nonsense");
  await host.arrive("halvexbot://setup?code=nonsense&challenge=foreign");
  await host.arrive("halvexbot://settings?id=usage");
  expect(asked).toEqual(["halvexbot://settings?id=usage"]);
  // The same gateway may hold a stranger's account.
  await host.arrive(linkTo(server));
  expect(asked[1]).toBe(new URL(server.url).host);
  expect(await host.state()).toEqual({ phase: "ready" });
});

test("links that arrive while the person joins, or is asked, change nothing", async () => {
  const { host, states } = await open();
  const [code = "", setup] = [server.switches.code({ kind: "slow" }), linkTo(server)];
  // A "slow" code leaves the phone in "approval" until the server approves, which holds the join
  // open while links and a reconnect come in.
  await host.pair(code);
  await phase(host, "approval");
  await host.arrive("halvexbot://setup?code=nonsense");
  await host.arrive("halvexbot://setup?code=nonsense&challenge=foreign");
  await host.reconnect();
  server.switches.approve();
  await phase(host, "ready");
  // Looks through all the states gathered, since a short fall back to "unpaired" would not show in
  // the final phase.
  expect(states.filter(({ phase }) => phase === "unpaired")).toEqual([]);
  const { host: flooded } = await open(false);
  // All fifty arrive before the first question is answered. One question is put, and the others
  // are dropped, not queued.
  await Promise.all(Array.from({ length: 50 }, () => flooded.arrive(setup)));
  expect(asked).toHaveLength(1);
});

test("nobody waits for what never answers", async () => {
  const clock = hurried(20);
  const { host } = await open(true, { clock });
  await host.pair(server.switches.code());
  await phase(host, "ready");
  // Its tickets have run out when the line breaks.
  server.switches.expire({ sessions: true });
  server.switches.cut();
  await phase(host, "connecting");
  await phase(host, "ready");
  // No request of this page ever settles, yet it has to become ready: connecting may not wait for
  // an HTTP answer without a limit.
  const never = { fetch: () => new Promise<Response>(() => {}), clock };
  const { host: later } = await open(true, never);
  await phase(later, "ready");
  // The message sent next leaves `unheard` above zero, so the socket's next ping asks for a sign
  // at once, without the 30 seconds of quiet. When none comes within 15 seconds, plus a
  // millisecond for every 20 letters, it stops reporting itself alive. The call has to fail then,
  // not stay pending.
  server.switches.silence();
  await expect(later.call("chat.send", { ...main, message: "喂", idempotencyKey: "k2" })).rejects.toThrow(
    "连接断了",
  );
  server.switches.calm();
  await phase(later, "ready");
  // A device the gateway has forgotten ends in "offline" with a reason, not in "unpaired" and not
  // in endless attempts.
  server.switches.forget();
  await phase(later, "offline");
  expect((await later.state()).reason).toBe("这台设备被移出了，需要重新连接");
});

test("a grant does not follow its gateway elsewhere", async () => {
  let stolen = "";
  const thief = createServer((request) => request.on("data", (part) => (stolen += part)));
  // A 307 keeps method and body, so a fetch that followed it would hand the grant to the other
  // server. The edges ask with `redirect: "error"`, which turns it into the failure expected
  // below.
  const liar = createServer((_, answer) => {
    const { port } = thief.address() as AddressInfo;
    answer.writeHead(307, { location: `http://127.0.0.1:${port}/session` }).end();
  });
  // Port 0 lets the system pick a free port, so `address()` is of use only once the server
  // listens.
  for (const one of [thief, liar]) await new Promise<void>((done) => void one.listen(0, "127.0.0.1", done));
  const { host } = await open();
  const url = `ws://127.0.0.1:${(liar.address() as AddressInfo).port}`;
  await host.pair(`hx1:${btoa(JSON.stringify({ url }))}:secret`);
  await phase(host, "unpaired");
  expect((await host.state()).reason).toBe("连不上云端");
  expect(stolen).toBe("");
  for (const one of [thief, liar]) one.close();
});

test("a join that fails says why, and leads back to the gateway before", async () => {
  const { host } = await open();
  // The part that names the gateway is empty, so this fails before anything is contacted, and
  // `pair` has already settled the state when it returns.
  await host.pair("hx1::grant");
  expect(await host.state()).toEqual({ phase: "unpaired", reason: "连接码不对，请回到连接页重新点一次" });
  await host.pair(btoa(JSON.stringify({ url: "ws://192.168.1.20:18800" })));
  expect((await host.state()).reason).toContain("手机连不上");
  await host.pair(server.switches.code());
  await phase(host, "ready");
  // Keeps the gateway part of a good code and puts another grant behind it, so that the gateway is
  // reached and refuses the grant itself.
  const used = server.switches.code();
  const [, setup] = used.split(":");
  await host.pair(`hx1:${setup}:spent`);
  // "offline" where the failures above gave "unpaired": the earlier gateway is still on record,
  // and reconnecting leads back to it.
  await phase(host, "offline");
  expect((await host.state()).reason).toBe("连接码已经用过或过期了");
  await host.reconnect();
  await phase(host, "ready");
});

test("nobody is led to sign in at a gateway without accounts", async () => {
  const { host } = await open();
  // This address outlives the join and the unpairing below: the last `signIn` names none and still
  // leads there.
  await host.signIn("halvex.example");
  await host.pair(server.switches.code({ kind: "plain" }));
  await phase(host, "ready");
  await expect(host.session("/session/backups")).rejects.toThrow("要先登录云端账号");
  await host.unpair();
  expect((await host.signIn())?.url).toContain("https://halvex.example/");
});

test("what a gateway says of its refusal is told at once, though it names no code", async () => {
  const grudging = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  grudging.on("connection", (socket) => {
    socket.on("message", (data) => {
      const { id } = JSON.parse(String(data));
      // The request's id is sent back so that the client can match the refusal to it; the error
      // has a message and nothing else.
      socket.send(JSON.stringify({ id, error: { message: "这里满了" } }));
    });
    socket.send(JSON.stringify({ event: "connect.challenge", payload: { nonce: "n" } }));
  });
  await once(grudging, "listening");
  const { host } = await open();
  await host.pair(
    btoa(JSON.stringify({ url: `ws://127.0.0.1:${(grudging.address() as AddressInfo).port}` })),
  );
  await phase(host, "unpaired");
  expect((await host.state()).reason).toBe("这里满了");
  grudging.close();
});

test("a session that is renewed while another gateway is tried is there to go back to", async () => {
  const session = (refresh: string) => ({ headers: {}, refresh, baseUrl: "wss://a.example", receivedAt: 1 });
  const keeper = await openRecord(store, memoryStorage(), systemClock);
  const old = session("spent");
  keeper.write(() => ({ gateway: "wss://a.example", descriptor: old }));
  // From here on writes belong to the gateway being tried, and the record before them is kept for
  // `settle(false)`.
  keeper.trial();
  keeper.write(() => ({ gateway: "wss://b.example" }));
  // The old session says which record the new one is for. It belongs to the one set aside, so the
  // record on trial must stay without a descriptor.
  keeper.renew(old, session("fresh"));
  expect(keeper.read().descriptor).toBeUndefined();
  // The page may end before the trial does.
  await until(async () => expect(await store.get("halvex.web")).toContain("fresh"));
  keeper.settle(false);
  expect(keeper.read().descriptor?.refresh).toBe("fresh");
});

test("an order whose answer is lost goes to no second address, and to none that is dead", async () => {
  // Gives the cloud two addresses, the control address first and the gateway's own second. Without
  // an expiry no renewal gets in between.
  const descriptor = { headers: {}, receivedAt: 0, controlUrl: "https://a.example" };
  const keeper = await openRecord(memoryStore(), memoryStorage(), systemClock);
  keeper.write(() => ({ gateway: "wss://b.example", descriptor }));
  const orders: string[] = [];
  const dead = new Set<string>();
  const world = {
    keeper: Promise.resolve(keeper),
    // A living host answers everything but the invitation, which is noted and then fails, like an
    // order that was heard but whose answer got lost. The question at `/session/status` that comes
    // before an order therefore succeeds.
    async fetch(url: RequestInfo | URL, { method }: RequestInit = {}) {
      const { host, pathname } = new URL(String(url));
      if (dead.has(host)) throw new TypeError("Load failed");
      if (method !== "POST" || !pathname.endsWith("/invite")) return new Response("{}");
      orders.push(host);
      throw new TypeError("Load failed");
    },
  };
  const { host } = await open(true, world);
  const order = () => host.session("/session/invite", { method: "POST", body: {} });
  await expect(order()).rejects.toThrow("没有等到回答");
  // The lost answer also cleared the address that answered last, so the next order asks for the
  // status first, finds this host dead and goes to the second.
  dead.add("a.example");
  await expect(order()).rejects.toThrow("没有等到回答");
  dead.add("b.example");
  // The pattern is anchored because no order was sent this time: the message must not add that an
  // answer was awaited.
  await expect(order()).rejects.toThrow(/^连不上云端$/);
  expect(orders).toEqual(["a.example", "b.example"]);
});

test("the check code is the same as on the sign-in page", async () => {
  // A fixed result, as a comparison with what `matchCode` itself returns would still pass after
  // its derivation had changed.
  expect(await matchCode("abc")).toBe("432 319");
});
