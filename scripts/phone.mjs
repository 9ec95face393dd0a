// Serves the phone's page to a plain browser, joined to a practice gateway: npm run phone
import { build } from "./build.mjs";
import { ensurePackages } from "./packages.mjs";
import { startGateway } from "./practice.mjs";
import { give, say, tool } from "./run.mjs";

const port = 5610;

await ensurePackages();
await build();
const gateway = (await startGateway()) ?? give("The practice gateway didn't start.");
say(`Open http://127.0.0.1:${port}/?web#${encodeURIComponent(gateway.setupCode)} in a phone-sized window.`);
process.exitCode = await tool("vite/bin/vite.js", ["phone", "--port", String(port), "--host", "127.0.0.1"]);
gateway.stop();
