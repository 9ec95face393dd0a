import { spawnSync } from "node:child_process";
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { rolldown } from "rolldown";
import { beforeAll, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { NodeLink } from "../src/main/device-node/device-node.ts";
import { openConnection } from "../src/main/link/connection.ts";
import { introduction, machine } from "../src/main/link/device.ts";
import { LocalGateway } from "../src/main/place/local-gateway.ts";
import { Places } from "../src/main/place/places.ts";
import type { Place } from "../src/shared/records.ts";
import { bundle, hurry, mac, readyAt } from "./hosts.ts";
import { until } from "./until.ts";

let practice = "";
beforeAll(async () => {
  const boot = await rolldown({
    input: join(import.meta.dirname, "../dev/host/boot.ts"),
    platform: "node",
    logLevel: "silent",
  });
  const { output } = await boot.generate({ codeSplitting: false });
  practice = bundle("practice", output[0].code);
});

/** A Mac whose application brings the practice gateway along. Each start takes up what the one before had kept. */
function application() {
  const { layout, tools } = mac();
  const did: string[] = [];
  return {
    layout,
    tools,
    did,
    async start(ask = async () => true, bundles = [practice]) {
      const clock = hurry();
      const host = new LocalGateway({
        ...{ layout, tools, clock, bundles, source: "", platform: "darwin", uid: 7 },
        proxyFor: async () => "DIRECT",
      });
      const connection = openConnection(
        { ready: Promise.resolve(), sealing: null, proxyFor: async () => "DIRECT" },
        { data: join(layout.home, "data"), version: "1", local: host, clock, state() {}, event() {} },
      );
      await Promise.resolve(); // the keys can be read once the desktop is ready
      const { link, vault } = connection;
      const places = new Places({
        ...{ host, link, vault },
        announce: ({ place, running, step, error }) => did.push(error ?? step ?? `${place} ${running}`),
        detachDevice: async () => void did.push("detached"),
        openFolder: (path) => did.push(path),
        ask,
      });
      return { ...connection, host, places };
    },
  };
}

test.concurrent("the Bots move from the cloud to this Mac and back", async () => {
  const cloud = await startServer();
  const { layout, tools, did, start } = application();
  const { link, vault, host, places, gateway } = await start();
  const ready = (place: Place) => until(() => expect(link.state).toMatchObject({ phase: "ready", place }));

  cloud.switches.trouble({ at: "/session/place", answer: { place: "local", online: false } });
  await places.pairThenSettle(cloud.switches.code());
  await ready("local");
  cloud.switches.calm();
  expect(did).toEqual([
    "准备目录",
    "准备本机网关的程序",
    "向云端领本机凭据",
    "启动本机网关",
    "等网关准备好（第一次约半分钟）",
    "detached",
    "local true",
  ]);
  expect(await link.call("agents.list")).toHaveProperty("agents");
  expect(await link.callAside("agents.list")).toHaveProperty("agents");
  const called: string[] = [];
  const reached: string[] = [];
  const { clock } = gateway;
  const ahead = { ...clock, now: () => clock.now() + 86_400_000 }; // somebody has set it a day wrong
  const node = new NodeLink({
    ...{ link, vault, gateway: { ...gateway, clock: ahead }, local: host, mac: true },
    state: (state) => void reached.push(state),
    introduction: async () => introduction("1", machine),
    async invoke({ command }) {
      called.push(command);
      return { ok: true, payload: {} };
    },
  });
  await node.attach();
  const message = { sessionKey: "agent:main:main", message: "calendar.events {}", idempotencyKey: "1" };
  await link.call("chat.send", message);
  await until(() => expect(called).toEqual(["calendar.events"]));
  await node.detach();
  // A gateway that is too busy to answer in time doesn't count as running.
  await until(async () =>
    expect(await link.request("/session/status")).toMatchObject({ place: "local", runState: "running" }),
  );
  expect(await link.request("/session/bots")).toBeInstanceOf(Array);
  expect(await link.request("/session/plan")).toHaveProperty("percent");
  expect(await places.handlers.hostAction("awake")).toMatchObject({ awake: true });
  expect(await places.handlers.hostAction("restart")).toMatchObject({ awake: true });
  expect((await fetch(readyAt(layout))).status).toBe(401);
  await until(async () => expect(await places.handlers.place()).toMatchObject({ running: true }));
  await ready("local");
  const awake = () =>
    spawnSync("ps", ["-axo", "command="]).stdout.toString().split(tools.caffeinate).length - 1;
  await until(() => expect(awake()).toBe(1));
  expect(await places.handlers.hostAction("sleep")).toMatchObject({ awake: false });
  await until(() => expect(awake()).toBe(0));

  did.length = 0;
  const [moved, same] = await Promise.all([places.movePlace("cloud"), places.movePlace("local")]);
  expect(same).toBe(moved);
  await ready("cloud");
  expect(did).toEqual(["正在切换…", "detached", "cloud true"]);
  await node.attach();
  expect(reached.at(-1)).toBe("online");
  await node.detach();
  expect(await link.call("agents.list")).toHaveProperty("agents");

  cloud.switches.trouble({ at: "/session/host", refuse: "今天不行" });
  await expect(places.movePlace("local")).rejects.toThrow("今天不行");
  expect([did.at(-1), link.state.phase]).toEqual(["今天不行", "ready"]);
  cloud.switches.calm();
  await places.movePlace("local");
  await ready("local");
  expect((await fetch(readyAt(layout))).status).toBe(401);

  await places.handlers.unpair();
  await until(() => expect(spawnSync(tools.launchctl, ["print", `gui/7/${layout.label}`]).status).toBe(113));
  // What the system would start at the next login is gone; the chats stay.
  expect([layout.plist, layout.runner, layout.state].map(existsSync)).toEqual([false, false, true]);
  await cloud.stop();
});

test.concurrent("a move that a quit cuts short goes on at the next start", async () => {
  const cloud = await startServer();
  const { did, start } = application();
  const first = await start();
  cloud.switches.trouble({ at: "/session/place", answer: { place: "cloud", online: true } });
  await first.places.pairThenSettle(cloud.switches.code());
  await until(() => expect(first.link.state).toMatchObject({ phase: "ready", place: "cloud" }));
  cloud.switches.calm();
  cloud.switches.trouble({ at: "/session/host", delay: 60_000, times: 1 });
  Promise.resolve(first.places.handlers.usePlace("local")).catch(() => {});
  await until(() => expect(did.at(-1)).toBe("向云端领本机凭据"));

  const second = await start();
  second.link.restore();
  await Promise.all([second.places.settle({}), second.link.start()]);
  await until(() => expect(second.link.state).toMatchObject({ phase: "ready", place: "local" }));
  expect(second.vault.read().moving).toBeUndefined();
  await second.places.handlers.unpair();
  await cloud.stop();
});

test.concurrent("who signs out and quits at once leaves no gateway at work on this Mac", async () => {
  const cloud = await startServer();
  const { layout, tools, start } = application();
  const first = await start();
  cloud.switches.trouble({ at: "/session/place", answer: { place: "local", online: false } });
  await first.places.pairThenSettle(cloud.switches.code());
  await until(() => expect(first.link.state).toMatchObject({ phase: "ready", place: "local" }));
  await first.link.unpair();
  const works = () => spawnSync(tools.launchctl, ["print", `gui/7/${layout.label}`]).status === 0;
  expect(works()).toBe(true);

  const second = await start();
  await second.places.settle({});
  await until(() => expect(works()).toBe(false));
  expect([layout.plist, layout.runner, layout.state].map(existsSync)).toEqual([false, false, true]);
  expect(second.vault.read().leaving).toBeUndefined();
  await cloud.stop();
});

/** A code that opens an account and names no gateway, as a sign-in in the browser may bring it. */
const accountAlone = ({ switches }: GatewayServer) => `hx1::${switches.code().split(":").at(-1)}`;

test.concurrent.each<[string, (server: GatewayServer) => string, { place: Place; online: boolean }, Place]>([
  ["a new account", accountAlone, { place: "local", online: false }, "local"],
  [
    "an account whose Bots run nowhere",
    ({ switches }) => switches.code(),
    { place: "local", online: false },
    "local",
  ],
  ["an account in the cloud", ({ switches }) => switches.code(), { place: "cloud", online: true }, "cloud"],
  ["an account on another Mac", ({ switches }) => switches.code(), { place: "local", online: true }, "cloud"],
  [
    "a guest",
    ({ switches }) => switches.code({ access: "limited" }),
    { place: "local", online: false },
    "cloud",
  ],
  [
    "a gateway's own code",
    ({ switches }) => switches.code({ kind: "plain" }),
    { place: "local", online: false },
    "cloud",
  ],
])("the first days of %s end at the person's own Bots", async (_, codeOf, told, home) => {
  const { layout, start } = application();
  const [cloud, other] = [await startServer(), await startServer()];
  const letIn = setInterval(() => cloud.switches.approve(), 100);
  const tellPlace = () => cloud.switches.trouble({ at: "/session/place", answer: told });
  const there = async ({ link }: Awaited<ReturnType<typeof start>>) => {
    await until(() => expect(link.state).toMatchObject({ phase: "ready", place: home }));
    if (home === "cloud") expect(link.state.origin).toBe(cloud.url);
  };

  // The application is quit before it is known where they live, or while they are being installed.
  const decides = home === "cloud" ? "/session/place" : "/session/host";
  cloud.switches.trouble({ at: decides, refuse: "quit", times: 1 });
  tellPlace();
  const first = await start();
  first.vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  await first.places.pairThenSettle(codeOf(cloud));
  const second = await start();
  second.link.restore();
  await Promise.all([second.places.settle({}), second.link.start()]);
  await there(second);
  const diary = join(layout.state, "diary");
  if (home === "local") {
    writeFileSync(diary, "");
    await second.host.start(); // anew, which breaks the link
  } else cloud.switches.cut();
  await there(second);
  expect(await second.link.call("agents.list")).toHaveProperty("agents");

  // They look at another gateway, and come back. What the service says of this Mac by then is not asked.
  await second.places.handlers.unpair();
  await second.places.pairThenSettle(other.switches.code({ kind: "plain" }));
  await until(() => expect(second.link.state).toMatchObject({ phase: "ready", origin: other.url }));
  second.vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  const code = codeOf(cloud);
  await second.places.pairThenSettle(code);
  await there(second);
  expect(await second.places.pairThenSettle(code)).toBeUndefined(); // its link was pressed once more
  await there(second);
  expect(existsSync(diary)).toBe(home === "local");
  clearInterval(letIn);
  await second.places.handlers.unpair();
  await Promise.all([cloud.stop(), other.stop()]);
});

test.concurrent("whoever has no Bots yet comes back to the sign-in screen when the next sign-in fails or is given up", async () => {
  const { start } = application();
  const cloud = await startServer();
  const { link, vault, places } = await start();
  vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  cloud.switches.trouble({ at: "/session/host", refuse: "今天不行", times: 1 });
  await places.pairThenSettle(accountAlone(cloud));
  expect(link.state).toMatchObject({ phase: "unpaired", reason: "没能在这台 Mac 上装好 Bot：今天不行" });
  expect(await places.pairThenSettle("x")).toBeUndefined();
  expect(link.state).toMatchObject({ phase: "unpaired", reason: "连接码不对，请回到连接页重新点一次" });
  const joining = places.pairThenSettle(cloud.switches.code({ kind: "slow" }));
  await until(() => expect(link.state.phase).toBe("approval"));
  await places.handlers.unpair();
  await joining;
  expect(link.state.phase).toBe("unpaired");

  const next = await start();
  next.link.restore();
  await Promise.all([next.places.settle({}), next.link.start()]);
  await until(() => expect(next.link.state).toMatchObject({ phase: "ready", place: "local" }));
  await next.places.handlers.unpair();
  await cloud.stop();
});

test.concurrent("whoever signs out while their Bots are being started leaves none at work", async () => {
  const { start, layout, tools, did } = application();
  const cloud = await startServer();
  const { vault, places } = await start(undefined, [bundle("mute", "setInterval(() => {}, 1000);")]);
  vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  const joining = places.pairThenSettle(accountAlone(cloud));
  await until(() => expect(did.at(-1)).toMatch("等网关准备好"));
  await places.handlers.unpair();
  const agent = () => spawnSync(tools.launchctl, ["print", `gui/7/${layout.label}`]).status;
  await until(() => expect([agent(), existsSync(layout.plist)]).toEqual([113, false]));
  await joining;
  expect(did.at(-1)).toBe("这个账号已经不在用了");
  await cloud.stop();
});

test.concurrent("whoever waits to be let in as a guest comes there, though their own Bots are ready first", async () => {
  const { start, did } = application();
  const [cloud, host] = [await startServer(), await startServer()];
  const { link, vault, places } = await start();
  vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  cloud.switches.trouble({ at: "/session/host", delay: 600_000, times: 1 });
  const own = places.pairThenSettle(accountAlone(cloud));
  await until(() => expect(did.at(-1)).toBe("向云端领本机凭据"));
  const visit = places.pairThenSettle(host.switches.code({ access: "limited" }));
  await until(() => expect(link.state.phase).toBe("approval"));
  cloud.switches.calm();
  await own;
  expect(did.at(-1)).toBe("local true");
  await link.reconnect(); // as for a message that waits
  expect(link.state.phase).toBe("approval");
  const letIn = setInterval(() => host.switches.approve(), 100);
  await visit;
  clearInterval(letIn);
  await until(() => expect(link.state).toMatchObject({ phase: "ready", origin: host.url }));
  await places.handlers.unpair();
  await Promise.all([cloud.stop(), host.stop()]);
});

test.concurrent("a computer that can't hold the Bots of a new account asks for another sign-in at the next start, too", async () => {
  const { start } = application();
  const cloud = await startServer();
  const { link, vault, places } = await start(undefined, []);
  vault.write((keys) => ({ ...keys, cloud: cloud.url }));
  await places.pairThenSettle(accountAlone(cloud));
  expect(link.state).toMatchObject({
    phase: "unpaired",
    reason: expect.stringContaining("还没有电脑在跑 Bot"),
  });
  const next = await start(undefined, []);
  next.link.restore();
  expect(next.link.state.phase).toBe("unpaired");
  await cloud.stop();
});

test.concurrent("people whose accounts are alike in name are asked which Bots are theirs, and find them", async () => {
  const { layout, start } = application();
  const cloud = await startServer();
  let answers: boolean[] = [];
  const { link, vault, places } = await start(async () => answers.shift() ?? expect.fail("asked once more"));
  const signIn = async (...answered: boolean[]) => {
    answers = answered;
    vault.write((keys) => ({ ...keys, cloud: cloud.url }));
    await places.pairThenSettle(accountAlone(cloud));
    await until(() => expect(link.state).toMatchObject({ phase: "ready", place: "local" }));
    expect(answers).toEqual([]);
    return ["ann", "bob"].filter((diary) => existsSync(join(layout.state, diary)));
  };
  const signOut = () => places.handlers.unpair();

  expect(await signIn()).toEqual([]);
  writeFileSync(join(layout.state, "ann"), "");
  await signOut();
  expect(await signIn(false)).toEqual([]);
  writeFileSync(join(layout.state, "bob"), "");
  await signOut();
  // Bob's were used last.
  expect(await signIn(false, true)).toEqual(["ann"]);
  await signOut();
  expect(await signIn(false, true)).toEqual(["bob"]);
  await signOut();
  await cloud.stop();
});
