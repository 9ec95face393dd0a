#!/usr/bin/env node
// osascript -l JavaScript -e <source> <argument>
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { appsIn, fresh, runScript } from "../apps/apps.mjs";
import { args, fail, folder, midway } from "./play.mjs";

const kept = join(folder, "apps.json");
/**
 * The applications carry over from run to run: what one script changes, the next one finds.
 */
const apps = existsSync(kept) ? appsIn(readFileSync(kept, "utf8")) : fresh;

await midway();
const [, , , source, argument] = args;
try {
  const answer = runScript(source, argument, apps);
  // Reached only after the script has succeeded, so one that throws leaves the kept state as it
  // was.
  writeFileSync(`${kept}.${process.pid}`, JSON.stringify(apps));
  renameSync(`${kept}.${process.pid}`, kept); // others run beside it
  process.stdout.write(`${answer}\n`);
} catch (error) {
  fail(`execution error: Error: ${error} (-2700)`);
}
