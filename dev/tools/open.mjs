#!/usr/bin/env node
// open [-g] [-n] [-W] <application> [--args <argument> ...]
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { args, fail, midway } from "./play.mjs";

await midway();
const path = args.find((one) => !one.startsWith("-"));
if (!existsSync(path)) fail(`The file ${path} does not exist.`);

const program = join(path, "Contents/MacOS/halvex-screen");
// Without this program inside, the application counts as opened and nothing is started.
if (existsSync(program)) {
  const given = args.includes("--args") ? args.slice(args.indexOf("--args") + 1) : [];
  const run = spawn(program, given, { detached: true, stdio: "ignore" });
  // With -W the child stays referenced, so this process lives until the helper ends; otherwise it
  // leaves at once.
  if (!args.includes("-W")) run.unref();
}
