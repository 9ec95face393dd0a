#!/usr/bin/env node
// caffeinate -i -w <pid>: lives as long as that process, and goes by its own name among the others
import { alive, args } from "./play.mjs";

process.title = [process.argv[1], ...args].join(" ");
setInterval(() => alive(Number(args.at(-1))) || process.exit(), 50);
