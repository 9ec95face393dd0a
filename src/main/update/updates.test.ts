import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { bundleFiles, type Published } from "../../../dev/server/releases.ts";
import { type GatewayServer, startServer } from "../../../dev/server/server.ts";
import { standIns } from "../../../dev/tools/tools.ts";
import { until } from "../../../test/until.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { UpdateState } from "../../shared/records.ts";
import { identify } from "./bundle.ts";
import { createUpdates, type UpdateSetting } from "./updates.ts";

const app = "example.halvex.test";
/**
 * Builds compare as numbers, so 261202.09 is newer than 261201.09.
 */
const running = "261201.0900";
const newer = "261202.0900";
/**
 * Repeats the wording of archive.ts instead of importing it, so a change there must be made here
 * too.
 */
const unproven = "下载的更新无法校验，因此没有安装";

let root: string;
let server: GatewayServer;
let tools: ReturnType<typeof standIns>;

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), "halvex-update-"));
  tools = standIns(join(root, "tools"));
  server = await startServer();
});
afterEach(async () => {
  await server.stop();
  rmSync(root, { recursive: true, force: true });
});

const publish = (release: Partial<Published> = {}) =>
  server.releases.publish({ app, build: newer, ...release });

/** An installed application; the same root is the same Mac. */
function install(setting: Partial<UpdateSetting> = {}) {
  const bundle = join(root, "Applications/Halvex Bot 2.app"); // as the Finder calls a second download
  // Files are written only where no bundle exists yet; a second install in one test therefore
  // keeps an update that was swapped in or staged before.
  for (const [file, content] of Object.entries(existsSync(bundle) ? {} : bundleFiles(app, running))) {
    mkdirSync(dirname(join(bundle, file)), { recursive: true });
    writeFileSync(join(bundle, file), content);
  }
  // Months count from zero, so this is 1 December 2026.
  const clock = heldClock(Date.UTC(2026, 11, 1));
  const updates = createUpdates({
    data: join(root, "data"),
    variant: { demoBuild: false, version: "1.0", bundleId: app, updateKey: server.releases.publicKey },
    packaged: true,
    clock,
    fetch,
    quit: vi.fn(),
    origin: server.url,
    program: join(bundle, "Contents/MacOS/Halvex Bot"),
    platform: "darwin",
    tools: {
      ditto: tools.path("ditto"),
      xattr: tools.path("xattr"),
      codesign: tools.path("codesign"),
      open: tools.path("open"),
    },
    ...setting,
  });
  const phases: UpdateState["phase"][] = [];
  // Repeats in a row are dropped, since progress may report one phase many times. Listening comes
  // before the start so that the first phases are caught as well.
  updates.onUpdate(({ phase }) => phases.at(-1) !== phase && phases.push(phase));
  updates.startUpdates();
  return { bundle, clock, updates, phases };
}

test("twenty seconds after the start a newer release is fetched, proved and made ready", async () => {
  publish();
  const { updates, clock, phases } = install();
  clock.pass(20_000);
  await until(() => expect(updates.updateState().phase).toBe("ready"));
  expect(phases).toEqual(["idle", "checking", "downloading", "verifying", "ready"]);
  expect(updates.updateState()).toMatchObject({ build: running, next: { build: newer } });
  // No codesign here: it proves only an update that an earlier run had unpacked, and there was
  // none.
  expect(tools.calls().map(([tool]) => tool)).toEqual(["ditto", "xattr"]);
  // The archive goes once its content has been moved to the staged folder.
  expect(readdirSync(join(root, "data/updates"))).toEqual([`staged-${newer}`]);

  // It is still newer than the running 261201.0900, so a comparison with the running build alone
  // would take it.
  publish({ build: "261201.1000" }); // older than the one that is ready
  expect((await updates.checkUpdate()).next?.build).toBe(newer);
  // The hook after each test stops this server a second time, so stop has to bear that.
  await server.stop();
  expect((await updates.checkUpdate()).phase).toBe("ready");
});

describe("what is refused leaves the application as it is, and nothing is unpacked", () => {
  // The build "../../x" must fall at the manifest, because the build becomes part of file names.
  // In the last row the transfer ends as soon as more than the claimed 9 bytes arrive, before any
  // digest is compared.
  test.each<[string, Partial<Published>, Partial<UpdateState>]>([
    ["signed by somebody else", { forged: true }, { phase: "failed", error: unproven }],
    ["of another application", { claims: { app: "x.y" } }, { phase: "failed", error: unproven }],
    ["for another processor", { claims: { arch: "mips" } }, { phase: "failed", error: unproven }],
    ["for another system", { claims: { platform: "win32" } }, { phase: "failed", error: unproven }],
    ["with a build that is a path", { claims: { build: "../../x" } }, { phase: "failed", error: unproven }],
    ["older", { build: "251202.0900" }, { phase: "latest" }],
    ["the same", { build: running }, { phase: "latest" }],
    [
      "with other bytes",
      { claims: { zip: { path: `releases/mac/${newer}.zip`, size: 9, sha256: "0" } } },
      { phase: "failed", error: unproven },
    ],
  ])("%s", async (_, release, outcome) => {
    publish(release);
    const { updates, bundle } = install();
    expect(await updates.checkUpdate()).toMatchObject(outcome);
    // Quitting would put a ready update in place, so the unchanged build below shows that none was
    // kept.
    updates.finishOnQuit();
    expect(identify(bundle).build).toBe(running);
    expect(tools.calls()).toEqual([]);
  });

  test("a manifest that is cut short or carries no signature", async () => {
    publish();
    const manifest = await (await fetch(`${server.url}/releases/mac/stable.json`)).text();
    const { payload } = JSON.parse(manifest);
    // The cut and the empty text fail to parse, and a missing signature can't be decoded;
    // verifyRelease turns each of these errors into null.
    for (const body of [manifest.slice(0, -20), JSON.stringify({ payload }), ""]) {
      const { updates } = install({ fetch: async () => new Response(body) });
      expect(await updates.checkUpdate()).toMatchObject({ phase: "failed", error: unproven });
    }
  });
});

test("an archive with another application inside is not made ready", async () => {
  // The manifest claims the right application and only the bundle inside differs, so the refusal
  // comes after unpacking, from the bundle's own description.
  publish({ app: "x.y", claims: { app } });
  const { updates } = install();
  expect(await updates.checkUpdate()).toMatchObject({ phase: "failed", error: unproven });
  // The unpacking folder is cleared away on failure, while the archive is removed only after a
  // successful unpacking.
  expect(readdirSync(join(root, "data/updates"))).toEqual([`${newer}.zip`]);
});

test("a transfer that broke off goes on by itself where it stopped", async () => {
  publish({ breaksAfter: 30_000 });
  const { updates, clock } = install();
  expect(await updates.checkUpdate()).toMatchObject({
    phase: "failed",
    error: "连不上更新服务器，过一会儿再试",
  });
  const part = readFileSync(join(root, `data/updates/${newer}.zip.part`));
  expect(part.length).toBeGreaterThan(0);
  // Five minutes bring the next attempt without another call from the test.
  clock.pass(300_000);
  await until(() => expect(updates.updateState().phase).toBe("ready"));
  // The first request asks for the whole archive, the second only for what follows the bytes
  // already in the part file.
  expect(server.releases.fetched.map(([, range]) => range)).toEqual([undefined, `bytes=${part.length}-`]);
});

test("an update leaves room on the disk: it begins only with enough, and takes back what it had unpacked", async () => {
  publish();
  // Five times the archive's size must be free. An archive of 30,000 bytes needs 150,000, so
  // 50,000 would be missing, which the message rounds up to 1 MB.
  let room = 100_000;
  const { updates } = install({ room: async () => room });
  // Only the beginning is matched, because the check before the download appends the missing
  // amount and a failed tool doesn't.
  const error = expect.stringMatching(/^磁盘空间不够，没法下载更新/);
  expect(await updates.checkUpdate()).toMatchObject({ phase: "failed", error });
  expect(server.releases.fetched).toEqual([]);
  room = 1e9;
  tools.play("ditto", { fail: "ditto: No space left on device", run: 1 });
  expect(await updates.checkUpdate()).toMatchObject({ phase: "failed", error });
  expect(readdirSync(join(root, "data/updates"))).toEqual([`${newer}.zip`]);
  expect((await updates.checkUpdate()).phase).toBe("ready");
  // The third check found the archive that the failed unpacking had left, so one transfer served
  // both.
  expect(server.releases.fetched).toHaveLength(1);
});

test("an update of which a power failure has lost a part is fetched again", async () => {
  publish();
  expect((await install().updates.checkUpdate()).phase).toBe("ready");
  // The bundle's description stays intact and still names the right build, so only the codesign
  // check can notice the emptied program.
  truncateSync(join(root, `data/updates/staged-${newer}/Halvex Bot.app/Contents/MacOS/Halvex Bot`));
  const { updates, bundle } = install();
  expect((await updates.checkUpdate()).phase).toBe("ready");
  updates.finishOnQuit();
  expect(readFileSync(join(bundle, "Contents/MacOS/Halvex Bot"), "utf8")).toContain(newer);
});

test("without automatic updates only the person's own check downloads", async () => {
  publish();
  const { updates, clock } = install();
  await updates.handlers.setUpdate({ auto: false });
  clock.pass(20_000);
  await until(() => expect(updates.updateState().phase).toBe("available"));
  expect(server.releases.fetched).toEqual([]);
  expect(() => updates.installUpdate()).toThrow("还没有可以安装的更新");
  // A check by hand downloads even though auto is still off.
  expect((await updates.checkUpdate()).phase).toBe("ready");
  // A new instance reads the setting back from the data folder.
  expect(install().updates.updateState().auto).toBe(false);
});

test("a switch of the channel stops what the other channel had begun", async () => {
  publish({ channel: "beta" });
  const { updates, phases } = install();
  await updates.handlers.setUpdate({ channel: "beta" });
  expect(updates.updateState().phase).toBe("ready");
  tools.play("ditto", { hang: true });
  publish({ channel: "beta", build: "261203.0900" });
  // Not awaited, because ditto hangs until the switch of the channel aborts it.
  void updates.checkUpdate();
  // The first update made two calls, ditto and xattr; the third is the ditto that now hangs.
  await until(() => expect(tools.calls()).toHaveLength(3));
  expect(await updates.handlers.setUpdate({ channel: "stable" })).toMatchObject({
    phase: "latest",
    channel: "stable",
  });
  expect(phases.slice(-4)).toEqual(["verifying", "idle", "checking", "latest"]);

  // Without this file ditto works again, so the same build can be made ready.
  rmSync(join(root, "tools/ditto.play"));
  await updates.handlers.setUpdate({ channel: "beta" });
  expect(updates.updateState().phase).toBe("ready");
  expect(await updates.handlers.setUpdate({ channel: "stable" })).toMatchObject({
    phase: "latest",
    error: "你的更新通道变了，所以它停止了安装 1.0 (261203.0900)",
  });
  // Staged updates are first renamed and then deleted by a detached process, so the folder empties
  // only some time later.
  await until(() => expect(readdirSync(join(root, "data/updates"))).toEqual([]));
});

// Each title is also the expected error. A program under /Volumes has no lasting place, as a disk
// image can go away.
test.each<[string, Partial<UpdateSetting>]>([
  ["开发版不自动更新，打包后的 App 才有", { packaged: false }],
  ["不能在当前平台安装", { platform: "linux" }],
  [
    "这个版本没有带上校验更新用的公钥，不能自动更新",
    { variant: { demoBuild: false, version: "1.0", bundleId: app, updateKey: "" } },
  ],
  ["找不到 App 所在的位置", { program: "/usr/bin/x" }],
  [
    "先把 Halvex Bot 拖进「应用程序」文件夹再打开，才能自动更新",
    { program: "/Volumes/Halvex Bot/Halvex Bot.app/Contents/MacOS/Halvex Bot" },
  ],
])("%s", async (error, setting) => {
  const ask = vi.fn();
  const { updates, clock } = install({ ...setting, fetch: ask });
  // Five hours would let a scheduled check come due, so the silence covers the timers as well as
  // the check by hand.
  clock.pass(5 * 3_600_000);
  expect(await updates.checkUpdate()).toMatchObject({ phase: "unsupported", error });
  expect(ask).not.toHaveBeenCalled();
});
