#!/usr/bin/env node
// launchctl bootstrap gui/<user> <property list>; print, kickstart -k or bootout gui/<user>/<label>
import { spawn } from "node:child_process";
import { existsSync, openSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { alive, args, fail, folder, midway } from "./play.mjs";

const [command] = args;
/**
 * Both forms of the last argument give the same label: gui/501/some.agent and
 * /path/some.agent.plist become some.agent.
 */
const label = basename(args.at(-1)).replace(/\.plist$/, "");
/**
 * Each call is a process of its own, so this file is what marks the service as loaded and keeps
 * its pid.
 */
const memory = join(folder, `${label}.agent`);
const agent = existsSync(memory) ? JSON.parse(readFileSync(memory, "utf8")) : null;

/**
 * Returns only when the process is gone, so a kickstart never has two running. It asks about every
 * 20 ms, and after 100 requests, some 2 seconds, it kills.
 */
async function end({ pid }) {
  for (let left = 100; alive(pid); left--) {
    process.kill(pid, left > 0 ? "SIGTERM" : "SIGKILL");
    await new Promise((done) => setTimeout(done, 20));
  }
}

function begin(plist) {
  const description = readFileSync(plist, "utf8");
  const textsOf = (part) =>
    [...part.matchAll(/<string>(.*?)</g)].map(([, text]) =>
      text.replaceAll("&lt;", "<").replaceAll("&amp;", "&"),
    );
  // The first array must stand on one line, since the dot stops at a line break; the list's last
  // string is taken as the log file.
  const [tool, script] = textsOf(/<array>(.*?)<\/array>/.exec(description)[1]);
  const output = openSync(textsOf(description).at(-1), "a");
  const { pid } = spawn(tool, [script], { detached: true, stdio: ["ignore", output, output] });
  writeFileSync(memory, JSON.stringify({ plist, pid }));
}

if (command !== "print") await midway();
if (command === "bootstrap") {
  if (agent) fail("Bootstrap failed: 5: Input/output error", 5);
  begin(args[2]);
} else if (!agent) fail(`Could not find service "${label}" in domain for user gui`, 113);
else if (command === "print")
  process.stdout.write(`${args[1]} = {\n\tstate = running\n\tpid = ${agent.pid}\n}\n`);
else {
  await end(agent);
  if (command === "kickstart") begin(agent.plist);
  else rmSync(memory);
}
// The spawned child would otherwise keep this process waiting for it.
process.exit();
