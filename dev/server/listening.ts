import { randomInt } from "node:crypto";
import type { IncomingMessage, RequestListener, Server } from "node:http";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";

interface Setting {
  /** One address each; 0 takes any free port, and keeps it from then on. */
  ports: number[];
  serve: RequestListener;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

export interface Listening {
  addresses(): string[];
  open(): Promise<void>;
  close(): Promise<void>;
  /** Hangs up on whoever comes to that address. */
  cutOff(endpoint: number, on: boolean): void;
}

/** No system takes one of these for a connection that goes out, not even while the server is closed. */
const lasting = () => randomInt(20_000, 32_000);

/** The loopback addresses of one server; they stay the same when it closes and opens again. */
export function createListening({ ports, serve, upgrade }: Setting): Listening {
  const servers: Server[] = [];
  const deaf = new Set<number>();

  async function listen(endpoint: number): Promise<void> {
    if (ports[endpoint] !== 0) return listenAt(endpoint, ports[endpoint]!);
    const taken = (error: NodeJS.ErrnoException) => {
      if (error.code !== "EADDRINUSE") throw error;
      return listen(endpoint);
    };
    await listenAt(endpoint, lasting()).catch(taken);
  }

  async function listenAt(endpoint: number, port: number): Promise<void> {
    const server = createServer(serve);
    server.on("upgrade", upgrade);
    server.on("connection", (socket) => {
      if (deaf.has(endpoint)) socket.destroy();
    });
    await new Promise<void>((done, fail) => {
      server.once("error", fail);
      server.listen(port, "127.0.0.1", done);
    });
    servers.push(server);
    ports[endpoint] = (server.address() as AddressInfo).port;
  }

  return {
    addresses: () => ports.map((port) => `http://127.0.0.1:${port}`),
    async open() {
      for (const endpoint of ports.keys()) await listen(endpoint);
    },
    async close() {
      await Promise.all(
        servers.splice(0).map(
          (server) =>
            new Promise<void>((done) => {
              server.close(() => done());
              server.closeAllConnections();
            }),
        ),
      );
    },
    cutOff(endpoint, on) {
      if (on) deaf.add(endpoint);
      else deaf.delete(endpoint);
      if (on) servers[endpoint]?.closeAllConnections();
    },
  };
}
