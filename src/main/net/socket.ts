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

const partBytes = 64 * 1024;
/** So many parts may be on their way without an answer: more would only wait in the system, ahead of all else. */
const mostParts = 16;

/**
 * A WebSocket as the gateway client sees it. A large message goes out in parts with pings between them: their answers
 * tell on a slow line that the other end is there, and how far it has come.
 */
export function relay(socket: WebSocket, events: Parameters<OpenSocket>[2]): ReturnType<OpenSocket> {
  const parts: { part: Buffer; fin: boolean }[] = [];
  let asked = 0;
  let answered = 0;
  const goOn = () => {
    while (parts.length > 0 && asked - answered < mostParts && socket.readyState === socket.OPEN) {
      const { part, fin } = parts.shift()!;
      socket.send(part, { binary: false, fin });
      if (!fin) socket.ping(String(++asked));
    }
  };
  socket.on("pong", (number) => {
    // One answer may stand for several, and one to a ping without a number for all before it.
    answered = Number(number) || asked;
    goOn();
  });
  socket.on("upgrade", ({ socket: line }) => {
    // Not earlier: the first bytes are for the socket.
    socket.once("open", () => line.on("data", events.alive));
  });
  socket.on("message", (data) => events.message(String(data)));
  socket.on("error", events.error);
  socket.on("close", (code, reason) => events.close(code, String(reason)));
  return {
    send(text) {
      const bytes = Buffer.from(text);
      for (let from = 0; from < bytes.length; from += partBytes) {
        const to = from + partBytes;
        parts.push({ part: bytes.subarray(from, to), fin: to >= bytes.length });
      }
      goOn();
    },
    close: (code, reason) => socket.close(code, reason),
    busy: () => parts.length > 0,
    ping: () => socket.ping(),
  };
}

/** The gateway client's sockets. Headers hold tickets, so they go over encrypted connections alone. */
export const gatewaySockets =
  (dial: Dial): OpenSocket =>
  (url, headers, events) =>
    relay(webSocket(dial, url, { headers: /^wss:/i.test(url) ? headers : undefined }), events);
