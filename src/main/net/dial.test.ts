/*
 * Runs the dialer and the HTTP client against real servers on 127.0.0.1. Names under .example are
 * never looked up: a small CONNECT proxy written here takes them and leads each tunnel to one
 * local web server. The servers start through `listen`, which hands them to the cleanup after each
 * test.
 */
import { createServer, type IncomingMessage, type Server } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { afterEach, expect, test } from "vitest";
import { WebSocketServer } from "ws";
import { systemClock } from "../clock.ts";
import { dialer, firstProxy } from "./dial.ts";
import { createHttp, TooLarge } from "./http.ts";
import { gatewaySockets } from "./socket.ts";

const servers: Server[] = [];
afterEach(() => {
  for (const server of servers.splice(0)) {
    server.close();
    // Closing alone stops new connections; those that the client keeps alive for reuse end here.
    server.closeAllConnections();
  }
});

async function listen(server: Server): Promise<number> {
  servers.push(server);
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return (server.address() as AddressInfo).port;
}

test.each([
  ["PROXY a.example:1; DIRECT", "http://a.example:1"],
  ["https a.example:2", "https://a.example:2"],
  ["SOCKS a.example:1; PROXY b.example:2", null],
  ["DIRECT", null],
])("%s names the proxy %s", (answer, proxy) => {
  expect(firstProxy(answer)).toBe(proxy);
});

test("requests and sockets go through the system's proxy, what stays here doesn't", async () => {
  const heard: string[] = [];
  const web = createServer((request, response) => response.end(`${request.headers.host}`));
  const sockets = new WebSocketServer({ server: web });
  sockets.on("connection", (socket) => socket.send("hello"));
  const port = await listen(web);
  const proxy = createServer();
  // Whatever host is asked for, the tunnel ends at `web`, and `heard` keeps what was asked. The
  // 200 waits until the road is open, since the client sends right after it.
  proxy.on("connect", (request: IncomingMessage, client) => {
    heard.push(`${request.url}`);
    const road = connect(port, "127.0.0.1", () => {
      client.write("HTTP/1.1 200 OK\r\n\r\n");
      road.pipe(client).pipe(road);
    });
    client.on("error", () => road.destroy());
    road.on("error", () => client.destroy());
  });
  const answer = `PROXY 127.0.0.1:${await listen(proxy)}`;
  const dial = dialer(async () => answer);
  const http = createHttp(dial, systemClock);

  expect((await http(new URL("http://gate.example/x"), { limit: 5000 })).text).toBe("gate.example");
  // An error resolves this too, so a failed socket shows in the comparison below instead of as a
  // timeout.
  const said = await new Promise((done) => {
    const socket = gatewaySockets(dial)("ws://gate.example:81/y", undefined, {
      alive() {},
      error: done,
      close() {},
      message(text) {
        socket.close(1000, "");
        done(text);
      },
    });
  });
  expect(said).toBe("hello");
  expect((await http(new URL(`http://127.0.0.1:${port}`), { limit: 5000 })).text).toBe(`127.0.0.1:${port}`);
  expect(heard).toEqual(["gate.example:80", "gate.example:81"]);
});

test("a redirect is followed at home and not elsewhere, and an answer has its limits", async () => {
  const reached: string[] = [];
  const elsewhere = createServer((request, response) => {
    reached.push(`${request.url}`);
    response.end();
  });
  const far = await listen(elsewhere);
  const near = await listen(
    createServer((request, response) => {
      const location = { "/a": "/b", "/c": `http://localhost:${far}/`, "/loop": "/loop" }[`${request.url}`];
      if (location) response.writeHead(302, { location });
      if (request.url !== "/silent") response.end(location ? "" : "x".repeat(10));
    }),
  );
  const http = createHttp(
    dialer(async () => "DIRECT"),
    systemClock,
  );
  const get = (path: string, more = {}) =>
    http(new URL(`http://127.0.0.1:${near}${path}`), { limit: 5000, headers: { ticket: "t" }, ...more });
  expect((await get("/a")).status).toBe(200);
  // Another host and port make another origin, so the 302 itself comes back and the ticket header
  // stays here.
  expect((await get("/c")).status).toBe(302);
  // Five redirects are followed; the sixth 302 is the answer.
  expect((await get("/loop")).status).toBe(302);
  expect(reached).toEqual([]);
  // The limit is inclusive: ten bytes fail at 9 and pass at 10.
  await expect(get("/x", { most: 9 })).rejects.toThrow(TooLarge);
  expect((await get("/x", { most: 10 })).bytes).toHaveLength(10);
  // 50 ms rounds to 0 seconds in the message, so only its end is matched.
  await expect(get("/silent", { limit: 50 })).rejects.toThrow("没有回答");
});
