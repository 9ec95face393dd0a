// Serves the phone's page to a plain browser, joined to a practice gateway: npm run phone
import { join } from "node:path";
import { build } from "./build.mjs";
import { ensurePackages } from "./packages.mjs";
import { startGateway } from "./practice.mjs";
import { give, root, say } from "./run.mjs";

await ensurePackages();
await build();
const gateway = (await startGateway()) ?? give("The practice gateway didn't start.");
const { createServer } = await import("vite");
const server = await createServer({
  root: join(root, "phone"),
  logLevel: "warn", // its own address would lead to the page without a gateway
  server: { port: 5610, host: "127.0.0.1" },
});
await server.listen();
const { port } = server.httpServer.address(); // the next one, where that was taken
say(`Open http://127.0.0.1:${port}/?web#${encodeURIComponent(gateway.setupCode)} in a phone-sized window.`);
say("It is served until you press Ctrl+C.");
