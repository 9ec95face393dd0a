/*
 * Sends one message of several megabytes between two short ones through `relay` to a real server,
 * and checks order, content and signs of life.
 */
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { relay } from "./socket.ts";

test("a large message shows all the way that the other end is there, and keeps its place", async () => {
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await new Promise((done) => server.once("listening", done));
  const heard: string[] = [];
  server.on("connection", (socket) => socket.on("message", (text) => heard.push(String(text))));

  let signs = 0;
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  // `relay` has to listen before the socket opens, since it takes the line from the upgrade event.
  const line = relay(socket, { alive: () => signs++, message() {}, error() {}, close() {} });
  await new Promise((open) => socket.once("open", open));
  const large = "一份很大的文件。".repeat(300_000);
  for (const text of ["先", large, "后"]) line.send(text);
  // 2.4 million characters of three bytes make 110 parts, of which at most 16 pings go unanswered,
  // so most still wait here.
  expect(line.busy?.()).toBe(true);
  await expect.poll(() => heard.length).toBe(3);
  expect(heard.map((text) => text.length)).toEqual([1, large.length, 1]);
  expect(heard[1] === large).toBe(true);
  expect(signs).toBeGreaterThan(4);
  expect(line.busy?.()).toBe(false);
  socket.terminate();
  server.close();
});
