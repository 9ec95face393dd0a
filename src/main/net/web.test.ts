/*
 * Checks what may be fetched from the web for a page: `openWeb` refuses inside hosts before it
 * dials, and `fetchOutside` gives up on a body that never ends. Names are answered from a table,
 * and the dial below only records its target and fails, so nothing touches a network.
 */
import { expect, test } from "vitest";
import { fetchOutside } from "../desktop/chromium/outside.ts";
import type { Target } from "./dial.ts";
import type { Fetched } from "./fetch.ts";
import { openWeb } from "./web.ts";

const names: Record<string, string[]> = {
  "web.example": ["203.0.113.7"],
  "router.example": ["203.0.113.7", "192.168.1.1"],
  "mapped.example": ["::ffff:127.0.0.1"],
};
const ask = async (name: string) => (names[name] ?? []).map((address) => ({ address, family: 4 }));

test("the web's ways lead to no host inside, neither by its address nor by a name", async () => {
  const went: Target[] = [];
  const dial = openWeb(async (target) => {
    went.push(target);
    throw new Error("went there");
  }, ask);
  const go = (host: string) => dial({ secure: false, host, port: 80 }).catch(({ message }) => message);
  for (const host of ["127.0.0.1", "::1", "router.example", "mapped.example"])
    expect(await go(host)).toBe("这个地址不预览");
  expect(went).toEqual([]);
  await go("web.example");
  // No address is known for this name, so it passes with an empty list and the dial decides.
  await go("known-to-the-proxy.example");
  // Connected is to the address that was looked at: the name could lead elsewhere by then.
  expect(went.map(({ addresses }) => addresses)).toEqual([[{ address: "203.0.113.7", family: 4 }], []]);
});

test("a picture that unpacks without end is left out", async () => {
  const piece = new Uint8Array(1024 * 1024);
  let pieces = 0;
  // Only the reader can end this body; fewer than 100 pieces means it stopped before 100 MiB.
  const body = (async function* () {
    for (;;) {
      pieces += 1;
      yield piece;
    }
  })();
  const answer = { status: 200, headers: new Headers(), body } as unknown as Fetched;
  const request = { url: new URL("https://web.example/x.png"), method: "GET", headers: {}, use: "Image" };
  expect(await fetchOutside(async () => answer, request)).toBeNull();
  expect(pieces).toBeLessThan(100);
});
