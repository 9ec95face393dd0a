// Waits for the end of the run that started it, and ends and removes what is left of it in its folder.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

const folder = process.argv[2];
for await (const _ of process.stdin);

const left = () =>
  spawnSync("ps", ["-axww", "-o", "pid=,args="], { encoding: "utf8", maxBuffer: 1e9 })
    .stdout.split("\n")
    .filter((line) => line.includes(`${folder}/`))
    .map((line) => Number.parseInt(line, 10));

// Some start anew what has ended, until they have ended themselves.
for (let quiet = 0; quiet < 2; ) {
  const pids = left();
  for (const pid of pids)
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // it has just ended
    }
  quiet = pids.length > 0 ? 0 : quiet + 1;
  if (quiet < 2) await wait(200);
}
const memory = "/dev/shm";
const besides = existsSync(memory)
  ? readdirSync(memory).filter((name) => name.startsWith(basename(folder)))
  : [];
for (const one of [folder, ...besides.map((name) => join(memory, name))])
  rmSync(one, { recursive: true, force: true, maxRetries: 5 });
