// Serves the phone's page to a plain browser, joined to a practice gateway: npm run phone
import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { build } from "./build.mjs";
import { ensurePackages } from "./packages.mjs";
import { root, say, tool } from "./run.mjs";

const port = 5610;

await ensurePackages();
await build();
const gateway = spawn(process.execPath, [join(root, ".build/dev/server.js"), "--with-parent"], {
  stdio: ["pipe", "pipe", "inherit"],
});
createInterface({ input: gateway.stdout }).once("line", (line) => {
  const { setupCode } = JSON.parse(line);
  say(`Open http://127.0.0.1:${port}/?web#${encodeURIComponent(setupCode)} in a phone-sized window.`);
});
process.exitCode = await tool("vite/bin/vite.js", ["phone", "--port", String(port), "--host", "127.0.0.1"]);
gateway.stdin.end();
