// Serves the window page in a plain browser, against the simulated world: `npm run demo`.
import { ensurePackages } from "./packages.mjs";
import { tool } from "./run.mjs";

await ensurePackages();
process.exitCode = await tool("vite/bin/vite.js", ["--open", "--bypass-lock", ...process.argv.slice(2)]);
