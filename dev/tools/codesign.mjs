#!/usr/bin/env node
// codesign --verify --deep --strict <bundle>: what the power failure has emptied doesn't pass.
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { args, fail, midway } from "./play.mjs";

await midway();
const bundle = args.at(-1);
for (const file of readdirSync(bundle, { recursive: true }))
  if (statSync(join(bundle, file)).size === 0) fail(`${bundle}: a sealed resource is missing or invalid`);
