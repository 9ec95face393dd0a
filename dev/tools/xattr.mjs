#!/usr/bin/env node
// xattr -dr <attribute> <path>; xattr -w <attribute> <value> <path>
import { existsSync } from "node:fs";
import { args, fail, midway } from "./play.mjs";

await midway();
const path = args.at(-1);
if (!existsSync(path)) fail(`xattr: No such file: ${path}`);
