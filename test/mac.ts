import { type ChildProcess, fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { until } from "./until.ts";

/** One thing that the shell asked of the toolkit. */
export type Told = { name: string } & Record<string, unknown>;

const macs: { process: ChildProcess; data: string }[] = [];

/** Opens the application as a Mac does, on a toolkit that refuses what a Mac refuses: `dev/toolkit/electron.mjs`. */
export function openMac(link?: string, environment: NodeJS.ProcessEnv = {}) {
  const data = mkdtempSync(join(tmpdir(), "halvex-mac-"));
  const child = fork("dev/toolkit/mac.mjs", [resolve(".build/shell/main.js"), ...(link ? [link] : [])], {
    silent: true,
    env: { ...process.env, HALVEX_TOOLKIT: "electron", HALVEX_DATA: join(data, "new"), ...environment },
  });
  macs.push({ process: child, data });
  const told: Told[] = [];
  let output = "";
  let last = 0;
  const asked = new Map<number, (value: unknown) => void>();
  for (const stream of [child.stdout, child.stderr])
    stream?.on("data", (text) => {
      output += text;
    });
  child.on("message", (message: { told: Told } | { id: number; value: unknown }) => {
    if ("told" in message) told.push(message.told);
    else asked.get(message.id)?.(message.value);
  });
  const call =
    (who: "person" | "page") =>
    (does: string, ...args: unknown[]): Promise<unknown> =>
      new Promise((done) => {
        asked.set(++last, done);
        child.send({ id: last, who, does, args });
      });
  const named = (name: string) => told.filter((one) => one.name === name);
  return {
    /** Everything of this name that the shell has asked of the toolkit. */
    told: named,
    /** What the shell has written; nothing, unless something went wrong. */
    output: () => output,
    /** The one of this name and number, once the shell has asked for it. */
    hear: (name: string, number = 1): Promise<Told> =>
      until(() => {
        const one = named(name)[number - 1];
        if (!one) throw new Error(`The shell has not come to this: ${name}\n${output}`);
        return one;
      }),
    /** What whoever sits before the Mac does; see `person` of the toolkit. */
    person: call("person"),
    /** What the main window's page asks for. */
    page: call("page"),
  };
}

/** For afterEach. */
export async function closeMacs(): Promise<void> {
  for (const { process: child, data } of macs.splice(0)) {
    const ended = new Promise((done) => child.once("exit", done));
    if (child.kill("SIGKILL")) await ended;
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  }
}
