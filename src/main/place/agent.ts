import { execFile, spawn } from "node:child_process";
import { type Clock, wait } from "../../shared/clock.ts";
import type { HostLayout } from "./layout.ts";

/** Runs a tool to its end; fails with what it says went wrong. */
export const run = (
  tool: string,
  args: string[],
  options: { cwd?: string; env?: NodeJS.ProcessEnv; maxBuffer?: number } = {},
): Promise<string> =>
  new Promise((done, fail) => {
    execFile(tool, args, options, (error, out, complaint) => {
      if (error) fail(new Error((complaint || error.message).trim()));
      else done(out);
    });
  });

/** Starts a program that outlives this one. */
export function detach(program: string, args: string[]): void {
  const child = spawn(program, args, { detached: true, stdio: "ignore" });
  child.on("error", ({ message }) => console.error("[program]", message));
  child.unref();
}

/** The gateway as a background agent of the system, which outlives the application. */
interface Agent {
  loaded(): Promise<boolean>;
  /** The process that runs now. */
  pid(): Promise<number | null>;
  /** It runs, and a program of this person's is the one that listens at this port. */
  listens(port: number): Promise<boolean>;
  /** Starts it, or starts it anew. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

/** A program of this person's listens at this port, or that can't be asked. */
const isOwn = (lsof: string, port: number): Promise<boolean> =>
  new Promise<boolean>((done) => {
    const args = ["-nP", "-a", "-u", `${process.getuid?.()}`, `-iTCP:${port}`, "-sTCP:LISTEN", "-t"];
    execFile(lsof, args, { timeout: 5000 }, (error) => done(typeof error?.code !== "number"));
  }).catch(() => true);

export function launchAgent(
  { label, plist }: Pick<HostLayout, "label" | "plist">,
  { launchctl, lsof, clock, uid }: { launchctl: string; lsof: string; clock: Clock; uid: number },
): Agent {
  const domain = `gui/${uid}`;
  const service = `${domain}/${label}`;

  async function control(command: string, ...args: string[]): Promise<void> {
    try {
      await run(launchctl, [command, ...args]);
    } catch (error) {
      throw new Error(`launchctl ${command} 没成功：${(error as Error).message.slice(0, 200)}`);
    }
  }

  const print = () => run(launchctl, ["print", service]).catch(() => null);
  const loaded = async () => (await print()) !== null;
  const pid = async () => {
    const [, pid] = /\bpid = (\d+)/.exec((await print()) ?? "") ?? [];
    return pid === undefined ? null : Number(pid);
  };

  return {
    loaded,
    pid,
    listens: async (port) => (await pid()) !== null && isOwn(lsof, port),
    async start() {
      if (await loaded()) return control("kickstart", "-k", service);
      for (let left = 7; ; left--) {
        try {
          return await control("bootstrap", domain, plist);
        } catch (error) {
          if (await loaded()) return;
          if (left === 0) throw error;
        }
        await wait(clock, 1000);
      }
    },
    async stop() {
      await control("bootout", service).catch(() => {});
      for (let left = 30; left > 0 && (await loaded()); left--) await wait(clock, 500);
    },
  };
}
