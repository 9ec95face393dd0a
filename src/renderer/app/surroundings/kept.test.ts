import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { createKept } from "./kept.ts";
import type { Locks } from "./locks.ts";
import { memoryStorage, type PageStorage } from "./surroundings.ts";
import { sharedTable } from "./testing.ts";

const settled = () => new Promise((done) => setTimeout(done));

/** The browser of one device, whose pages share what they store. */
function browser(table = sharedTable<string>(), local: PageStorage = memoryStorage()) {
  const clock = heldClock(1e12);
  const hearers = new Map<string, (key: string) => void>();
  const ends = new Map<string, Promise<unknown>>();
  const open = (page: string) => {
    let end = () => {};
    const gone = new Promise<void>((done) => {
      end = done;
    });
    const tell = (key: string) => {
      for (const [other, hear] of hearers) if (other !== page) queueMicrotask(() => hear(key));
    };
    const own: PageStorage = Object.assign(Object.create(local), {
      setItem(key: string, value: string) {
        local.setItem(key, value);
        tell(key);
      },
      removeItem(key: string) {
        local.removeItem(key);
        tell(key);
      },
    });
    const locks: Locks = {
      request(name, run) {
        const turn = Promise.resolve(ends.get(name)).then(() => Promise.race([run(), gone]));
        ends.set(name, turn);
        return turn;
      },
    };
    const onLocal = (listener: (key: string) => void) => hearers.set(page, listener);
    const kept = createKept({ table: table.open(), clock, local: own, onLocal, locks, page });
    return Object.assign(kept, {
      close() {
        hearers.delete(page);
        end();
      },
    });
  };
  return { table, local, clock, open };
}

test("what local storage held is taken over once, each chat for itself", async () => {
  const local = memoryStorage();
  const old = {
    "halvex.prefs": '{"theme":"dark"}',
    "halvex.drafts": '{"main":{"text":"半句","t":1},"digest":{"text":"早","t":2}}',
    "halvex.seen": '{"main":"5"}',
    "halvex.outbox.1": "{}",
    "halvex.snapshot": "{}",
    "halvex.cache.apps": "{}",
    "halvex.web": "{}",
    other: "1",
  };
  for (const [key, value] of Object.entries(old)) local.setItem(key, value);
  const { table, open } = browser(undefined, local);
  const kept = open("one");
  await kept.ready;
  expect(Object.fromEntries(table.values)).toEqual({
    "halvex.prefs": '{"theme":"dark"}',
    "halvex.draft.main": '{"text":"半句","t":1}',
    "halvex.draft.digest": '{"text":"早","t":2}',
    "halvex.seen.main": '"5"',
    "halvex.outbox.1": "{}",
    "halvex.taken-over": "1",
  });
  expect([kept.getItem("halvex.seen.main"), local.length]).toEqual(['"5"', 4]);

  // A power failure may bring back what the browser had not deleted for good.
  kept.removeItem("halvex.outbox.1");
  local.setItem("halvex.outbox.1", "{}");
  await kept.saved();
  const next = open("next");
  await next.ready;
  expect(next.getItem("halvex.outbox.1")).toBeNull();
});

test("windows hear of each other's changes, and the newest stands", async () => {
  const { table, open } = browser(sharedTable([["a", "1"]]));
  const [one, other] = [open("one"), open("other")];
  await Promise.all([one.ready, other.ready]);
  const heard: string[] = [];
  other.onChange((key) => /^.$/.test(key) && heard.push(`${key} ${other.getItem(key)}`));
  one.setItem("a", "2");
  one.setItem("b", "3");
  await settled();
  one.removeItem("b");
  await settled();
  expect(heard).toEqual(["a 2", "b 3", "b null"]);
  one.setItem("a", "4");
  await undefined;
  other.setItem("a", "5");
  await settled();
  expect([one.getItem("a"), other.getItem("a"), table.values.get("a")]).toEqual(["5", "5", "5"]);
});

test("who asks has what another window had saved, though word of it is still to come", async () => {
  const { table, open } = browser(sharedTable([["a", "1"]]));
  const kept = open("one");
  await kept.ready;
  table.values.set("a", "2");
  expect(kept.getItem("a")).toBe("1");
  await kept.catchUp("a");
  expect(kept.getItem("a")).toBe("2");
});

test("a full disk is told, and gets everything once it has room", async () => {
  const { table, clock, open } = browser();
  const kept = open("one");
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

test("what a page had no time to save is there for the next one and for the others, once", async () => {
  const { table, local, open } = browser();
  const [one, other] = [open("one"), open("other")];
  await Promise.all([one.ready, other.ready]);
  one.setItem("sent", "早");
  await one.saved();
  table.disk.busy = true;
  one.setItem("draft", "写到一半");
  await settled();
  one.removeItem("sent");
  one.setItem("draft", "写到一半了");
  await settled();
  const powerFailure = [...Array(local.length).keys()].map((at) => local.key(at)!);
  const before = powerFailure.map((key) => [key, local.getItem(key)!] as const);
  expect(other.getItem("draft")).toBeNull();
  table.disk.busy = false;
  one.close();
  await settled();
  const next = open("next");
  await next.ready;
  const words = (kept: typeof one) => [kept.getItem("draft"), kept.getItem("sent")];
  expect([words(other), words(next)]).toEqual([
    ["写到一半了", null],
    ["写到一半了", null],
  ]);

  // The browser may not have deleted for good what was left; that is not news any more.
  next.removeItem("draft");
  await next.saved();
  for (const [key, text] of before) local.setItem(key, text);
  const last = open("last");
  await last.ready;
  await settled();
  expect([last.getItem("draft"), table.values.get("draft")]).toEqual([null, undefined]);
});

test("last words that the table has overtaken hide nothing newer", async () => {
  const { table, local, open } = browser();
  const [one, other] = [open("one"), open("other")];
  await Promise.all([one.ready, other.ready]);
  one.setItem("draft", "半");
  await settled();
  // The other page has yet to hear of what was saved last, and still sees the words before.
  const [key] = [...table.values.keys()].filter((name) => name.endsWith("one"));
  table.values.set("draft", "写完了").set(key!, `${1e12 + 9}`);
  local.setItem(key!, JSON.stringify({ at: 1e12 + 5, entries: [["draft", "写到一半"]] }));
  one.close();
  await settled();
  expect([other.getItem("draft"), table.values.get("draft")]).toEqual(["写完了", "写完了"]);
});
