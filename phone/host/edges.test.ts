/*
 * Drives the edges with a fetch that writes down each request, so that the tests can check which
 * host was asked, in what order, and whether a probe came first. Hosts are put in and out of
 * `down` between steps, while the choice made and the last good host carry over from one step to
 * the next. `asked` is emptied by splice after most checks, so each list holds the requests of its
 * own step.
 */
import { expect, test } from "vitest";
import { memoryStorage } from "../../src/renderer/app/surroundings/surroundings.ts";
import { heldClock } from "../../src/renderer/demo/world/held-clock.ts";
import { createEdges } from "./edges.ts";

const [first, second] = ["https://a.example:8443", "https://b.example"];

/** The cloud service at two addresses; those named in `down` can't be reached. */
function stand(addresses = [first, second]) {
  const clock = heldClock(0);
  const down = new Set<string>();
  const asked: string[] = [];
  const fetch = async (url: unknown, { method = "GET" }: RequestInit = {}) => {
    const { origin, pathname } = new URL(String(url));
    asked.push(`${method} ${origin}${pathname}`);
    if (down.has(origin)) throw new TypeError("no route");
    // A 500 still proves that the host answers; only the throw above counts as unreachable.
    return new Response("", { status: 500 });
  };
  const edges = createEdges({ fetch, clock, storage: memoryStorage(), addresses });
  return { edges, clock, down, asked };
}

const probe = (origin: string) => `GET ${origin}/session/status`;

test("a question goes to another address of the cloud service, an order never", async () => {
  const { edges, clock, down, asked } = stand();
  await edges.fetch(`${second}/x`);
  await edges.fetch(`${first}/y`);
  // Any answer will do, and it holds for five minutes.
  expect(asked.splice(0)).toEqual([probe(first), `GET ${first}/x`, `GET ${first}/y`]);

  // The first host is still the chosen one, so the POST goes there without a probe. Its failure
  // drops the choice, which is why the GET after it probes again.
  down.add(first);
  await expect(edges.fetch(`${first}/x`, { method: "POST" })).rejects.toThrow("连不上云端");
  expect(asked.splice(0)).toEqual([`POST ${first}/x`]);
  await edges.fetch(`${first}/x`);
  expect(asked.splice(0)).toEqual([probe(first), probe(second), `GET ${second}/x`]);
  expect(edges.toNow("wss://a.example:8443")).toBe("wss://b.example");

  down.clear();
  down.add(second);
  await edges.fetch(`${second}/x`);
  expect(asked.splice(0)).toEqual([`GET ${second}/x`, probe(second), probe(first), `GET ${first}/x`]);

  // The last good one is asked first.
  down.clear();
  // Freshness needs an age below 300000 ms, so at exactly that age the hosts are probed again,
  // beginning with the stored one.
  clock.pass(300_000);
  await edges.to(second);
  expect(asked).toEqual([probe(first)]);
});

test.each([
  ["a service with one address", [first], first],
  ["somebody else's address", [first, second], "https://c.example"],
])("%s is asked as it is", async (_, addresses, origin) => {
  const { edges, asked } = stand(addresses);
  await edges.fetch(`${origin}/x`);
  expect(asked).toEqual([`GET ${origin}/x`]);
});
