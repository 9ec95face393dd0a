import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createKept } from "./kept.ts";
import { memoryStorage } from "./surroundings.ts";
import { sharedTable } from "./testing.ts";

const settled = () => new Promise((done) => setTimeout(done));

test("what local storage held is taken over once, each chat for itself", async () => {
  const local = memoryStorage();
  const old = {
    "halvex.prefs": '{"theme":"dark"}',
    "halvex.drafts": '{"main":{"text":"半句","t":1},"digest":{"text":"早","t":2}}',
    "halvex.seen": '{"main":"5"}',
    "halvex.outbox.1": "{}",
    "halvex.snapshot": "{}",
    "halvex.cache.apps": "{}",
    other: "1",
  };
  for (const [key, value] of Object.entries(old)) local.setItem(key, value);
  const table = sharedTable<string>();
  const clock = heldClock(0);
  const kept = createKept(table.open(), clock, local);
  await kept.ready;
  expect(Object.fromEntries(table.values)).toEqual({
    "halvex.prefs": '{"theme":"dark"}',
    "halvex.draft.main": '{"text":"半句","t":1}',
    "halvex.draft.digest": '{"text":"早","t":2}',
    "halvex.seen.main": '"5"',
    "halvex.outbox.1": "{}",
    "halvex.taken-over": "1",
  });
  expect([kept.getItem("halvex.seen.main"), local.length]).toEqual(['"5"', 3]);

  // A power failure may bring back what the browser had not deleted for good.
  kept.removeItem("halvex.outbox.1");
  local.setItem("halvex.outbox.1", "{}");
  await kept.saved();
  const next = createKept(table.open(), clock, local);
  await next.ready;
  expect(next.getItem("halvex.outbox.1")).toBeNull();
});

test("windows hear of each other's changes, and the newest stands", async () => {
  const table = sharedTable<string>([["a", "1"]]);
  const [one, other] = [0, 1].map(() => createKept(table.open(), heldClock(0), memoryStorage()));
  await Promise.all([one!.ready, other!.ready]);
  const heard: string[] = [];
  other!.onChange((key) => heard.push(`${key} ${other!.getItem(key)}`));
  one!.setItem("a", "2");
  one!.setItem("b", "3");
  await settled();
  one!.removeItem("b");
  await settled();
  expect(heard).toEqual(["a 2", "b 3", "b null"]);
  one!.setItem("a", "4");
  await undefined;
  other!.setItem("a", "5");
  await settled();
  expect([one!.getItem("a"), other!.getItem("a"), table.values.get("a")]).toEqual(["5", "5", "5"]);
});

test("a full disk is told, and gets everything once it has room", async () => {
  const table = sharedTable<string>();
  const clock = heldClock(0);
  const kept = createKept(table.open(), clock, memoryStorage());
  await kept.ready;
  table.disk.full = true;
  kept.setItem("a", "1");
  expect(await kept.saved()).toBe(false);
  kept.setItem("a", "2");
  await settled();
  table.disk.full = false;
  clock.pass(30_000);
  await settled();
  expect([table.values.get("a"), await kept.saved()]).toEqual(["2", true]);
});
