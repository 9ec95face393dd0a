import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hurried } from "../dev/server/hurried.ts";
import { type GatewayServer, type ServerOptions, startServer } from "../dev/server/server.ts";
import type { Desktop } from "../src/main/desktop/desktop.ts";
import { fileRequests } from "../src/main/files/requests.ts";
import { knowComputer } from "../src/main/link/computer.ts";
import { type Connection, openConnection } from "../src/main/link/connection.ts";
import { identityOf } from "../src/main/link/identity.ts";
import type { ReachableGateway } from "../src/main/link/local-answers.ts";
import type { GatewayEvent, LinkState } from "../src/shared/records.ts";
import { patience } from "./until.ts";

const nothingInstalled: ReachableGateway = {
  socket: "ws://localhost:1",
  http: "http://localhost:1",
  state: "",
  token: () => Promise.reject(new Error("nothing installed")),
  running: async () => false,
  control: () => Promise.reject(new Error("nothing installed")),
  start: async () => {},
};

let server: GatewayServer;
let data: string;
const open: Connection[] = [];

beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), "halvex-link-"));
});

afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  for (const { link } of open.splice(0)) await link.unpair();
  await server.stop();
  rmSync(data, { recursive: true });
});

const serve = async (options: ServerOptions = {}) => {
  server = await startServer(options);
};

/** The connection as the shell opens it, on a clock that runs so many times as fast, but for waits from `limits` ms on. */
async function connect(
  times = 20,
  desktop: Partial<Pick<Desktop, "sealing">> = { sealing: null },
  limits?: number,
) {
  const states: LinkState[] = [];
  const events: GatewayEvent[] = [];
  const connection = openConnection(
    Object.assign(desktop as Pick<Desktop, "sealing">, {
      ready: Promise.resolve(),
      proxyFor: async () => "DIRECT",
    }),
    {
      data,
      version: "1",
      local: nothingInstalled,
      clock: hurried(times, limits),
      state: (state) => states.push(state),
      event: (event) => events.push(event),
    },
  );
  await Promise.resolve();
  open.push(connection);
  const phase = (wanted: LinkState["phase"]) =>
    vi.waitFor(() => expect(connection.link.state.phase).toBe(wanted), { timeout: patience, interval: 5 });
  return { ...connection, states, events, phase };
}

const phases = (states: LinkState[]) => states.map(({ phase, pairing }) => (pairing ? `${phase}*` : phase));

test("a code with a grant joins, the cloud vouches for the device, and the next start knows all that", async () => {
  await serve();
  vi.stubEnv("HALVEX_DEBUG", "1");
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const { link, states, vault, phase } = await connect();
  link.restore();
  await link.start();
  expect(link.state).toEqual({ phase: "unpaired", place: "cloud" });
  await link.pair(server.switches.code());
  await phase("ready");
  expect(phases(states)).toEqual(["unpaired", "connecting*", "connecting", "ready"]);
  expect(await link.call("agents.list")).toHaveProperty("agents");
  expect(await link.request("/session/status")).toMatchObject({ runState: "running" });

  const told = log.mock.calls.join("\n");
  const { identity, tokens = {}, descriptor } = vault.read();
  const secrets = [identity?.privateKeyPem, descriptor?.refresh, ...Object.values(descriptor?.headers ?? {})];
  for (const secret of [...secrets, ...Object.values(tokens).map(({ token }) => token)])
    expect(told).not.toContain(secret);
  expect(told).toContain('{"phase":"ready"');

  const again = await connect();
  again.link.restore();
  await again.link.start();
  await again.phase("ready");
  expect(again.vault.read()).toEqual(JSON.parse(readFileSync(join(data, "vault.bin"), "utf8").slice(4)));
});

test("without a grant somebody has to let the device in", async () => {
  await serve();
  const { link, phase } = await connect();
  const joined = link.pair(server.switches.code({ kind: "slow" }));
  await phase("approval");
  await expect(link.call("agents.list")).rejects.toThrow("还没连上云电脑");
  server.switches.approve();
  await joined;
  await phase("ready");
});

test("a member waits for the owner from the start, and stays a member", async () => {
  await serve();
  const { link, states, phase } = await connect();
  const joined = link.pair(server.switches.code({ access: "limited" }));
  await phase("approval");
  expect(phases(states)).toEqual(["connecting*", "approval*"]);
  server.switches.approve();
  await joined;
  await phase("ready");
  expect(link.state.access).toBe("limited");
  await expect(link.request("/session/pair", { method: "POST", body: {} })).rejects.toThrow(
    "你在这台云电脑上是成员",
  );
});

test("credentials that ran out are renewed once for all who need them", async () => {
  await serve();
  const { link, vault, phase } = await connect();
  await link.pair(server.switches.code());
  await phase("ready");
  const before = vault.read().descriptor?.headers;
  server.switches.expire({ sessions: true, tokens: true });
  await Promise.all(Array.from({ length: 5 }, () => link.request("/session/bots")));
  expect(vault.read().descriptor?.headers).not.toEqual(before);
  server.switches.cut();
  await phase("connecting");
  await phase("ready");
  expect(await link.call("agents.list")).toHaveProperty("agents");
  server.switches.forget();
  await phase("offline");
  expect(link.state.reason).toBe("这台设备被移出了，需要重新连接");
  await expect(link.request("/session/bots")).rejects.toThrow("这台设备已经被移除了");
});

test("a computer that rests is left alone, until somebody else has woken it", async () => {
  await serve();
  const { link, phase } = await connect(200);
  await link.pair(server.switches.code());
  await phase("ready");
  server.switches.sleep();
  await phase("resting");
  await link.look();
  expect(link.state.phase).toBe("resting");
  await link.request("/session/warm", { method: "POST" });
  await phase("ready");
});

test("a device whose login has run out is told so, and not that the network is to blame", async () => {
  await serve();
  const gone = createServer((_, answer) => void answer.writeHead(410).end());
  gone.on("upgrade", (_, socket) => socket.end("HTTP/1.1 401 Unauthorized\r\n\r\n"));
  await new Promise<void>((done) => gone.listen(0, "127.0.0.1", done));
  const { port } = gone.address() as AddressInfo;
  const { link, vault, phase } = await connect(50);
  const descriptor = { baseUrl: `http://127.0.0.1:${port}`, headers: { ticket: "old" }, receivedAt: 1 };
  vault.write(() => ({ gateway: `ws://127.0.0.1:${port}`, descriptor }));
  link.restore();
  await link.start();
  await phase("offline");
  expect(link.state.reason).toBe("这台设备需要重新登录");
  await link.unpair();
  gone.close();
});

test("the renewal of a session that was replaced leaves the new one alone", async () => {
  await serve();
  const { link, vault, phase } = await connect();
  await link.pair(server.switches.code());
  await phase("ready");
  server.switches.trouble({ at: "/session", delay: 300, times: 1 });
  const renewal = link.session?.renew();
  await link.pair(server.switches.code());
  const joined = vault.read().descriptor;
  expect(await renewal).toBe(false);
  expect(vault.read().descriptor).toBe(joined);
  await phase("ready");
});

test("another gateway gets another key, and one that lets nobody in costs nothing", async () => {
  await serve();
  const { link, vault, signIn, phase } = await connect(50);
  await link.pair(server.switches.code());
  await phase("ready");
  const key = () => identityOf(vault, "identity", "cloud").deviceId;
  const [first, node] = [key(), identityOf(vault, "nodeIdentity", "cloud").deviceId];
  await link.pair(server.switches.code());
  expect([key(), identityOf(vault, "nodeIdentity", "cloud").deviceId]).toEqual([first, node]);

  const next = await startServer();
  await link.pair(JSON.stringify({ url: next.url.replace("http", "ws"), token: "wrong" }));
  expect(link.state.phase).toBe("offline");
  expect(key()).toBe(first);
  await link.reconnect();
  await phase("ready");

  await link.pair(next.switches.code());
  await phase("ready");
  expect(key()).not.toBe(first);
  expect(vault.read()).toMatchObject({ cloud: next.url });
  expect(vault.read().nodeIdentity).toBeUndefined();
  // A gateway without accounts is no place to sign in.
  await link.pair(server.switches.code({ kind: "plain" }));
  await phase("ready");
  await expect(link.request("/session/backups")).rejects.toThrow("要先登录云端账号");
  await link.unpair();
  expect(vault.read()).toEqual({ cloud: next.url });
  expect(await signIn.begin()).toMatchObject({ url: expect.stringContaining(`${next.url}/connect?`) });
  await next.stop();
});

test("a key store that stays closed for one run of the application loses nothing", async () => {
  await serve();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const sealing = {
    seal: (text: string) => Buffer.from(`sealed${text}`),
    unseal: (sealed: Uint8Array) => `${sealed}`.slice(6),
  };
  const before = await connect(50, { sealing });
  await before.link.pair(server.switches.code());
  await before.phase("ready");

  const closed = await connect(50, { sealing: null });
  closed.link.restore();
  await closed.link.start();
  expect(closed.link.state).toMatchObject({
    phase: "unpaired",
    reason: expect.stringContaining("钥匙串没有打开"),
    locked: true,
  });
  const next = await connect(50, { sealing });
  next.link.restore();
  await next.link.start();
  await next.phase("ready");
});

test("a Mac that took over everything from another one is a device of its own, and that one stays", async () => {
  await serve();
  const macs = ["old", "new"].map((name) => {
    const tool = join(data, name);
    writeFileSync(tool, `#!/bin/sh\necho '"IOPlatformUUID" = "${name}"'\n`, { mode: 0o755 });
    return tool;
  });
  const devices: (string | undefined)[] = [];
  for (const ioreg of macs) {
    const { link, vault, phase } = await connect();
    await knowComputer(data, vault, ioreg);
    link.restore();
    if (link.session) await link.start();
    else await link.pair(server.switches.code());
    await phase("ready");
    devices.push(vault.read().identity?.deviceId);
    expect(vault.read().moved).toBeUndefined();
  }
  expect(new Set(devices).size).toBe(2);
});

test("every call is answered or fails with its sentence, whenever the link is cut", async () => {
  await serve();
  // The look for a lost gateway takes its time, and so does every longer wait: on a busy computer it would else overtake
  // the link's own attempt, and a gateway would seem dead.
  const { link, phase } = await connect(10, undefined, 1500);
  await link.pair(server.switches.code());
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  let answered = 0;
  for (let round = 0; round < 50; round++) {
    await phase("ready");
    server.switches.cut({ after: 1 + random(60) });
    const calls = Array.from({ length: 30 }, async (_, index) => {
      await new Promise((done) => setTimeout(done, random(10)));
      return index % 5 ? link.call("agents.list") : link.callAside("agents.list");
    });
    for (const outcome of await Promise.allSettled(calls))
      if (outcome.status === "fulfilled") {
        expect(outcome.value).toHaveProperty("agents");
        answered += 1;
      } else expect(outcome.reason.message).toMatch(/^(还没连上(云电脑|网关)|连接断了，没有等到回答)$/);
    server.switches.cut();
    await phase("connecting");
  }
  expect(answered).toBeGreaterThan(100);
});

test("two endpoints are tried in turn, twice each, and again after a while", async () => {
  await serve({ fallback: true });
  const { link, gateway, vault, phase } = await connect(50);
  const tried: string[] = [];
  const { openSocket } = gateway;
  gateway.openSocket = (url, ...rest) => {
    tried.push(url);
    return openSocket(url, ...rest);
  };
  await link.pair(server.switches.code());
  await phase("ready");
  const { baseUrl = "", fallbackUrl = "" } = vault.read().descriptor ?? {};
  const [first, second] = [baseUrl, fallbackUrl].map((url) => url.replace("http", "ws"));

  await link.callAside("agents.list");
  server.switches.unreachable({ endpoint: 0 });
  server.switches.cut();
  await phase("connecting");
  await phase("ready");
  expect(tried.at(-1)).toBe(second);
  expect(await link.callAside("agents.list")).toHaveProperty("agents");

  server.switches.unreachable({ endpoint: 1 });
  server.switches.cut();
  await phase("offline");
  expect(link.state.reason).toBe("连不上云端");
  tried.length = 0;
  await link.reconnect();
  await phase("offline");
  const thrice = (url = "") => [url, url, url];
  expect(tried).toEqual([first, second, first, second].flatMap(thrice));

  server.switches.unreachable({ endpoint: 1, on: false });
  await phase("ready");
});

test("a gateway that starts anew is found again, however often and though it takes its time", async () => {
  await serve();
  const { link, states, phase } = await connect(50);
  await link.pair(server.switches.code());
  for (let round = 0; round < 3; round++) {
    await phase("ready");
    server.switches.restart({ downFor: 600 }); // half a minute for the link
    await phase("connecting");
  }
  await phase("ready");
  expect(states.map(({ phase }) => phase)).not.toContain("offline");
});

test("when the cloud computer goes to rest the link hangs up, until somebody needs it", async () => {
  await serve();
  const { link, states, events, phase } = await connect();
  await link.pair(server.switches.code());
  await phase("ready");
  await link.callAside("agents.list");
  server.switches.sleep();
  await phase("resting");
  await expect(link.call("agents.list")).rejects.toThrow("还没连上云电脑");
  expect(events.map(({ event }) => event)).not.toContain("halvex.sleep");
  states.length = 0;
  await link.reconnect();
  await phase("ready");
  expect(states.map(({ phase, waking }) => [phase, waking])).toEqual([
    ["connecting", undefined],
    ["connecting", true],
    ["ready", undefined],
  ]);
});

test("files are saved or shown, unless they are too large or lie behind a foreign address", async () => {
  await serve();
  const { link, phase } = await connect(1);
  await link.pair(server.switches.code());
  await phase("ready");
  const upload = async (name: string, bytes: Buffer) => {
    const { id, chunkBytes } = (await link.call("halvex.upload.start", { name, size: bytes.length })) as {
      id: string;
      chunkBytes: number;
    };
    for (let index = 0; index * chunkBytes < bytes.length; index++) {
      const data = bytes.subarray(index * chunkBytes, (index + 1) * chunkBytes).toString("base64");
      await link.call("halvex.upload.chunk", { id, index, data });
    }
    const { ref } = (await link.call("halvex.upload.finish", { id })) as { ref: string };
    return ref;
  };
  const browsed: string[] = [];
  let answer: unknown;
  const files = fileRequests({
    desktop: {
      downloads: data,
      saveDialog: async ({ path }) => path,
      browse: async (url) => void browsed.push(url),
      reveal() {},
      clipboard: { readText: async () => "", writeText: async () => {}, writePicture: async () => false },
    },
    link: {
      place: "cloud",
      fetch: link.fetch.bind(link),
      call: async (method, params) => answer ?? link.call(method, params),
    },
    state: "",
    window: () => null,
  });
  const limit = 20 * 1024 * 1024;
  const picture = Buffer.alloc(limit, "图");
  const ref = await upload("图 1.png", picture);
  expect(Buffer.from(await files.inbound(ref), "base64").equals(picture)).toBe(true);
  const large = await upload("图 2.png", Buffer.alloc(limit + 1));
  await expect(files.inbound(large)).rejects.toThrow("图片太大");
  for (const name of [".hidden", "a", large.toUpperCase()])
    await expect(files.inbound(name)).rejects.toThrow("图片名不对");

  expect(await files.save("agent:main:main", "a1", '议程: "周二".md')).toBe("saved");
  expect(readFileSync(join(data, "议程_ _周二_.md"), "utf8")).toContain("设计评审");
  expect(await files.save("agent:main:main", "a1", `${"长".repeat(200)}.md`)).toBe("saved");
  await expect(files.save("agent:main:main", "none", "x")).rejects.toThrow();

  const inbound = `/halvex/media/inbound/${encodeURIComponent(large.slice("media://inbound/".length))}`;
  answer = { url: inbound };
  await expect(files.read("s", "a")).rejects.toThrow("文件太大，存下来再看吧");
  expect(await files.workspaceSave("s", "a", "..")).toBe("saved");
  expect(statSync(join(data, "文件")).size).toBe(limit + 1);
  for (const url of ["//gate.example/x", "/\\gate.example/x"]) {
    answer = { url };
    await expect(files.read("s", "a")).rejects.toThrow("这个文件的地址不在网关上，没有去取");
  }
  answer = { url: "https://gate.example/x" };
  await expect(files.read("s", "a")).rejects.toThrow("这个文件只能在浏览器里打开");
  expect(await files.save("s", "a", "x")).toBe("opened");
  expect(browsed).toEqual(["https://gate.example/x"]);
  await expect(files.copyImage("")).rejects.toThrow("图片是空的");
});

test.each([
  ["没有意义", "连接码不对，请回到连接页重新点一次"],
  [JSON.stringify({ url: "ws://gate.example" }), "连接码的地址不安全"],
  [JSON.stringify({ url: "ws://127.0.0.1:1", token: "t" }), "连不上云端，检查一下网络"],
])("the code %s leads nowhere", async (code, reason) => {
  await serve();
  const { link } = await connect();
  await link.pair(code);
  expect(link.state).toEqual({ phase: "unpaired", reason, place: "cloud" });
});

test("a code that runs out while somebody thinks it over says so", async () => {
  await serve();
  const { link } = await connect(50);
  await link.pair(server.switches.code({ kind: "slow", lastsFor: 20_000 }));
  expect(link.state.reason).toBe("连接码过期了，请回到连接页刷新一下再点");
});
