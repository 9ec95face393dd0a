/*
 * Checks the shared browser end to end, against a real server with two devices joined to it. One
 * device asks for a screencast and reads frames from the socket, then both compete for control,
 * and the one that holds it clicks a link found through the screenshot's annotations. The steps
 * build on each other: input is accepted only after control was taken, and the click needs the box
 * from the annotations.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { jpegSize, readFrame } from "../../src/main/watch/frames.ts";
import { createDevice, join } from "./probe.ts";
import { type GatewayServer, startServer } from "./server.ts";

let server: GatewayServer;
beforeAll(async () => {
  server = await startServer({ token: "shared" });
});
afterAll(() => server.stop());

test("a person sees the Bot's browser and steers it alone", async () => {
  // Every call joins with a device of its own, which is how the server tells the two people apart
  // when they take control.
  const enter = async () => {
    const { client } = await join(server.url, createDevice(), { token: "shared" });
    return async (method: string, path: string, body?: object) => {
      // Its clock is hurried, which a browser's start is not.
      const patient = { timeoutMs: 600_000 };
      const answer = await client.request("browser.request", { method, path, body }, patient);
      return (answer as { body: Record<string, unknown> }).body;
    };
  };
  const [ask, other] = [await enter(), await enter()];
  const { wsPath } = await ask("POST", "/screencast", { maxWidth: 640, maxHeight: 400, quality: 60 });
  // The answer holds only a path, so it is resolved against the server's address with `http`
  // turned into `ws`.
  const socket = new WebSocket(new URL(String(wsPath), server.url.replace("http", "ws")));
  const frames: Buffer[] = [];
  // Text messages on this socket tell about the page; only the binary ones are pictures.
  socket.on("message", (data: Buffer, binary) => binary && frames.push(data));
  await expect.poll(() => frames.length).toBeGreaterThan(0);
  const frame = readFrame(frames[0]!)!;
  expect(frame.url).toBe("https://shop.example/");
  // The page is 1280 by 800, so fitting it into 640 by 400 halves it.
  expect(jpegSize(Buffer.from(frame.jpeg, "base64"))?.width).toBe(640);

  // Taking control succeeds even while someone else has it. After these three calls it is back
  // with `ask`, which is why the input from `other` is turned down.
  expect(await ask("POST", "/control")).toEqual({ controlled: true, byYou: true });
  expect(await other("POST", "/control")).toEqual({ controlled: true, byYou: true });
  expect(await ask("POST", "/control")).toEqual({ controlled: true, byYou: true });
  const click = { inputs: [{ kind: "clickCoords", x: 60, y: 30 }] };
  expect(await other("POST", "/operator/input", click)).toMatchObject({ error: expect.any(String) });

  const { annotations } = (await ask("POST", "/screenshot", { labels: true })) as {
    annotations: { name: string; role: string; box: Record<"x" | "y" | "width" | "height", number> }[];
  };
  const login = annotations.find(({ name }) => name === "登录")!;
  expect(login.role).toBe("link");
  // Four pixels in from the corner lies within the link. The box is in the page's own pixels, not
  // in those of the halved picture.
  const at = { x: login.box.x + 4, y: login.box.y + 4 };
  await ask("POST", "/operator/input", { inputs: [{ kind: "clickCoords", ...at }] });
  // The click may be answered before the new page has loaded, so the address is polled.
  await expect
    .poll(async () => (await ask("GET", "/tabs")).tabs)
    .toMatchObject([{ url: "https://shop.example/login" }]);
  socket.close();
});
