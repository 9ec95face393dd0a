// Small helpers of the scripts that stand beside this one; nothing but Node.js.
import { spawn } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = join(dirname(fileURLToPath(import.meta.url)), "..");

export const say = (text) => process.stdout.write(`${text}\n`);

/** Runs a program with this terminal as its own and answers its exit code. */
export const run = (program, args, options = {}) =>
  new Promise((done) => {
    const child = spawn(program, args, { cwd: root, stdio: "inherit", ...options });
    child.on("error", () => done(127));
    child.on("close", (code, signal) => done(signal ? 1 : code));
  });

/** Runs one of the project's installed tools by its script. */
export const tool = (script, args, options) =>
  run(process.execPath, [join(root, "node_modules", script), ...args], options);

/** For a program that a Ctrl+C in this terminal should reach only through the script that started it. */
export const apart = { detached: process.platform !== "win32" };

/** Stops the whole run with one sentence. */
export function give(up) {
  process.stderr.write(`${up}\n`);
  process.exit(1);
}

// The tools would fail with errors that name no reason.
const { engines } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
const [needed, least] = engines.node.match(/\d+/g).map(Number);
const [major, minor] = process.versions.node.split(".").map(Number);
if (major < needed || (major === needed && minor < least))
  give(
    `Halvex Bot needs Node.js ${needed}.${least} or later, and this is ${process.versions.node}: see https://nodejs.org.`,
  );
