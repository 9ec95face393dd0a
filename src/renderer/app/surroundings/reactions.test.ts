import { expect, test } from "vitest";
import { heldClock } from "../../demo/world/held-clock.ts";
import { emojis, searchEmoji } from "../model/emojis.ts";
import { createReactions, type ReactionSummary, reactionKey, summariesOf, withMine } from "./reactions.ts";
import { memoryStorage } from "./surroundings.ts";

const me = { id: "device-1", label: "我的 Mac" };
const writer = { id: "agent:writer", label: "小写" };
const summary = (emoji: string, ...identities: ReactionSummary["identities"]): ReactionSummary => ({
  emoji,
  count: identities.length,
  identities,
});

function setUp(kept: Record<string, unknown> = {}) {
  const storage = memoryStorage();
  for (const [key, value] of Object.entries(kept)) storage.setItem(key, JSON.stringify(value));
  const clock = heldClock(0);
  return { storage, clock, reactions: createReactions({ storage, clock }, storage) };
}

test("a line shows who reacted, and what the transcript told only until more is known", () => {
  const { reactions } = setUp({ "halvex.reactions": { "a|old": ["🎉"] } });
  const fallback = { emoji: "👍", mine: false };
  expect(reactions.groups("a|1", fallback)).toEqual([{ emoji: "👍", count: 1, mine: false, names: ["Bot"] }]);
  expect(reactions.groups("a|old", fallback)).toEqual([{ emoji: "🎉", count: 1, mine: true, names: ["你"] }]);
  expect([reactions.mineOf("a|1", "👍"), reactions.mineOf("a|old", "👍")]).toEqual(["👍", "🎉"]);

  const list = [summary("👀", writer), summary("👍", { id: "agent:b" }, me)];
  reactions.put("a|old", list);
  expect(reactions.groups("a|old", fallback)).toEqual([
    { emoji: "👀", count: 1, mine: false, names: ["小写"] },
    { emoji: "👍", count: 2, mine: true, names: ["b", "你"] },
  ]);
  expect(reactions.mineOf("a|old")).toBe("👍");
  reactions.put("a|old", []);
  expect([reactions.mineOf("a|old", "👍"), reactions.groups("a|old", fallback)]).toEqual([undefined, []]);
});

test("the person has one emoji on a line", () => {
  const list = [summary("👀", writer, me), summary("👍", me)];
  const mine = { id: "me", label: "你" };
  expect(withMine(list, "👀")).toEqual([summary("👀", writer, mine)]);
  expect(withMine(list, "🎉")).toEqual([summary("👀", writer), summary("🎉", mine)]);
  expect(withMine(list)).toEqual([summary("👀", writer)]);
});

test("a reloaded chat keeps in mind what was taken away", () => {
  const { storage, clock, reactions } = setUp();
  const key = (line: string, chat = "a") => reactionKey(chat, line);
  reactions.put(key("1"), []);
  reactions.put(key("2"), [summary("👍", me)]);
  reactions.put(key("1", "ab"), [summary("👍", me)]);
  const loaded = { 3: [summary("🎉", writer)], 4: [] };
  reactions.putChat("a", loaded);
  let changes = 0;
  reactions.subscribe(() => changes++);
  reactions.putChat("a", structuredClone(loaded));
  expect(changes).toBe(0);
  expect(storage.getItem("halvex.reactions.native")).toBeNull();
  clock.pass(400);
  expect(JSON.parse(storage.getItem("halvex.reactions.native")!)).toEqual({
    "a|1": [],
    "ab|1": [summary("👍", me)],
    "a|3": [summary("🎉", writer)],
  });
});

test("an emoji that just grew pops for two seconds", () => {
  const { clock, reactions } = setUp();
  reactions.put("a|1", [summary("👍", writer)]);
  reactions.put("a|1", [summary("👍", writer), summary("🎉", me)], true);
  const landed = () => ["👍", "🎉"].map((emoji) => reactions.justLanded("a|1", emoji));
  expect(landed()).toEqual([false, true]);
  clock.pass(2000);
  expect(landed()).toEqual([false, false]);
});

test("the bar offers pinned, then recent, then usual emojis", () => {
  const { reactions } = setUp({ "halvex.reactions.recent": ["🐢", 7], "halvex.reactions.pinned": "x" });
  expect(reactions.barEmojis()).toEqual(["🐢", "👍", "👎", "\u2764\uFE0F", "😂"]);
  reactions.remember("👍");
  reactions.togglePin("🚀");
  expect(reactions.barEmojis()).toEqual(["🚀", "👍", "🐢", "👎", "\u2764\uFE0F"]);
  reactions.togglePin("🚀");
  for (const { emoji } of emojis.slice(0, 65)) reactions.togglePin(emoji);
  expect(reactions.pinnedList()).toHaveLength(64);
  expect(reactions.pinnedList()).not.toContain(emojis[0]!.emoji);
});

test("emojis are found by word", () => {
  const counts: Record<string, number> = {};
  for (const { group } of emojis) counts[group] = (counts[group] ?? 0) + 1;
  expect(counts).toEqual({ 表情: 43, 手势: 19, 爱心: 12, 物品: 39, 符号: 18 });
  expect(new Set(emojis.map(({ emoji }) => emoji)).size).toBe(131);
  expect(emojis.every(({ words }) => words !== "")).toBe(true);
  expect(searchEmoji(" ")).toHaveLength(131);
  expect(searchEmoji("Heart").map(({ group }) => group)).toEqual(["表情", "手势", ...Array(11).fill("爱心")]);
  expect(searchEmoji("撒花")).toEqual([{ emoji: "🎉", words: "庆祝 撒花 party tada", group: "物品" }]);
  expect(searchEmoji("🎉")).toHaveLength(1);
});

test("whoever reacts lays no words over the chat, and buries no line", () => {
  const kept = (emoji: string) => summariesOf([{ emoji }]).length === 1;
  const real = ["👩🏻‍❤️‍💋‍👨🏻", "🏴󠁧󠁢󠁥󠁮󠁧󠁿", "🇨🇳", "1️⃣", "ℹ️", "‼️", "❤", ...emojis.map(({ emoji }) => emoji)];
  expect(real.filter((emoji) => !kept(emoji))).toEqual([]);
  expect(["已经同意转账", "👍同意", "12", "\u200d", "👍".repeat(30)].filter(kept)).toEqual([]);
  expect(summariesOf(Array(1000).fill({ emoji: "👍" })).length).toBeLessThan(100);
});
