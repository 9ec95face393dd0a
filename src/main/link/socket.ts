import type { Socket } from "node:net";
import { type ClientOptions, WebSocket } from "ws";
import type { OpenSocket } from "../../gateway/socket.ts";
import { type Dial, targetOf } from "./dial.ts";

/** A WebSocket that goes by the system's proxies. */
export function webSocket(dial: Dial, address: string, options: ClientOptions = {}): WebSocket {
  const target = targetOf(new URL(address));
  const createConnection = (_: object, done: (error: Error | null, socket?: Socket) => void) => {
    dial(target).then(
      (socket) => done(null, socket),
      (error: Error) => done(error),
    );
  };
  // The declarations know only the form that answers at once.
  return new WebSocket(address, { ...options, createConnection: createConnection as never });
}

/** A WebSocket as the gateway client sees it. */
export function relay(socket: WebSocket, events: Parameters<OpenSocket>[2]): ReturnType<OpenSocket> {
  socket.on("open", events.open);
  socket.on("message", (data) => events.message(String(data)));
  socket.on("error", events.error);
  socket.on("close", (code, reason) => events.close(code, String(reason)));
  return {
    send: (text) => socket.send(text),
    close: (code, reason) => socket.close(code, reason),
    ping(alive) {
      socket.once("pong", alive);
      socket.ping();
    },
  };
}

/** The gateway client's sockets. Headers hold tickets, so they go over encrypted connections alone. */
export const gatewaySockets =
  (dial: Dial): OpenSocket =>
  (url, headers, events) =>
    relay(webSocket(dial, url, { headers: /^wss:/i.test(url) ? headers : undefined }), events);
