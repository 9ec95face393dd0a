import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { standIns } from "../../../dev/tools/tools.ts";
import { systemClock } from "../clock.ts";
import { createScreen } from "./screen.ts";
import type { ScreenSetting } from "./service.ts";
import { readTrial, tryScreen } from "./trial.ts";

afterEach(() => vi.unstubAllEnvs());

/** A Mac with the helper; time that was agreed on passes so much faster there. */
function mac(speed = 1) {
  const data = mkdtempSync(join(tmpdir(), "halvex-screen-"));
  const tools = standIns(join(data, "tools"));
  vi.stubEnv("HALVEX_DATA", data);
  const folder = join(data, "computer-use");
  const start = Date.now();
  const setting = {
    platform: "darwin",
    app: tools.screenApp,
    folder,
    open: tools.path("open"),
    clock: {
      now: () => start + speed * (Date.now() - start),
      after: (ms: number, run: () => void) => systemClock.after(ms / speed, run),
    },
  };
  const ends: (() => void)[] = [];
  onTestFinished(() => {
    for (const end of ends) end();
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  });
  return {
    tools,
    folder,
    open(more: Partial<ScreenSetting> = {}) {
      const screen = createScreen({ ...setting, ...more });
      ends.push(screen.stopScreen);
      return screen;
    },
    /** Lets this test play the helper. */
    listen(hear: (socket: Socket, line: { id: string; command: string }) => void, greeting: object = {}) {
      mkdirSync(folder, { recursive: true });
      const server = createServer((socket) => {
        socket.write(`${JSON.stringify({ id: "hello", ok: true, ...greeting })}\n`);
        createInterface({ input: socket }).on("line", (line) => hear(socket, JSON.parse(line)));
      });
      ends.push(() => server.close());
      return new Promise<void>((done) => server.listen(join(folder, "rpc.sock"), done));
    },
  };
}

test("the helper is started once for many requests and answers each of them", async () => {
  const { open, tools } = mac();
  const { screenCall } = open();
  const [seen, { apps }] = await Promise.all([
    screenCall("screen.observe", { app: "钉钉" }),
    screenCall("screen.apps"),
  ]);
  expect(apps).toContainEqual(expect.objectContaining({ name: "备忘录" }));
  expect(tools.calls().filter(([tool]) => tool === "open")).toHaveLength(1);
  const { snapshotId } = seen;
  expect(await screenCall("screen.act", { snapshotId, ref: "e1", value: "好" })).toMatchObject({
    done: true,
  });
  await expect(screenCall("screen.act", { snapshotId: "old" })).rejects.toMatchObject({
    name: "ScreenFailure",
    code: "STALE_SNAPSHOT",
    message: "画面已经变了，重新 observe",
  });
});

test("when the helper goes away, looking is tried twice more, and acting never", async () => {
  const { open, listen } = mac();
  const asked: string[] = [];
  await listen((socket, { id, command }) => {
    asked.push(command);
    if (asked.length < 4) socket.write("no JSON\n\n");
    if (command === "screen.ocr") socket.destroy();
    else if (asked.length > 4) socket.write(`${JSON.stringify({ id, ok: true, payload: { id: "x" } })}\n`);
  });
  const { screenCall } = open();
  const code = (call: Promise<unknown>) => call.catch((error) => error.code);
  const acted = code(screenCall("screen.act"));
  expect(await code(screenCall("screen.ocr"))).toBe("HELPER_CLOSED");
  expect(await acted).toBe("HELPER_CLOSED");
  expect(asked).toEqual(["screen.act", "screen.ocr", "screen.ocr", "screen.ocr"]);
  expect(await screenCall("screen.act")).toEqual({ id: "x" });
});

test.each([
  [{ ok: false }, "PEER_NOT_PERMITTED", "屏幕操作的小程序拒绝了连接"],
  [{ ok: false, code: "OLD", message: "太旧了" }, "OLD", "太旧了"],
  [{}, "TIMEOUT", "屏幕操作超时了"],
])("a helper that greets with %j and falls silent: %s", async (greeting, code, message) => {
  const { open, listen } = mac(100);
  await listen(() => {}, greeting);
  const asked = open().screenCall("screen.observe");
  await expect(asked).rejects.toMatchObject({ code, message: expect.stringContaining(message) });
});

test("a helper that hangs is ended, and the next call begins another", async () => {
  const { open, tools } = mac();
  tools.play("halvex-screen", { silent: "screen.observe", run: 1 });
  let speed = 1;
  const clock = { now: Date.now, after: (ms: number, run: () => void) => systemClock.after(ms / speed, run) };
  const { screenCall } = open({ clock });
  await screenCall("screen.apps");
  speed = 20; // only while no helper has to start
  await expect(screenCall("screen.observe", {}, 0)).rejects.toMatchObject({ code: "TIMEOUT" });
  speed = 1;
  expect(await screenCall("screen.observe")).toMatchObject({ name: "钉钉" });
});

test("a helper that never starts is launched three times; one that is missing, never", async () => {
  const { open, folder, tools } = mac(20);
  mkdirSync(folder);
  const launches = join(folder, "launches");
  const opener = join(folder, "open");
  writeFileSync(opener, `#!/bin/sh\necho "$@" >> '${launches}'\n`, { mode: 0o755 });
  const { screenCall, screenAccess, screenAvailable } = open({ open: opener });
  await expect(screenCall("screen.observe")).rejects.toMatchObject({ code: "HELPER_NOT_RUNNING" });
  expect(readFileSync(launches, "utf8")).toBe(`-g -n ${tools.screenApp}\n`.repeat(3));

  writeFileSync(join(folder, "service.json"), JSON.stringify({ rpcSocketPath: `${opener}/x` }));
  await expect(screenCall("screen.observe")).rejects.toThrow("连不上屏幕操作的小程序（ENOTDIR）");
  rmSync(tools.screenApp, { recursive: true });
  await expect(screenCall("screen.observe")).rejects.toMatchObject({ code: "HELPER_MISSING" });
  expect([screenAvailable(), await screenAccess()]).toEqual([false, null]);
});

test("a permission that came since the helper began needs a new one", async () => {
  const before = { accessibility: true, screenRecording: false };
  const fresh = { accessibility: true, screenRecording: true };
  const { open, tools } = mac();
  const { screenAccess } = open();
  tools.play("halvex-screen", { permissions: before });
  expect(await screenAccess()).toEqual(before);
  tools.play("halvex-screen", { fresh });
  expect(await screenAccess()).toEqual({ ...fresh, restarted: true });
  expect(await screenAccess()).toEqual(fresh);
});

test("a call from the command line leaves its outcome in a file", async () => {
  const { open, folder } = mac();
  mkdirSync(folder);
  const out = join(folder, "out.json");
  const outcome = async (...args: string[]) => {
    const trial = readTrial(["app", "--screen", ...args, "--out", out]);
    if (trial) await tryScreen(open(), trial);
    return JSON.parse(readFileSync(out, "utf8"));
  };
  expect(await outcome("screen.apps")).toMatchObject({ ok: true, payload: { apps: expect.any(Array) } });
  expect(await outcome("screen.act", '{"snapshotId":"old"}')).toMatchObject({
    ok: false,
    code: "STALE_SNAPSHOT",
  });
  expect(await outcome("screen.apps", "{")).toMatchObject({ ok: false, code: "INVALID_INPUT" });
  expect(readTrial(["app"])).toBeNull();
  expect(readTrial(["app", "--screen"], "/tmp")?.out).toBe("/tmp/halvex-demo-screen.json");
});
