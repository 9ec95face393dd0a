// The practice gateway, which runs as long as the command that needs it.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { findBrowser } from "./browser.mjs";
import { apart, root } from "./run.mjs";

/** Settles with its address, a setup code and how to stop it, or with null when it didn't start. */
export function startGateway(...options) {
  const server = spawn(process.execPath, [join(root, ".build/dev/server.js"), "--with-parent", ...options], {
    stdio: ["pipe", "pipe", "inherit"],
    ...apart,
    // Its Bots have a browser of their own.
    env: { ...process.env, HALVEX_BROWSER: findBrowser() },
  });
  return new Promise((done) => {
    createInterface({ input: server.stdout }).once("line", (line) =>
      done({ ...JSON.parse(line), stop: () => server.stdin.end() }),
    );
    server.on("close", () => done(null));
  });
}
