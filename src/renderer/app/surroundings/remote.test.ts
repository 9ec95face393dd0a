/*
 * Checks the keyed cache through its own functions, without React. Each test has its own cache
 * over a storage in memory, and a second cache over the same storage plays the next start. `held`
 * gives loads that end on demand, so that a write or an emptying can fall between their beginning
 * and end.
 */
import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createCache } from "./remote.ts";
import { memoryStorage } from "./surroundings.ts";

function setUp(storage = memoryStorage()) {
  const clock = heldClock(1000);
  return { clock, storage, cache: createCache({ storage, clock }) };
}

/** A load that ends when told to. */
function held<T>() {
  // A promise runs its executor at once, so `end` is set before it is spread below.
  let end: { done(value: T): void; fail(error: Error): void };
  const promise = new Promise<T>((done, fail) => {
    end = { done, fail };
  });
  return { load: () => promise, ...end! };
}

test("what is asked for at the same time is loaded once", async () => {
  const { cache } = setUp();
  let loads = 0;
  const load = async () => ++loads;
  expect(await Promise.all([cache.fetchOnce("k", load), cache.fetchOnce("k", load)])).toEqual([1, 1]);
  expect(await cache.fetchOnce("k", load)).toBe(2);
  const failing = held<number>();
  // The second `load` never runs: both callers share the failure, 2 stays cached, and the count
  // goes on with 3.
  const flights = [cache.fetchOnce("k", failing.load), cache.fetchOnce("k", load)];
  failing.fail(new Error("断了"));
  expect((await Promise.allSettled(flights)).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(cache.cached("k")).toBe(2);
  expect(await cache.fetchOnce("k", load)).toBe(3);
});

test("a load that began before newer data leaves it alone", async () => {
  const { clock, cache } = setUp();
  const told: unknown[] = [];
  const end = cache.subscribe("k", () => told.push(cache.cached("k")));
  const slow = held<string>();
  // The load takes number 1 when asked for, the write below number 2; so the late answer is
  // refused.
  const flight = cache.fetchOnce("k", slow.load);
  clock.pass(5);
  cache.remember("k", "新");
  slow.done("旧");
  expect(await flight).toBe("新");
  end();
  cache.remember("k", "更新");
  expect(told).toEqual(["新"]);
});

test("what was changed during a load is loaded anew, and once with what is about to be", async () => {
  const { cache } = setUp();
  const slow = held<string>();
  const flight = cache.fetchOnce("k", slow.load);
  // One turn lets the load begin; until then `fetchAnew` would join it, as happens further down.
  await Promise.resolve();
  expect(await cache.fetchAnew("k", async () => "新")).toBe("新");
  slow.done("旧");
  expect(await flight).toBe("新");

  let loads = 0;
  const load = async () => ++loads;
  expect(await Promise.all([cache.fetchOnce("k", load), cache.fetchAnew("k", load)])).toEqual([1, 1]);
});

test("data lasts into the next page when it is wanted and fits", () => {
  const { storage, cache } = setUp();
  cache.remember("a", [1]);
  cache.remember("b", [2], false);
  // The limit counts the whole JSON text, so the wrapping around 200,000 characters makes it too
  // long.
  cache.remember("c", "字".repeat(200_000));
  const next = setUp(storage).cache;
  expect(["a", "b", "c"].map((key) => next.cached(key))).toEqual([[1], undefined, undefined]);
  expect(next.cached("a")).toBe(next.cached("a"));
  storage.setItem("halvex.cache.a", "{");
  expect(setUp(storage).cache.cached("a")).toBeUndefined();
  const full = {
    ...storage,
    setItem() {
      throw new Error("full");
    },
  };
  // A failed write removes the key, or the next start would find outdated data there.
  setUp(full).cache.remember("a", [3]);
  expect(storage.getItem("halvex.cache.a")).toBeNull();
});

test("an emptied cache takes in nothing that was still on its way", async () => {
  const { storage, cache } = setUp();
  storage.setItem("halvex.drafts", "{}");
  cache.remember("a", 1);
  cache.remember("b", 2);
  const late = held<number>();
  const flight = cache.fetchOnce("a", late.load);
  await Promise.resolve();
  cache.forget();
  // The flight is no longer listed, so its result reaches the caller but no entry.
  late.done(3);
  expect(await flight).toBe(3);
  expect([cache.cached("a"), cache.cached("b"), storage.length]).toEqual([undefined, undefined, 1]);
});
