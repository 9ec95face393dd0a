/*
 * Checks that drafts of one chat, written on two Macs, reach each other and that no words vanish
 * when links break, messages are sent or windows close. Each test opens a simulated world, writes
 * at chosen moments, lets time go on with pass, and then compares the composers. Where two drafts
 * may collide, a notice beside the composer counts as in sight too.
 */
import { expect, test } from "vitest";
import { simulate } from "./testing.ts";

const chat = "digest";

/** Two Macs of one person. */
async function open(latency = 0) {
  // A window opened without options stands for a Mac of its own. One that is given the storage of
  // the first is a further window on that Mac.
  const world = simulate({ latency });
  const [one, other] = [await world.open(), await world.open()];
  await world.pass(3000);
  /** What stands before the person on either, in composers and in notices beside them. */
  const inSight = () =>
    [one, other]
      .map(({ store }) => `${store.snapshot().drafts[chat]}|${store.snapshot().faults[chat]}`)
      .join("|");
  // The world's own open goes along in the spread. The tests rename it openWindow, because this
  // function already has the name.
  return { ...world, one, other, inSight };
}

test("a draft is gone on with on another Mac, and leaves both when it is sent", async () => {
  const { one, other, pass } = await open(200);
  const quote = { id: "1", text: "早报" };
  one.store.draft(chat, "明天几点");
  await pass(1700); // the words alone are on their way
  one.store.reply(chat, quote);
  await pass(9000);
  expect(other.store.snapshot()).toMatchObject({
    drafts: { [chat]: "明天几点" },
    replying: { [chat]: quote },
  });
  other.store.draft(chat, "后天几点");
  // Goes in steps of 50 ms and stops as soon as the words arrive, so that the message is sent
  // right after the first Mac has taken them over. After 9 seconds it gives up and the next check
  // fails.
  for (let ms = 0; ms < 9000 && one.store.snapshot().drafts[chat] !== "后天几点"; ms += 50) await pass(50);
  expect(one.store.snapshot().drafts[chat]).toBe("后天几点");
  other.store.draft(chat, "");
  void other.store.send(chat, "后天几点", { quote });
  await pass(20_000);
  for (const { store } of [one, other]) {
    const { drafts, replying, faults } = store.snapshot();
    // The draft must be an empty string on both, while a fault may be either empty or absent.
    expect([drafts[chat], replying[chat], faults[chat] ?? ""]).toEqual(["", undefined, ""]);
  }
});

test("the drafts of two Macs stay in sight, whenever they were begun", async () => {
  // Eight starts, from 0 to 4900 ms, with four gaps each make 32 runs, every one in a new world.
  for (let before = 0; before < 5000; before += 700)
    for (const apart of [0, 100, 1000, 3000]) {
      const { one, other, pass, inSight, open: openWindow } = await open();
      await openWindow({ storage: one.storage, quiet: true });
      await pass(before);
      one.store.draft(chat, "先写的");
      await pass(apart);
      // The second Mac writes on after whatever it sees. If the first draft has arrived, the two
      // become one text; if not, only the new words are set, and both drafts must still be found
      // somewhere.
      other.store.draft(chat, `${other.store.snapshot().drafts[chat] ?? ""}后写的`);
      await pass(30_000);
      // The two times are compared with themselves only so that a failure shows at which timing it
      // happened.
      expect([inSight(), before, apart]).toEqual([
        expect.stringMatching(/先写的.*后写的|后写的.*先写的/),
        before,
        apart,
      ]);
    }
});

// The second value is what the other Mac still has in its composer after its step. An empty one
// means that it has sent the words.
test.each([
  ["writes before", "另一句"],
  ["writes after", "另一句"],
  ["sends a message before", ""],
  ["sends a message after", ""],
])("what is written without a link stays in sight though another Mac %s", async (order, left) => {
  const { one, other, pass, inSight } = await open();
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
  // In the "before" rows the steps are reversed, so the other Mac acts first and the one without a
  // link writes a minute later.
  for (const step of order.endsWith("after") ? steps : steps.reverse()) {
    step();
    await pass(60_000);
  }
  await one.setLink({ phase: "ready" });
  await pass(30_000);
  expect(inSight()).toContain("隧道里写的");
  // When the other Mac has sent its words, its composer is free, and the draft from the tunnel
  // must arrive there.
  if (!left) return expect(other.store.snapshot().drafts[chat]).toBe("隧道里写的");
  expect(inSight()).toContain(left);
  // Either text may have ended up in this composer. Whichever it is gets sent, and the other one
  // must still be in sight afterwards.
  const sent = one.store.snapshot().drafts[chat]!;
  one.store.draft(chat, "");
  void one.store.send(chat, sent);
  await pass(20_000);
  expect(inSight()).toContain(sent === left ? "隧道里写的" : left);
});

test("what was written on two Macs without a link stays in sight though both are back at once", async () => {
  const { one, other, pass, inSight } = await open(300);
  await Promise.all([one, other].map(({ setLink }) => setLink({ phase: "offline" })));
  one.store.draft(chat, "在路上");
  other.store.draft(chat, "到家了");
  await pass(10_000);
  await Promise.all([one, other].map(({ setLink }) => setLink({ phase: "ready" })));
  await pass(30_000);
  other.store.draft(chat, "到家了，明天见");
  await pass(30_000);
  // The first Mac is listed first, so its words must come before the later ones of the second.
  expect(inSight()).toMatch(/在路上.*到家了，明天见/);
});

test("a draft of another Mac that was sent from here stays gone, however many windows are open", async () => {
  for (let before = 0; before < 5000; before += 700) {
    const { one, other, pass, open: openWindow } = await open();
    const own = await openWindow({ storage: one.storage, quiet: true });
    await pass(before);
    other.store.draft(chat, "明天几点");
    for (let ms = 0; ms < 9000 && !one.store.snapshot().drafts[chat]; ms += 50) await pass(50);
    await pass(300);
    // Starts at 0, 1400, 2800 and 4200 ms send from the first window, those at 700, 2100, 3500 and
    // 4900 ms from the second.
    const sends = before % 1400 ? own : one;
    sends.store.draft(chat, "");
    void sends.store.send(chat, "明天几点");
    // Opens right after the sending, from the same storage, and must not bring the draft back
    // either.
    const late = await openWindow({ storage: one.storage, quiet: true });
    await pass(20_000);
    expect([one, own, late, other].map(({ store }) => store.snapshot().drafts[chat] ?? "")).toEqual([
      "",
      "",
      "",
      "",
    ]);
  }
});

test("who goes on in another window takes no other Mac's draft away at the next start", async () => {
  const { one, other, pass, open: openWindow } = await open();
  const own = await openWindow({ storage: one.storage, quiet: true });
  for (const { setLink } of [one, own]) await setLink({ phase: "offline" });
  one.store.draft(chat, "在路上");
  other.store.draft(chat, "到家了");
  await pass(9000);
  for (const { setLink } of [one, own]) await setLink({ phase: "ready" });
  await pass(9000);
  own.store.draft(chat, "在路上，快到了");
  await pass(9000);
  // With both windows closed, the next one on this Mac has only the storage and the gateway to
  // learn the draft from.
  for (const { close } of [one, own]) close();
  const next = await openWindow({ storage: one.storage });
  await pass(30_000);
  expect([next, other].map(({ store }) => store.snapshot().drafts[chat])).toEqual([
    "在路上，快到了",
    "到家了",
  ]);
});
