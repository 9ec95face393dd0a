// Shared by the stand-ins for macOS tools beside this file. Each is started by a link of its real name; in the folder
// of that link lies what it is to play, and there it writes down its calls.
import { appendFileSync, existsSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";

const [, path, ...rest] = process.argv;
const tool = basename(path);
const calls = join(dirname(path), "calls");
const read = (file) => (existsSync(file) ? readFileSync(file, "utf8") : "");

export const args = rest;

/** The folder of the link, for tools that remember something. */
export const folder = dirname(path);

appendFileSync(calls, `${JSON.stringify([tool, ...args])}\n`);
const told = JSON.parse(read(join(dirname(path), `${tool}.play`)) || "{}");
const run = read(calls)
  .split("\n")
  .filter((line) => line.startsWith(`["${tool}"`)).length;

/** What the tool is to do in this run. */
export const part = told.run === undefined || told.run === run ? told : {};

/** A process that has ended may still stand in the list until somebody asks for its end. */
export function alive(pid) {
  try {
    process.kill(pid, 0);
    return !(existsSync("/proc") && /\) Z /.test(readFileSync(`/proc/${pid}/stat`, "utf8")));
  } catch {
    return false;
  }
}

/** Ends the tool the way the real one reports a failure. */
export function fail(text, code = 1) {
  process.stderr.write(`${text}\n`);
  process.exit(code);
}

/** To be called amid the work: here the tool fails, hangs, or takes the program that started it down with it. */
export async function midway() {
  if (part.fail) fail(part.fail);
  if (part.hang) await new Promise(() => setInterval(() => {}, 1000));
  if (part.kill) process.kill(process.ppid, "SIGKILL");
}
