/*
 * Runs `Watch` against a real WebSocket server on the loopback address, while the gateway's
 * answers are scripted and time moves only when a test passes it. `cast` builds that setting and
 * records calls, events and both ends of each socket. Sockets work in real time, so the tests poll
 * for arrivals and then move the held clock for the retries.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { WatchEvent } from "../../shared/records.ts";
import { jpegSize } from "./frames.ts";
import { Watch } from "./watch.ts";

const ends: (() => void)[] = [];
// `splice` empties the list while handing it over, so no setting is ended twice.
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

interface Cast {
  answer?: unknown;
  joined?: boolean;
}

/** A gateway with a screencast, seen by one watch whose waits the test ends. */
async function cast({ answer = { body: { wsPath: "/cast?key=1" } }, joined = true }: Cast = {}) {
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(server, "listening");
  const sockets: WebSocket[] = [];
  const watching: WebSocket[] = [];
  const paths: string[] = [];
  server.on("connection", (socket, { url = "" }) => {
    paths.push(url);
    sockets.push(socket);
  });
  const events: WatchEvent[] = [];
  const calls: unknown[] = [];
  const clock = heldClock(0);
  const watch = new Watch({
    async call(method, params) {
      calls.push([method, params]);
      // A function gives a new answer for each call, which lets a test change the gateway's
      // behaviour between retries.
      const given = typeof answer === "function" ? answer() : answer;
      if (given instanceof Error) throw given;
      return given;
    },
    session: () =>
      joined
        ? {
            address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}/gateway`,
            headers: async () => ({ ticket: "secret" }),
          }
        : null,
    openSocket(address, headers) {
      const socket = new WebSocket(address, { headers });
      watching.push(socket);
      return socket;
    },
    emit: (event) => events.push(event),
    clock,
  });
  ends.push(() => {
    watch.stop();
    server.close();
    // Closing the server doesn't end connections that are already open, so each is cut here.
    for (const socket of sockets) socket.terminate();
  });
  return {
    watch,
    events,
    calls,
    clock,
    paths,
    sockets,
    watching,
    last: () => events.at(-1),
    arrived: (count: number) => expect.poll(() => sockets.length).toBe(count),
  };
}

/** The start of a JPEG of 640 × 360: a comment, then the frame's header. */
const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xfe, 0, 4, 1, 2, 0xff, 0xc0, 0, 17, 8, 1, 0x68, 2, 0x80, 3, 1]);

/**
 * Packs a frame as `readFrame` expects it: four bytes of big-endian length, the page's
 * description, the picture. For "{}" the length is 2 and the picture starts at byte 6.
 */
const message = (meta: string, picture: Buffer) => {
  const said = Buffer.from(meta);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(said.length);
  return Buffer.concat([length, said, picture]);
};

test("what the browser shows arrives as pictures with their sizes", async () => {
  const { watch, events, calls, sockets, paths, arrived } = await cast();
  await watch.start();
  await arrived(1);
  expect(paths).toEqual(["/cast?key=1"]);
  // The loopback address counts as near, hence the larger limit of 2000 instead of 1600.
  expect(calls).toMatchObject([["browser.request", { path: "/screencast", body: { maxWidth: 2000 } }]]);

  const [socket] = sockets;
  socket!.send(JSON.stringify({ type: "ready", url: "https://a.example", title: "一", targetId: 3 }));
  // Overwrites height and width with 0x4e4e, which is 20046 each: about 402 million pixels, beyond
  // the limit of 16 million.
  const vast = Buffer.from(jpeg).fill(0x4e, 13, 17);
  // In turn: too short for a header, an empty description, no picture, and too many pixels. Each
  // is dropped without ending the view.
  for (const broken of [
    Buffer.alloc(4),
    message("", jpeg),
    message("{}", Buffer.alloc(0)),
    message("{}", vast),
  ])
    socket!.send(broken);
  socket!.send("no JSON");
  socket!.send(message('{"url":"https://b.example","cssWidth":1280,"cssHeight":"720"}', jpeg));
  socket!.send(message("{", jpeg));
  // Five events from eight messages: the opening, two from the "ready" note, and two frames. The
  // text that isn't JSON adds none, and the frame with a broken description still arrives, only
  // without page data.
  await expect.poll(() => events.length).toBe(5);
  const frame = { type: "frame", jpeg: jpeg.toString("base64"), pixelWidth: 640, pixelHeight: 360 };
  expect(events).toEqual([
    { type: "phase", phase: "opening" },
    { type: "meta", url: "https://a.example", title: "一" },
    { type: "phase", phase: "live" },
    { ...frame, url: "https://b.example", cssWidth: 1280 },
    frame,
  ]);
  // Cut after 12 bytes, the comment segment is still skipped, but the frame's header at byte 8 is
  // no longer whole.
  expect(jpegSize(jpeg.subarray(0, 12))).toBeNull();
});

test.each<[string, Cast]>([
  ["还没连上云电脑", { joined: false }],
  ["这个浏览器不支持实时画面", { answer: { body: { code: "SCREENCAST_UNSUPPORTED", error: "no" } } }],
  ["云浏览器没给观看地址", { answer: {} }],
  ["云电脑的版本太旧，还没有浏览器", { answer: new Error("Unknown method: browser.request") }],
  ["它的浏览器现在没开", { answer: { error: "No tab" } }],
])("ends with a reason: %s", async (reason, setting) => {
  const { watch, events, sockets } = await cast(setting);
  await watch.start();
  expect(events).toEqual([
    { type: "phase", phase: "opening" },
    { type: "phase", phase: "ended", reason },
  ]);
  expect(sockets).toHaveLength(0);
});

test("an address that can't be opened ends the view, too", async () => {
  const { watch, last } = await cast({ answer: { wsPath: "http://[" } });
  await watch.start();
  // The text comes from the URL parser, so only the phase is compared.
  expect(last()).toMatchObject({ phase: "ended" });
});

test("a lost picture is asked for again three times in a row, a closed tab never", async () => {
  const { watch, events, clock, sockets, watching, last, arrived } = await cast();
  const opening = () => events.filter((event) => event.type === "phase" && event.phase === "opening").length;
  await watch.start();
  await arrived(1);
  /** Loses the newest picture, and waits this long for the next. */
  async function lose(seconds: number) {
    const begun = opening();
    sockets.at(-1)!.terminate();
    // The wait starts when the watching side notices the loss, so the clock may move only after
    // its own close event.
    await once(watching.at(-1)!, "close");
    // Stops 100 ms short of the delay to show that nothing opens early; the next 100 ms complete
    // it.
    clock.pass(seconds * 1000 - 100);
    expect(opening()).toBe(begun);
    clock.pass(100);
    expect(opening()).toBe(begun + 1);
    await arrived(sockets.length + 1);
  }
  await lose(1);
  // A frame that can be read sets the count of losses back to zero, so the waits below begin at
  // one second again.
  sockets[1]!.send(message("{}", jpeg));
  await expect.poll(last).toMatchObject({ type: "frame" });
  for (const seconds of [1, 2, 3]) await lose(seconds);
  // The fourth loss in a row exceeds the three allowed and ends the view.
  sockets.at(-1)!.terminate();
  const reason = "连接断了 3 次，先关掉，过会儿再看";
  await expect.poll(last).toEqual({ type: "phase", phase: "ended", reason });

  await watch.start();
  // Five connections came before: the first, one after the single loss, and three after the row of
  // losses.
  await arrived(6);
  sockets[5]!.close(4004);
  await expect.poll(last).toMatchObject({ phase: "ended", reason: "它把这个标签页关了" });
  const told = events.length;
  clock.pass(60_000);
  expect(events).toHaveLength(told);
});

test("the picture comes back when the link that went with it does", async () => {
  const answers = [{ wsPath: "/" }, new Error("还没连上云电脑"), { wsPath: "/" }];
  const { watch, events, clock, sockets, watching, last, arrived } = await cast({
    answer: () => answers.shift(),
  });
  await watch.start();
  await arrived(1);
  sockets[0]!.terminate();
  await once(watching[0]!, "close");
  clock.pass(1000);
  await expect.poll(() => answers).toHaveLength(1);
  // The failed request counts as a second loss, so the next wait is two seconds. Its error isn't
  // shown, because a picture had been lost before.
  clock.pass(2000);
  await arrived(2);
  expect(last()).toEqual({ type: "phase", phase: "opening" });
  expect(events).toHaveLength(3);
});

test("whoever closes the view hears no more of it", async () => {
  let give = (_: unknown) => {};
  const { watch, events, sockets } = await cast({ answer: () => new Promise((done) => (give = done)) });
  const started = watch.start();
  watch.stop();
  // `give` is already the real resolver here, since `start` reaches the call before its first
  // wait. The late answer then belongs to an outdated run and opens no socket.
  give({ wsPath: "/late" });
  await started;
  expect(events).toEqual([{ type: "phase", phase: "opening" }]);
  expect(sockets).toHaveLength(0);
});

test("a page that is gone no longer holds the browser, whose picture stops with the last", async () => {
  const { watch, calls, watching, arrived } = await cast();
  const [one, other] = [{}, {}];
  watch.leave(one);
  // Nobody is watching yet, so neither call may ask the gateway for anything.
  watch.leaveAll();
  expect(calls).toEqual([]);
  await watch.show(one, true);
  await arrived(1);
  await watch.show(other, true);
  await expect.poll(() => watching[1]?.readyState).toBe(WebSocket.OPEN);
  watch.hear(one, { method: "POST", path: "/control" });
  // Only a POST counts as steering, so the first window remains the one that holds the browser.
  watch.hear(other, { method: "GET", path: "/control" });
  const given = ["browser.request", { method: "DELETE", path: "/control", timeoutMs: 15_000 }];
  watch.leave(one);
  watch.leave(one);
  // The first two calls are the screencasts, one per window shown. Leaving twice gives the browser
  // back once.
  expect(calls.slice(2)).toEqual([given]);
  expect(watching[1]!.readyState).toBe(WebSocket.OPEN);
  watch.leave(other);
  // The second window didn't steer, so its leaving closes the picture without another request.
  expect(calls).toHaveLength(3);
  expect(watching[1]!.readyState).toBe(WebSocket.CLOSING);
});
