// Runs the practice gateway: node server.js [--with-parent] [--state folder] [--port number] [--scene name] [--fresh]
import { rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { openKeys } from "./key-ring.ts";
import { openMemory } from "./memory.ts";
import { startServer } from "./server.ts";
import { awaitTurn, type Told } from "./turn.ts";

const { values } = parseArgs({
  options: {
    /** Ends with the process that holds this one's standard input. */
    "with-parent": { type: "boolean" },
    state: { type: "string", default: join(dirname(fileURLToPath(import.meta.url)), "state") },
    port: { type: "string" },
    scene: { type: "string" },
    /** Forgets the chats of earlier runs. */
    fresh: { type: "boolean" },
  },
});

/** `npm start` knows the practice gateway by these. */
const ports = { first: 18970, last: 19069 };

let end: () => void = () => process.exit(0);
process.once("SIGINT", () => end());
process.once("SIGTERM", () => end());
if (values["with-parent"]) process.stdin.resume().once("close", () => end());

let told = false;
const tell = (one: Told) => {
  if (!told) console.log(JSON.stringify(one));
  told = true;
};
const begun = await awaitTurn(values.state, tell);

const keys = openKeys(join(values.state, "gateway.json"));
const chats = join(values.state, "chats.bin");
if (values.fresh && !told) rmSync(chats, { force: true });
const memory = openMemory(chats);

async function startAt(port: number): ReturnType<typeof startServer> {
  try {
    return await startServer({
      ...{ port, keys, memory, scene: values.scene },
      refusedGuest: (what) => console.error(`A guest was offered what only the owner may do: ${what}`),
    });
  } catch (error) {
    const taken = (error as NodeJS.ErrnoException).code === "EADDRINUSE";
    if (!taken || values.port !== undefined || port >= ports.last) throw error;
    return startAt(port + 1);
  }
}

const server = await startAt(Number(values.port ?? keys.keys.port ?? ports.first));
const { url, switchboard } = server;
keys.keys.port ??= Number(new URL(url).port);
end = () => void server.stop().then(() => process.exit(0));
begun(switchboard);
tell({ url, setupCode: server.switches.code(), switchboard });
