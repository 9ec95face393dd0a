import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import type { ChatLine } from "../model/lines.ts";
import { type KeyStorage, memoryStorage } from "../surroundings/surroundings.ts";
import { readSnapshot, type Snapshot, writeSnapshot } from "./snapshot.ts";

const clock = heldClock(1000);
const bot = (id: string) => ({ id, name: id, look: { shape: "hex", color: "sky" } }) as const;
const said = (id: number, length = 2, at = id): ChatLine => ({
  id: String(id),
  role: "bot",
  text: "字".repeat(length),
  files: [],
  at,
});
const chat = (count: number, length?: number) => Array.from({ length: count }, (_, id) => said(id, length));
const ids = (snapshot: Snapshot | undefined, id: string) => snapshot?.lines[id]?.map((line) => line.id);

test("a chat keeps its end, without steps and without what is still on its way", () => {
  const storage = memoryStorage();
  const sent: ChatLine = {
    id: "u",
    role: "user",
    text: "好",
    files: [],
    send: { state: "queued", since: 1 },
  };
  const bots = [bot("a"), bot("b")];
  const steps: ChatLine = { id: "s", role: "steps", steps: [] };
  const lines = { a: [...chat(50), sent, steps], b: chat(10, 30_000) };
  writeSnapshot({ place: "cloud", selection: "a", bots, rooms: [], lines }, { storage, clock });
  const read = readSnapshot({ storage });
  expect(read).toMatchObject({ place: "cloud", selection: "a", bots, at: 1000 });
  expect(read?.lines.a).toHaveLength(40);
  expect(ids(read, "a")?.at(-1)).toBe("49");
  expect(ids(read, "b")).toEqual(["4", "5", "6", "7", "8", "9"]);
});

test("the oldest chats go first when all don't fit, never the open one", () => {
  const bots = [bot("a")];
  const lines = Object.fromEntries(
    Array.from({ length: 30 }, (_, index) => [`c${index}`, [said(index, 40_000, index)]]),
  );
  const storage = memoryStorage();
  writeSnapshot({ selection: "c0", bots, rooms: [], lines }, { storage, clock });
  const kept = Object.keys(readSnapshot({ storage })!.lines);
  expect(kept).toEqual(["c0", ...Array.from({ length: 18 }, (_, index) => `c${29 - index}`)]);

  const full = (most: number): KeyStorage => ({
    ...storage,
    setItem(key, value) {
      if (value.length > most) throw new Error("full");
      storage.setItem(key, value);
    },
  });
  writeSnapshot({ selection: "c0", bots, rooms: [], lines }, { storage: full(200_000), clock });
  expect(Object.keys(readSnapshot({ storage })!.lines)).toEqual(["c0", "c29", "c28", "c27"]);
  writeSnapshot({ bots, rooms: [], lines }, { storage: full(0), clock });
  expect(readSnapshot({ storage })).toBeUndefined();
});

test("only a chat that changed is serialised again", () => {
  let read = 0;
  const watched = (id: number) => Object.assign(said(id), { toJSON: () => ++read });
  const a = [watched(1), watched(2)];
  const snapshot = (b: ChatLine[]) => ({ bots: [bot("a")], rooms: [], lines: { a, b } });
  const page = { storage: memoryStorage(), clock };
  writeSnapshot(snapshot([watched(3)]), page);
  expect(read).toBe(3);
  writeSnapshot(snapshot([watched(4)]), page);
  expect(read).toBe(4);
});

test.each([
  ["nothing", null, undefined],
  ["no JSON", '{"bots":', undefined],
  ["no Bots", '{"bots":[]}', undefined],
  [
    "damaged parts",
    '{"defaultId":"a","bots":[{"id":"a","name":"一"},{"id":"writer","name":"二","look":{"shape":"x"}},7],"rooms":{},"threads":[null,{"key":"t"}],"lines":{"a":[null]},"place":"moon"}',
    {
      defaultId: "a",
      bots: [
        { id: "a", name: "一", look: { shape: "halvex", color: "ink" } },
        { id: "writer", name: "二", look: { shape: "hex", color: "lime" } },
      ],
      rooms: [],
      threads: [],
      lines: { a: [] },
      at: 0,
    },
  ],
])("a snapshot with %s is read as far as it goes", (_, text, snapshot) => {
  const storage = { ...memoryStorage(), getItem: () => text };
  expect(readSnapshot({ storage })).toEqual(snapshot);
});
