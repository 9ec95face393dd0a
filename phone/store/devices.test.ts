import { describe, expect, test } from "vitest";
import type { Quote } from "../../src/renderer/app/chats/drafts.ts";
import type { CoreOptions } from "../../src/renderer/app/store/core.ts";
import { createStore as createMac } from "../../src/renderer/app/store/store.ts";
import { simulate } from "../../src/renderer/app/store/testing.ts";
import type { State } from "./state.ts";
import { createStore as createPhone } from "./store.ts";
import { noFiles } from "./waiting-files.ts";

interface Store extends Pick<ReturnType<typeof createPhone>, "draft" | "reply"> {
  snapshot(): Pick<State, "drafts" | "replying" | "faults" | "lines"> & {
    farewell?: string;
  };
  send(chat: string, text: string, extra?: { quote?: Quote }): unknown;
}

const makers: Record<"Mac" | "phone", (options: CoreOptions) => Store> = {
  Mac: createMac,
  phone: (options) => createPhone({ ...options, files: noFiles() }),
};
type Device = keyof typeof makers;

const chat = "digest";

/** Two devices of one person. */
async function open(kinds: [Device, Device], latency = 0) {
  const makes = kinds.map((kind) => makers[kind]);
  const { pass, ...world } = simulate({
    latency,
    make: (options: CoreOptions) => (makes.shift() ?? makers.phone)(options),
  });
  const devices = [await world.open(), await world.open()] as const;
  const [one, other] = devices;
  await pass(3000);
  /** What stands before the person on either, in composers and in notices beside them. */
  const inSight = (id = chat) =>
    devices
      .map(({ store }) => store.snapshot())
      .map((now) => [now.drafts[id], now.faults[id], now.farewell].join("|"))
      .join("|");
  return { ...world, devices, one, other, pass, inSight };
}

describe("written on a Mac, with another one beside it", () => {
  const kinds: [Device, Device] = ["Mac", "Mac"];

  test("a draft is gone on with on the other, and leaves both when it is sent", async () => {
    const { one, other, pass } = await open(kinds);
    const quote = { id: "1", text: "早报" };
    one.store.draft(chat, "明天几点");
    one.store.reply(chat, quote);
    await pass(9000);
    expect(other.store.snapshot()).toMatchObject({
      drafts: { [chat]: "明天几点" },
      replying: { [chat]: quote },
    });
    other.store.draft(chat, "后天几点");
    for (let ms = 0; ms < 9000 && one.store.snapshot().drafts[chat] !== "后天几点"; ms += 50) await pass(50);
    expect(one.store.snapshot().drafts[chat]).toBe("后天几点");
    other.store.draft(chat, "");
    void other.store.send(chat, "后天几点", { quote });
    await pass(20_000);
    for (const { store } of [one, other]) {
      const { drafts, replying, faults, farewell } = store.snapshot();
      expect([drafts[chat], replying[chat], faults[chat] || farewell || ""]).toEqual(["", undefined, ""]);
    }
  });

  test("two drafts stay in sight, whenever they were begun", async () => {
    for (let before = 0; before < 5000; before += 700)
      for (const apart of [0, 100, 1000, 3000]) {
        const { one, other, pass, inSight } = await open(kinds);
        await pass(before);
        one.store.draft(chat, "先写的");
        await pass(apart);
        other.store.draft(chat, `${other.store.snapshot().drafts[chat] ?? ""}后写的`);
        await pass(30_000);
        expect([inSight(), before, apart]).toEqual([
          expect.stringMatching(/先写的.*后写的|后写的.*先写的/),
          before,
          apart,
        ]);
      }
  });

  test.each([
    ["writes before", "另一句"],
    ["writes after", "另一句"],
    ["sends a message before", ""],
    ["sends a message after", ""],
  ])("what is written without a link stays in sight though the other %s", async (order, left) => {
    const { one, other, pass, inSight } = await open(kinds);
    await one.setLink({ phase: "offline" });
    const steps = [
      () => one.store.draft(chat, "隧道里写的"),
      () => {
        other.store.draft(chat, "另一句");
        if (left) return;
        other.store.draft(chat, "");
        void other.store.send(chat, "另一句");
      },
    ];
    for (const step of order.endsWith("after") ? steps : steps.reverse()) {
      step();
      await pass(60_000);
    }
    await one.setLink({ phase: "ready" });
    await pass(30_000);
    expect(inSight()).toContain("隧道里写的");
    if (!left) return expect(other.store.snapshot().drafts[chat]).toBe("隧道里写的");
    expect(inSight()).toContain(left);
    const sent = one.store.snapshot().drafts[chat]!;
    one.store.draft(chat, "");
    void one.store.send(chat, sent);
    await pass(20_000);
    expect(inSight()).toContain(sent === left ? "隧道里写的" : left);
  });
});

test("what was written on two Macs without a link stays in sight though both are back at once", async () => {
  const { devices, pass, inSight } = await open(["Mac", "Mac"], 300);
  for (const { setLink } of devices) await setLink({ phase: "offline" });
  for (const [at, { store }] of devices.entries()) store.draft(chat, ["在路上", "到家了"][at]!);
  await pass(10_000);
  await Promise.all(devices.map(({ setLink }) => setLink({ phase: "ready" })));
  await pass(30_000);
  devices[1].store.draft(chat, "到家了，明天见");
  await pass(30_000);
  expect(inSight()).toMatch(/在路上.*到家了，明天见/);
});

test("what is written on a phone stays there, also when its page ends", async () => {
  const { one, other, pass, ...world } = await open(["phone", "Mac"]);
  one.store.draft(chat, "写了一半");
  other.store.draft(chat, "早");
  await pass(30_000);
  one.close();
  const again = await world.open({ storage: one.storage });
  await pass(30_000);
  expect([again, other].map(({ store }) => store.snapshot().drafts[chat])).toEqual(["写了一半", "早"]);
});
