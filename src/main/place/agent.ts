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
  child.on("error", ({ message }) => console.error("[host]", message));
  child.unref();
}

/** The gateway as a background agent of the system, which outlives the application. */
export interface Agent {
  loaded(): Promise<boolean>;
  /** The process that runs now. */
  pid(): Promise<number | null>;
  /** Starts it, or starts it anew. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

export function launchAgent(
  { label, plist }: Pick<HostLayout, "label" | "plist">,
  { launchctl, clock, uid }: { launchctl: string; clock: Clock; uid: number },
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

  return {
    loaded,
    async pid() {
      const [, pid] = /\bpid = (\d+)/.exec((await print()) ?? "") ?? [];
      return pid === undefined ? null : Number(pid);
    },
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
