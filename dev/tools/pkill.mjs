#!/usr/bin/env node
// pkill -f <pattern>
import { readdirSync, readFileSync } from "node:fs";
import { args } from "./play.mjs";

const wanted = new RegExp(args.at(-1));
for (const pid of readdirSync("/proc").filter((name) => /^\d+$/.test(name)))
  try {
    // The arguments are separated by NUL here; spaces let a pattern span several of them.
    const line = readFileSync(`/proc/${pid}/cmdline`, "utf8").replace(/\0+$/, "").replaceAll("\0", " ");
    // Its own command line contains the pattern, so it must spare itself.
    if (Number(pid) !== process.pid && wanted.test(line)) process.kill(Number(pid));
  } catch {
    // it has ended by itself
  }
