import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { ScreenFailure } from "../../shared/calls.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { flag, number, type Raw, record, shape, string } from "../../shared/read.ts";
import type { ScreenPermissions } from "../../shared/records.ts";

export interface ScreenSetting {
  platform: string;
  /** The helper's application bundle. */
  app: string;
  /** Where the helper writes how to reach it. */
  folder: string;
  /** The system's launcher. */
  open: string;
  clock: Clock;
}

export const startLimitMs = 20_000;
const mostLaunches = 3;

export const available = ({ platform, app }: ScreenSetting): boolean =>
  platform === "darwin" && existsSync(join(app, "Contents/MacOS/halvex-screen"));

export const missing = ({ app }: Pick<ScreenSetting, "app">): ScreenFailure =>
  new ScreenFailure("HELPER_MISSING", `没找到「${basename(app)}」，Halvex Bot 可能没装完整，请用户重新安装`);

export const unreachable = (message: string): ScreenFailure =>
  new ScreenFailure("HELPER_UNREACHABLE", message);

/** What the helper wrote about itself. */
function service(folder: string): { socket: string; pid: number } {
  let written: Raw = {};
  try {
    written = record(JSON.parse(readFileSync(join(folder, "service.json"), "utf8")));
  } catch {
    // it has never run
  }
  const pid = number(written.pid) ?? 0;
  return {
    socket: string(written.rpcSocketPath) || join(folder, "rpc.sock"),
    pid: Number.isInteger(pid) && pid > 1 ? pid : 0,
  };
}

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  if (!pid) return false;
  try {
    return process.kill(pid, name);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

/** Ends a helper that still runs, or hangs; false when none does. */
export const endHelper = ({ folder }: ScreenSetting, name: "SIGTERM" | "SIGKILL" = "SIGTERM"): boolean =>
  signal(service(folder).pid, name);

/** Runs the launcher to its end; how it ended shows elsewhere. */
const launch = (open: string, args: string[], timeout = 0): Promise<void> =>
  new Promise((done) => {
    execFile(open, args, { timeout, killSignal: "SIGKILL" }, () => done());
  });

const dial = (path: string): Promise<Socket> =>
  new Promise((done, fail) => {
    const socket = connect(path);
    socket.once("error", fail);
    socket.once("connect", () => {
      socket.off("error", fail);
      socket.on("error", () => {}); // the close that follows is heard
      done(socket);
    });
  });

/** How it looks where no helper runs, or one is just ending. */
const absent = new Set(["ENOENT", "ECONNREFUSED", "ECONNRESET"]);

/** Connects to the helper, and starts it where it doesn't run. */
export async function reachHelper(setting: ScreenSetting): Promise<Socket> {
  const { app, folder, open, clock } = setting;
  if (!available(setting)) throw missing(setting);
  const deadline = clock.now() + startLimitMs;
  let launches = 0;
  let launched = Number.NEGATIVE_INFINITY;
  for (;;) {
    const { socket, pid } = service(folder);
    try {
      return await dial(socket);
    } catch (error) {
      const { code = "未知错误" } = error as NodeJS.ErrnoException;
      if (!absent.has(code)) throw unreachable(`连不上屏幕操作的小程序（${code}）`);
    }
    if (clock.now() > deadline)
      throw new ScreenFailure(
        "HELPER_NOT_RUNNING",
        `屏幕操作的小程序 ${startLimitMs / 1000} 秒内没起来，过一会儿再试`,
      );
    if (!signal(pid, 0) && launches < mostLaunches && clock.now() - launched > 5000) {
      launches++;
      launched = clock.now();
      await launch(open, ["-g", "-n", app]);
    }
    await wait(clock, 200);
  }
}

export const permissionsOf = shape({ accessibility: flag, screenRecording: flag });

/** Asks a fresh helper, for one that runs knows only the permissions that it began with. */
export async function probe({ app, open, clock }: ScreenSetting): Promise<ScreenPermissions | null> {
  const path = join(tmpdir(), `halvex-screen-probe-${randomUUID()}.json`);
  await launch(open, ["-g", "-n", "-W", app, "--args", "--probe", path], 10_000);
  for (let left = 30; ; left--) {
    try {
      const told = JSON.parse(await readFile(path, "utf8"));
      await rm(path, { force: true });
      return permissionsOf(record(told));
    } catch {
      if (left === 0) return null;
    }
    await wait(clock, 100);
  }
}
