#!/usr/bin/env node
// open <application>
import { existsSync } from "node:fs";
import { args, fail, midway } from "./play.mjs";

await midway();
const path = args.at(-1);
if (!existsSync(path)) fail(`The file ${path} does not exist.`);
