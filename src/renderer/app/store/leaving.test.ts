import { expect, test } from "vitest";
import { wait } from "../../../shared/clock.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { createTyped } from "../surroundings/typed.ts";
import { type Answer, simulate } from "./testing.ts";

const file = {
  id: "1",
  name: "单子.txt",
  type: "file",
  mimeType: "text/plain",
  size: 1,
  origin: "file",
} as const;

test("what was written for one gateway's Bots waits for that gateway", async () => {
  const storage = memoryStorage();
  const [home, office] = [simulate(), simulate({ start: Date.UTC(2026, 10, 29, 3) })];
  const unsent = expect.objectContaining({ text: "没发出去的", send: expect.anything() });

  const first = await home.open({ storage });
  await home.pass(2000);
  first.store.draft("main", "只给家里的");
  first.store.attach("main", () => ({ files: [{ ...file, content: "" }] }));
  await first.setLink({ phase: "offline" });
  await first.store.send("digest", "没发出去的");
  await first.setLink({ phase: "connecting", pairing: true });
  expect(first.store.snapshot()).toMatchObject({ drafts: {}, attached: {} });
  first.close();

  const other = await office.open({ storage });
  await office.pass(3000);
  expect(other.store.snapshot().drafts).toEqual({});
  expect(other.store.snapshot().lines.digest).not.toContainEqual(unsent);
  other.store.draft("main", "给办公室的");
  await office.pass(1000);
  await other.setLink({ phase: "unpaired" });
  other.close();

  const again = await home.open({ storage });
  await home.pass(3000);
  const { drafts, lines, faults } = again.store.snapshot();
  expect(drafts).toEqual({ main: "只给家里的" });
  expect(lines.digest).toContainEqual(unsent);
  expect(faults.main).toContain("「单子.txt」没能留下来");
});

test.each(["the last run", "a window that closes just then"])(
  "what %s has left unsent waits for its gateway, though that is being left",
  async (left) => {
    const device = { storage: memoryStorage(), files: new Map() };
    const [home, office] = [simulate(), simulate({ start: Date.UTC(2026, 10, 29, 3) })];
    const unsent = expect.objectContaining({ text: "没发出去的" });
    const main = await home.open(device);
    const own = await home.open({ ...device, quiet: true });
    await home.pass(3000);
    for (const window of [main, own]) await window.setLink({ phase: "offline" });
    await own.store.send("digest", "没发出去的", { attachments: [{ ...file, content: "5ZOI" }] });
    own.close();
    if (left === "the last run") main.close();
    const next = left === "the last run" ? await home.open({ ...device, link: { phase: "unpaired" } }) : main;
    await next.setLink({ phase: "unpaired" });
    await home.pass(2000);
    await next.setLink({ phase: "connecting", pairing: true });
    next.close();

    const other = await office.open(device);
    await office.pass(3000);
    expect(other.store.snapshot().lines.digest).not.toContainEqual(unsent);
    other.close();
    const again = await home.open(device);
    await home.pass(3000);
    expect(again.store.snapshot().lines.digest).toContainEqual(unsent);
    const [item] = again.store.work.outbox.of("digest");
    expect(item?.attachments).toMatchObject([{ content: "5ZOI" }]);
  },
);

test("what was sent after all stands in no composer, though another gateway came between", async () => {
  const { open, pass } = simulate();
  const [here, elsewhere] = [await open(), await open()];
  await pass(2000);
  here.store.draft("digest", "晚点再说");
  await pass(7000);
  expect(elsewhere.store.snapshot().drafts.digest).toBe("晚点再说");
  await here.setLink({ phase: "offline" });
  here.store.draft("digest", "");
  await here.store.send("digest", "晚点再说");
  await here.setLink({ phase: "connecting", pairing: true });
  await here.setLink({ phase: "ready" });
  await pass(3000);
  const unsent = here.store.snapshot().lines.digest!.findLast(({ role }) => role === "user")!;
  await here.store.resend("digest", unsent.id);
  await pass(15_000);
  const { drafts, lines } = elsewhere.store.snapshot();
  expect(lines.digest).toContainEqual(expect.objectContaining({ role: "user", text: "晚点再说" }));
  expect(drafts.digest).toBe("");
});

test("a draft that comes back gives way to no other, and is told as the person writes on", async () => {
  const { clock, open, pass } = simulate();
  const late: Answer = (_, real) => wait(clock, 2000).then(() => real());
  const [here, elsewhere] = [await open({ answers: { "halvex.chat.state": late } }), await open()];
  await pass(4000);
  await here.setLink({ phase: "offline" });
  here.store.draft("main", "还没写完");
  here.store.draft("digest", "路上写的");
  await here.setLink({ phase: "connecting", pairing: true });
  elsewhere.store.draft("digest", "家里写的");
  await pass(5000);
  await here.setLink({ phase: "ready", pairing: undefined });
  await pass(60_000);
  for (const phase of ["offline", "ready"] as const) await here.setLink({ phase });
  await pass(60_000);
  expect(here.store.snapshot().drafts).toEqual({ main: "还没写完", digest: "路上写的" });
  expect(elsewhere.store.snapshot().drafts).toEqual({ digest: "家里写的" });
  here.store.draft("main", "还没写完，等等");
  await pass(10_000);
  expect(elsewhere.store.snapshot().drafts.main).toBe("还没写完，等等");
});

test("whoever comes back from a gateway that they could not join is in the chat that they had left", async () => {
  const { open, pass } = simulate();
  const { store, setLink } = await open();
  await pass(2000);
  store.select("digest");
  store.draft("digest", "写到一半");
  await setLink({ phase: "connecting", pairing: true });
  await setLink({ phase: "offline", reason: "连接码过期了" });
  await setLink({ phase: "ready" });
  await pass(3000);
  expect(store.snapshot()).toMatchObject({ selection: "digest", drafts: { digest: "写到一半" } });
});

test("whoever writes in a thread learns it, too, when its Bot is deleted elsewhere", async () => {
  const { clock, open, pass, world } = simulate();
  const { store, storage, setLink } = await open();
  await pass(2000);
  store.select("digest");
  const thread = await store.replyInThread("digest", { id: "1", text: "早报" }, "几点");
  await pass(20_000);
  await setLink({ phase: "offline" });
  void store.sendThread(thread!, "晚到十分钟");
  const typed = createTyped({ storage, clock });
  typed.put(`${thread} answer`, "还有一件事", true);
  typed.keep();
  await world.request("agents.delete", { agentId: "digest" });
  await setLink({ phase: "ready" });
  await pass(10_000);
  const { selection = "", faults } = store.snapshot();
  expect(faults[selection]).toBe("「小满」在别处删掉了。刚才写的：晚到十分钟\n还有一件事");
});

test.each(["digest", "room:gweekly"])(
  "whoever writes in the own window of %s reads there, too, what was written in what is deleted elsewhere",
  async (chat) => {
    const { open, pass } = simulate();
    const storage = memoryStorage();
    const main = await open({ storage });
    const own = await open({ storage, quiet: true });
    const other = await open();
    await pass(5000);
    own.store.select(chat);
    own.store.draft(chat, "只写了一半");
    own.store.attach(chat, () => ({ files: [{ ...file, content: "" }] }));
    await pass(1000);
    await (chat === "digest" ? other.store.remove(chat) : other.store.removeRoom(chat));
    await pass(10_000);
    const { selection = "", faults } = main.store.snapshot();
    expect(faults[selection]).toMatch(/在别处删掉了。刚才写的：只写了一半$/);
    expect(own.store.snapshot().faults[chat]).toMatch(/删掉了。刚才写的：只写了一半\n附件：「单子.txt」$/);
    expect(other.store.snapshot().faults).not.toMatchObject({ [selection]: expect.stringContaining("删掉") });
  },
);

test.each(["ready", "offline"] as const)(
  "a Bot that gets the id of one that was deleted while the link was %s finds neither its draft nor its pins",
  async (phase) => {
    const { open, pass, world } = simulate();
    const { store, setLink } = await open();
    await pass(2000);
    store.select("digest");
    store.pinLine("digest", store.snapshot().lines.digest!.at(-1)!, "记住");
    await setLink({ phase });
    if (phase === "offline") store.send("digest", "晚到十分钟");
    store.draft("digest", "给以前那个");
    await pass(3000);
    await world.request("agents.delete", { agentId: "digest", deleteFiles: true });
    await setLink({ phase: "ready" });
    await pass(10_000);
    const { selection = "", faults } = store.snapshot();
    const written = phase === "offline" ? "晚到十分钟\n给以前那个" : "给以前那个";
    expect(faults[selection], "whoever wrote learns of it").toBe(
      `「小满」在别处删掉了。刚才写的：${written}`,
    );
    await world.request("agents.create", { agentId: "digest", name: "Digest" });
    const elsewhere = await open();
    await pass(10_000);
    for (const { drafts, pinned } of [store.snapshot(), elsewhere.store.snapshot()])
      expect([drafts.digest ?? "", pinned.digest ?? []]).toEqual(["", []]);
  },
);
