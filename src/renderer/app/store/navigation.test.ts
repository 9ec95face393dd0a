import { expect, test } from "vitest";
import { simulate } from "./testing.ts";

async function begin() {
  const world = simulate();
  const window = await world.open();
  await world.pass(1000);
  return { ...world, ...window, state: () => window.store.snapshot() };
}

test("a hidden Bot comes back when it is selected, and the mark of the entry stays", async () => {
  const { store, state, storage } = await begin();
  storage.setItem("halvex.prefs", JSON.stringify({ theme: "dark", other: 1 }));
  store.setPrefs({ hidden: ["digest", "gallery"] });
  store.patch({ seen: { digest: "digest-1" } });
  store.select("digest");
  expect(state()).toMatchObject({
    selection: "digest",
    entry: { id: "digest", seen: "digest-1" },
    prefs: { hidden: ["gallery"] },
  });
  // Another window chose the theme meanwhile.
  expect(JSON.parse(storage.getItem("halvex.prefs") ?? "")).toEqual({
    theme: "dark",
    other: 1,
    hidden: ["gallery"],
  });
});

test("a hidden Bot comes back when the person asks it something elsewhere, not when it speaks by itself", async () => {
  const { store, state, world, open, pass } = await begin();
  store.hide("digest");
  const say = { sessionKey: "agent:digest:main", agentId: "digest", message: "早报来了" };
  await world.request("chat.inject", say);
  await pass(3000);
  expect(state().prefs.hidden).toEqual(["digest"]);
  const panel = await open({ quiet: true });
  void panel.store.send("digest", "周报呢");
  await pass(5000);
  expect(state().prefs.hidden).toEqual([]);
});

test("a Bot that is hidden while the person waits for its answer comes back with it", async () => {
  const { store, state, pass } = await begin();
  store.select("digest");
  void store.send("digest", "周报呢");
  await pass(1000);
  store.hide("digest");
  await store.replyInThread("main", { id: "1", text: "行程" }, "那签证呢");
  await pass(100);
  store.hide("main");
  expect(state().prefs.hidden).toEqual(["digest", "main"]);
  await pass(60_000);
  expect(state().prefs.hidden).toEqual([]);
});

test("a chat that is hidden with a message on its way comes back with it where nobody takes it", async () => {
  const { store, state, pass, setLink, answers } = await begin();
  await setLink({ phase: "offline" });
  for (const chat of ["digest", "room:gweekly"]) {
    void store.send(chat, "周五交表");
    store.hide(chat);
  }
  answers["chat.send"] = () => {
    throw new Error("forbidden");
  };
  await pass(1000);
  expect(state().prefs.hidden).toHaveLength(2);
  await setLink({ phase: "ready" });
  await pass(10_000);
  expect(state().prefs.hidden).toEqual([]);
});

test("a line far back is paged to", async () => {
  const { store, world, open, pass } = await begin();
  const say = (text: string) =>
    world.request("chat.inject", { sessionKey: "agent:main:main", agentId: "main", message: text });
  for (let number = 1; number <= 500; number++) await say(`第 ${number} 句`);
  const fresh = await open();
  fresh.answers["chat.history"] = () => Promise.reject(new Error("断了"));
  await expect(fresh.store.findEarlier("main", () => undefined, { strides: 1 })).rejects.toThrow("再试一次");
  delete fresh.answers["chat.history"];
  const found = fresh.store.seek("main", "main-1");
  await pass(2000);
  expect(await found).toBe("main-1");
  expect(await store.seek("main", "nowhere")).toBe(false);
});

test("the end of an older reveal leaves a newer one", async () => {
  const { store, state, clock } = await begin();
  store.reveal("main", "main-1");
  const { at = 0 } = state().reveal ?? {};
  clock.pass(10);
  store.reveal("main", "main-2");
  store.endReveal(at);
  expect(state().reveal?.line).toBe("main-2");
  store.endReveal(at + 10);
  expect(state().reveal).toBeUndefined();
});

test("what is forwarded stands as quotes behind the draft", async () => {
  const { store, state } = await begin();
  store.draft("digest", "看看 ");
  store.forward("digest", [
    { from: "知夏", text: "一\n二" },
    { from: "我", text: "三" },
  ]);
  expect(state().selection).toBe("digest");
  expect(state().drafts.digest).toBe("看看\n\n知夏：\n> 一\n> 二\n\n我：\n> 三\n\n");
});

test("all windows of a Mac look alike, and know what was read in another one", async () => {
  const { open, pass } = simulate();
  const main = await open();
  const popOut = await open({ storage: main.storage });
  await pass(2000);
  popOut.store.setPrefs({ pins: ["digest"] });
  main.store.setPrefs({ theme: "dark", pins: [] });
  popOut.store.select("room:gweekly");
  await pass(0);
  expect(popOut.store.snapshot().prefs).toMatchObject({ theme: "dark", pins: [] });
  expect(main.store.snapshot().seen).toEqual(popOut.store.snapshot().seen);
});
