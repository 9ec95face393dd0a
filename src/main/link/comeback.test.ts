/*
 * Drives awaitGreeting with fake timers and sockets whose events the test fires by hand, so each
 * look, pause and timeout happens at a known moment.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SocketEvents } from "../../gateway/socket.ts";
import { awaitGreeting } from "./comeback.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Reads the faked time, and after() returns its own cancel function, which the timer counts below
 * rely on.
 */
const clock = {
  now: () => Date.now(),
  after(ms: number, run: () => void) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

test("a gateway is found back within three seconds, at whichever address it greets first", async () => {
  const looks: { url: string; events: SocketEvents }[] = [];
  const openSocket = (url: string, _: unknown, events: SocketEvents) => {
    looks.push({ url, events });
    return { send: () => {}, close: () => {} };
  };
  const greeted = vi.fn();
  const wait = () => awaitGreeting({ openSocket, clock }, ["ws://one", "ws://other"], {}, greeted);
  wait();
  for (let time = 0; time < 3; time++) {
    // Each round holds a pause of 1500 ms, the look, and 1500 ms more before the socket closes.
    await vi.advanceTimersByTimeAsync(3000);
    looks.at(-1)!.events.close(1006, "");
  }
  // Something on the way takes the socket and says nothing.
  await vi.advanceTimersByTimeAsync(8000);
  // The silent fourth look opens 1500 ms into the eight seconds and is given up after 5000;
  // another pause brings the fifth at exactly 8000.
  expect(looks.map(({ url }) => url.slice(5))).toEqual(["one", "other", "one", "other", "one"]);
  expect(greeted).not.toHaveBeenCalled();
  looks.at(-1)!.events.message("{}");
  looks.at(-1)!.events.close(1000, "");
  expect(greeted).toHaveBeenCalledOnce();
  expect(vi.getTimerCount()).toBe(0);

  const leave = wait();
  await vi.advanceTimersByTimeAsync(2000);
  leave();
  // Leaving ended this look, so a late greeting changes nothing.
  looks.at(-1)!.events.message("{}");
  expect(greeted).toHaveBeenCalledOnce();
  expect(vi.getTimerCount()).toBe(0);
});
