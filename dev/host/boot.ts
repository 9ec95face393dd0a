// The practice gateway as a Mac would have it installed: started by its run.sh, which names all that it needs.
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { openKeys, secret } from "../server/key-ring.ts";
import { startServer } from "../server/server.ts";

const { HALVEX_TOKEN_FILE = "", VEZUZIDO_STATE_DIR = "", HALVEX_PORT_SHIFT = "0" } = process.env;
const shift = Number(HALVEX_PORT_SHIFT);

const keys = openKeys(join(VEZUZIDO_STATE_DIR, "gateway.json"));
const own = {
  ticket: secret(),
  portTicket: secret(),
  refresh: secret(),
  access: "full",
  expiresAt: 8e15,
} as const;
keys.keys.sessions = [own];
const token = readFileSync(HALVEX_TOKEN_FILE, "utf8").trim();
const { url } = await startServer({ port: 18800 + shift, keys, token });

/** What the control server calls otherwise than the cloud service does. */
const names: Record<string, string> = { "/ready": "/status", "/primary": "/bots/primary" };

const control = createServer(async (request, response) => {
  const path = request.url ?? "/";
  if (request.headers.authorization !== `Bearer ${token}`) {
    response.writeHead(401).end("This is for the application on this Mac alone.");
    return;
  }
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  const answer = await fetch(`${url}/session${names[path] ?? path}`, {
    method: request.method,
    headers: { "x-halvex-gateway-ticket": own.ticket },
    body: chunks.length > 0 ? Buffer.concat(chunks) : undefined,
  });
  response.writeHead(answer.status).end(await answer.text());
});
control.listen(18790 + shift, "127.0.0.1");
