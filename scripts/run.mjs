// Small helpers of the scripts that stand beside this one; nothing but Node.js.
import { spawn } from "node:child_process";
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

/** Stops the whole run with one sentence. */
export function give(up) {
  process.stderr.write(`${up}\n`);
  process.exit(1);
}
