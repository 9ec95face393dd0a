#!/usr/bin/env node
// caffeinate -i -w <pid>: lives as long as that process, and goes by its own name among the others
import { args } from "./play.mjs";

process.title = [process.argv[1], ...args].join(" ");
setInterval(() => process.kill(Number(args.at(-1)), 0), 50);
process.once("uncaughtException", () => process.exit());
