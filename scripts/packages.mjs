// Installs the dependencies when they are missing or out of date.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { give, root, run, say } from "./run.mjs";

const stamp = join(root, "node_modules/.installed");

export async function ensurePackages() {
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .update(`${process.platform} ${process.arch} ${process.versions.modules}`)
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  say("Installing dependencies …");
  const args = ["ci", "--no-audit", "--no-fund", "--loglevel=error"];
  const npm = process.env.npm_execpath;
  // After a Ctrl+C it would go on for a while, beside the next start that installs the same.
  const stopped = new AbortController();
  const stop = () => stopped.abort();
  process.once("SIGINT", stop);
  const how = { signal: stopped.signal, killSignal: "SIGKILL" };
  const code = npm
    ? await run(process.execPath, [npm, ...args], how)
    : await run("npm", args, { ...how, shell: process.platform === "win32" });
  process.off("SIGINT", stop);
  if (stopped.signal.aborted) process.exit(130);
  if (code !== 0) give("The dependencies could not be installed: see npm's message above.");
  writeFileSync(stamp, wanted);
}
