#!/usr/bin/env node
// launchctl bootstrap gui/<user> <property list>; print, kickstart -k or bootout gui/<user>/<label>
import { spawn } from "node:child_process";
import { existsSync, openSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { args, fail, folder, midway } from "./play.mjs";

const [command] = args;
const label = basename(args.at(-1)).replace(/\.plist$/, "");
const memory = join(folder, `${label}.agent`);
const agent = existsSync(memory) ? JSON.parse(readFileSync(memory, "utf8")) : null;

function alive(pid) {
  try {
    process.kill(pid, 0);
    return !(existsSync("/proc") && /\) Z /.test(readFileSync(`/proc/${pid}/stat`, "utf8")));
  } catch {
    return false;
  }
}

async function end({ pid }) {
  for (let left = 100; alive(pid); left--) {
    process.kill(pid, left > 0 ? "SIGTERM" : "SIGKILL");
    await new Promise((done) => setTimeout(done, 20));
  }
}

function begin(plist) {
  const [, program = "", log] =
    /<array>(.*?)<\/array>.*?<key>StandardOutPath<\/key><string>(.*?)</s.exec(readFileSync(plist, "utf8")) ??
    [];
  const [tool, ...rest] = [...program.matchAll(/<string>(.*?)</g)].map(([, text]) =>
    text.replaceAll("&lt;", "<").replaceAll("&amp;", "&"),
  );
  const output = openSync(log, "a");
  const { pid } = spawn(tool, rest, { detached: true, stdio: ["ignore", output, output] });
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
process.exit();
