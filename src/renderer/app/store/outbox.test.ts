import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { createOutbox } from "./outbox.ts";

const settled = () => new Promise((done) => setTimeout(done));

test("what a window wrote last is taken over however late word of it comes, and nothing twice", async () => {
  const storage = memoryStorage();
  const clock = heldClock(1e12);
  const write = (...nonces: string[]) => {
    const items = nonces.map((nonce) => ({ nonce, message: nonce, line: { text: nonce } }));
    storage.setItem("halvex.outbox.gone", JSON.stringify({ main: items }));
  };
  const outbox = createOutbox({
    storage,
    clock,
    locks: { request: (name, run) => (name.endsWith("gone") ? run() : Promise.resolve()) },
    uuid: () => "here",
    saved: async () => true,
    catchUp: async () => write(...written),
    run: async () => undefined,
    files: { read: async () => new Map(), write: async () => {} },
  });
  let written = ["一", "二"];
  const taken: string[] = [];
  const look = async () => {
    outbox.inherit(
      (_, items) => taken.push(...items.map(({ nonce }) => nonce)),
      () => {},
    );
    await settled();
    clock.pass(1000);
    await settled();
  };
  write("一");
  await look();
  expect([taken, storage.length]).toEqual([["一", "二"], 0]);

  written = ["一", "二", "三"];
  write(...written);
  await look();
  expect(taken).toEqual(["一", "二", "三"]);
});
