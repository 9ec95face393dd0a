import { expect, test } from "vitest";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { simulate } from "./testing.ts";

const kept = (prefs: object) => {
  const storage = memoryStorage();
  storage.setItem("halvex.prefs", JSON.stringify(prefs));
  return storage;
};

const group = { id: "g", name: "工作", bots: ["digest"] };

test("the sidebar of one Mac appears on the next, and stays as it is folded there", async () => {
  const { open, pass } = simulate();
  const one = await open({ storage: kept({ groups: [{ ...group, folded: true }], pins: ["analyst"] }) });
  await pass(1000);
  const other = await open({ storage: kept({ pins: ["gallery"] }) });
  await pass(1000);
  expect(other.store.snapshot().prefs).toMatchObject({ groups: [group], pins: ["analyst"] });
  expect(other.store.groups()[0]?.folded).toBeUndefined();

  const puts = () => one.asked("/session/layout").filter(({ method }) => method === "PUT");
  expect(puts()).toHaveLength(1);
  one.store.foldGroup("g");
  await pass(1000);
  expect(puts()).toHaveLength(1);
  one.store.foldGroup("g");
  one.store.renameGroup("g", "  ");
  one.store.renameGroup("g", " 家里 ");
  await pass(20_000);
  expect(puts()).toHaveLength(2);
  expect(other.store.groups()).toEqual([{ ...group, name: "家里" }]);
  other.store.renameGroup("g", "家");
  await pass(20_000);
  expect(one.store.groups()).toEqual([{ ...group, name: "家", folded: true }]);
});

test("without a layout anywhere nothing is sent, and the primary Bot alone is pinned", async () => {
  const { open, pass } = simulate();
  const { store, asked } = await open();
  await pass(30_000);
  expect(asked("/session/layout").every(({ method }) => method === undefined)).toBe(true);
  expect(store.pinned()).toEqual(["main"]);
});

test("what was arranged while the service was out of reach is sent later, however long it refuses", async () => {
  const { open, pass } = simulate();
  const one = await open();
  await pass(1000);
  one.store.togglePin("digest");
  await pass(1000);
  const broken = () => Promise.reject(new Error("断了"));
  one.answers["/session/layout"] = broken;
  one.store.togglePin("gallery");
  await pass(1000);
  one.store.togglePin("analyst");
  await pass(1000);
  delete one.answers["/session/layout"];
  await pass(30_000);
  const other = await open();
  await pass(1000);
  expect(other.store.pinned()).toEqual(["main", "digest", "gallery", "analyst"]);

  one.answers["/session/layout"] = (init, real) => (init.method === "PUT" ? broken() : real());
  one.store.togglePin("gallery");
  await pass(60_000);
  expect(other.store.pinned()).toEqual(["main", "digest", "gallery", "analyst"]);
  delete one.answers["/session/layout"];
  await pass(60_000);
  for (const { store } of [one, other]) expect(store.pinned()).toEqual(["main", "digest", "analyst"]);

  one.answers["/session/layout"] = async (init, real) => {
    const answer = await real();
    return init.method === "PUT" ? broken() : answer;
  };
  one.store.togglePin("digest");
  await pass(1000);
  delete one.answers["/session/layout"];
  one.store.togglePin("gallery");
  await pass(60_000);
  for (const { store } of [one, other]) expect(store.pinned()).toEqual(["main", "analyst", "gallery"]);
});

test.each([
  ["never arrived", () => Promise.reject(new Error("断了"))],
  [
    "arrived unheard",
    async (_: object, real: () => Promise<unknown>) => {
      await real();
      throw new Error("断了");
    },
  ],
])(
  "what was arranged without a connection outlives its window (what was sent last %s)",
  async (_, answer) => {
    const { open, pass } = simulate();
    const one = await open();
    const link = { phase: "offline", place: "cloud" } as const;
    const popOut = await open({ storage: one.storage, quiet: true, link });
    await pass(1000);
    one.store.togglePin("digest");
    await pass(1000);
    one.answers["/session/layout"] = answer;
    one.store.togglePin("gallery");
    await pass(500);
    one.answers["/session/layout"] = () => new Promise(() => {});
    one.store.togglePin("analyst");
    await pass(1000);
    one.close();

    await popOut.setLink({ phase: "ready" });
    await pass(2000);
    expect(popOut.asked("/session/layout")).toEqual([]);
    const next = await open({ storage: one.storage, link });
    next.store.newGroup("digest");
    await next.setLink({ phase: "ready" });
    await pass(2000);
    const other = await open();
    await pass(2000);
    for (const { store } of [next, other]) {
      expect(store.pinned()).toEqual(["main", "gallery", "analyst"]);
      expect(store.groups()).toMatchObject([{ bots: ["digest"] }]);
    }
  },
);

test("a hidden Bot leaves the screen, and the primary one changes for the service first", async () => {
  const { open, pass } = simulate();
  const { store, answers } = await open();
  await pass(1000);
  store.hide("main");
  expect(store.snapshot()).toMatchObject({ selection: "analyst", prefs: { hidden: ["main"], pins: [] } });
  answers["/session/bots/primary"] = () => Promise.reject(new Error("断了"));
  await expect(store.setPrimary("digest")).rejects.toThrow("断了");
  expect(store.snapshot().defaultId).toBe("main");
  delete answers["/session/bots/primary"];
  await store.setPrimary("digest");
  expect(store.snapshot().defaultId).toBe("digest");
  expect(store.pinned()).toEqual(["digest"]);
});

test.each([
  ["the arrangement", { pins: ["analyst"], hidden: [], groups: [], order: [] }],
  ["its revision", { rev: 1, changed: true }],
])(
  "what was arranged without a link is sent also where a former version had kept %s",
  async (_, arranged) => {
    const { open, pass } = simulate();
    const other = await open();
    await pass(1000);
    other.store.setPrefs({ pins: ["analyst"] });
    await pass(1000);
    const storage = kept({ pins: ["analyst", "gallery"] });
    storage.setItem("halvex.arranged", JSON.stringify(arranged));
    await open({ storage });
    await pass(30_000);
    expect(other.store.pinned()).toEqual(["analyst", "gallery"]);
  },
);

test("what is arranged on a Mac after an update holds, though another is updated later", async () => {
  const { open, pass } = simulate();
  const arranged = { pins: ["analyst"], hidden: [], groups: [], order: [] };
  const first = await open();
  await pass(1000);
  first.store.setPrefs({ pins: ["analyst"] });
  await pass(1000);
  first.close();
  const updated = async () => {
    const storage = kept(arranged);
    storage.setItem("halvex.arranged", JSON.stringify(arranged));
    return open({ storage });
  };
  const one = await updated();
  await pass(1000);
  const other = await updated();
  await pass(1000);
  one.store.togglePin("gallery");
  await pass(30_000);
  for (const { store } of [one, other]) expect(store.pinned()).toEqual(["analyst", "gallery"]);
});
