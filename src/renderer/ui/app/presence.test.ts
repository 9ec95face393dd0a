/*
 * Drives `reportPresence` with a simulated clock and seat and reads the chats it reported, where
 * an empty one means that nobody is looking. `silent` marks how many reports there were before the
 * person came back, so later checks look at what was added.
 */
import { expect, test } from "vitest";
import { simulate } from "../../app/store/testing.ts";
import { reportPresence } from "./presence.ts";

test("tells which chat the person looks at, and that they have left it", async () => {
  const { open, pass } = simulate();
  const { store, asked, seat, setLink } = await open();
  await pass(1000);
  const page = new EventTarget();
  const happen = (name: string) => page.dispatchEvent(new Event(name));
  store.select("digest");
  const end = reportPresence(store, page);
  const chats = () => asked("halvex.presence.report").map(({ chat }) => chat);
  expect(asked("halvex.presence.report")).toEqual([
    { device: expect.stringMatching(/^mac-[\da-f]{20}$/), chat: "digest", viewing: true },
  ]);

  // Looked at without a touch, for two minutes.
  await pass(60_000);
  // The first report comes at once, then one at 20, 40 and 60 seconds: four.
  expect(chats()).toEqual(Array(4).fill("digest"));
  await pass(80_000);
  // The beat at 120 seconds finds the person idle and says so; the one at 140 has nothing to add.
  expect(chats().slice(-2)).toEqual(["digest", ""]);
  const silent = chats().length;
  await pass(60_000);
  expect(chats()).toHaveLength(silent);
  happen("pointermove");
  happen("pointermove");
  // The first movement ends the idle time and reports; the second follows at once and does not.
  expect(chats().slice(silent)).toEqual(["digest"]);

  store.select("main");
  // A change of chat leaves the old one before it names the new one.
  expect(chats().slice(silent + 1)).toEqual(["", "main"]);
  seat.focused = false;
  happen("blur");
  happen("blur");
  expect(chats().slice(silent + 3)).toEqual([""]);
  seat.focused = true;
  happen("focus");
  await setLink({ phase: "offline" });
  const before = chats().length;
  await pass(60_000);
  // Going offline stopped the beat, so a minute adds no report.
  expect(chats()).toHaveLength(before);
  await setLink({ phase: "ready" });
  expect(chats().at(-1)).toBe("main");
  end();
  expect(chats().at(-1)).toBe("");
});
