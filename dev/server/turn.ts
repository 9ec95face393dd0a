import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** What a server tells the script that has started it. */
export interface Told {
  url: string;
  setupCode: string;
  switchboard: string;
  /** Another script has started it. */
  shared?: true;
}

interface Running {
  pid: number;
  switchboard?: string;
}

const pause = 200;

function lives(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/**
 * Two servers on one folder would write over each other's chats: so one of them serves, and the next begins where that
 * has ended. `hear` gets how to join the one that runs.
 */
export async function awaitTurn(
  state: string,
  hear: (told: Told) => void,
): Promise<(switchboard: string) => void> {
  const file = join(state, "running.json");
  const own = (running: Running, flag: "w" | "wx") =>
    writeFileSync(file, JSON.stringify(running), { flag, mode: 0o600 });
  const { pid } = process;
  mkdirSync(state, { recursive: true });
  let heard = false;
  for (;;) {
    try {
      own({ pid }, "wx");
      process.once("exit", () => rmSync(file, { force: true }));
      return (switchboard) => own({ pid, switchboard }, "w");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
    const running = read(file);
    if (running && !lives(running.pid)) rmSync(file, { force: true });
    else if (running?.switchboard && !heard) {
      const told = await codeOf(running.switchboard);
      // A process of another kind may have the number of one that was killed.
      if (told) hear(told);
      else rmSync(file, { force: true });
      heard = told !== undefined;
    } else await wait(pause);
  }
}

function read(file: string): Running | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return undefined; // it ends, or is just being written
  }
}

async function codeOf(switchboard: string): Promise<Told | undefined> {
  try {
    const answer = await fetch(`${switchboard}/code`, { method: "POST", body: "{}" });
    const { value } = (await answer.json()) as { value: string };
    return { url: new URL(switchboard).origin, setupCode: value, switchboard, shared: true };
  } catch {
    return undefined;
  }
}
