/*
 * Checks how search results of the gateway become hits: which chat each belongs to, which are left
 * out, when two count as one, and what remains of a snippet. The tests go through find, which
 * fills in a valid result around the fields that a case is about.
 */
import { expect, test } from "vitest";
import type { ThreadInfo } from "../../app/store/state.ts";
import { hitsOf } from "./hits.ts";

const known = new Set(["a", "b", "room:g1"]);
const task = "agent:a:subagent:1";
/**
 * An empty entry is enough: the key makes the thread known, and without a room its messages belong
 * to the Bot in the session key.
 */
const threads = { [task]: {} as ThreadInfo };

/**
 * Given fields override the defaults, even with undefined, which is how a case takes the message
 * id away. Ids follow the position: m0, m1 and so on.
 */
const find = (...results: object[]) =>
  hitsOf(
    results.map((result, index) => ({
      sessionKey: "agent:a:main",
      messageId: `m${index}`,
      role: "assistant",
      snippet: "周会",
      timestamp: 5,
      ...result,
    })),
    (chat) => known.has(chat),
    threads,
  );

test("a message is found in its chat, its room or its thread", () => {
  expect(
    find({}, { sessionKey: "agent:b:group-g1", role: "user" }, { sessionKey: task, timestamp: "x" }),
  ).toEqual([
    { chat: "a", from: "a", line: "m0", role: "assistant", at: 5, snippet: "周会" },
    { chat: "room:g1", from: "b", line: "m1", role: "user", at: 5, snippet: "周会" },
    { chat: "a", from: "a", thread: task, line: "m2", role: "assistant", at: 0, snippet: "周会" },
  ]);
});

test.each<[string, object]>([
  ["an unknown Bot", { sessionKey: "agent:gone:main" }],
  ["an unknown thread", { sessionKey: "agent:a:subagent:2" }],
  ["a routine's session", { sessionKey: "agent:a:cron:1" }],
  ["a note to the Bot", { role: "user", snippet: " … [reaction: 👍 id=1]" }],
  ["a heartbeat", { role: "user", snippet: "HEARTBEAT" }],
  ["a file alone", { snippet: "MEDIA:/tmp/a.png" }],
  ["a result without its message", { messageId: undefined }],
])("%s is left out", (_, result) => {
  expect(find(result)).toEqual([]);
});

test("what a person wrote in a room counts once, whichever member's session holds it", () => {
  const said = { role: "user", snippet: "周会 改到周三" };
  // The ids m0 and m1 differ, but in a room a person's words are compared by chat and text, so one
  // hit is left.
  expect(
    find({ ...said, sessionKey: "agent:a:group-g1" }, { ...said, sessionKey: "agent:b:group-g1" }),
  ).toHaveLength(1);
  // Outside a room the line id decides, so the same words said twice stay two hits.
  expect(find(said, said)).toHaveLength(2);
});

// In the second case the front link shrinks to 纪要, then the final ellipsis goes, and last the open
// bracket before 周会安.
test.each([
  ["… 见 **周会** [纪要](https://a.b/c), 找 [阿衡](halvexbot://b…", "见 周会 纪要, 找 阿衡"],
  ["…纪要](https://a.b/c) 和 [周会安…", "纪要 和 周会安"],
  ["…b/c?d=1) 周会改到 3/4，见 https://a.b/…", "周会改到 3/4，见"],
  ["…MEDIA:/tmp/图.png\n结果出来了", "结果出来了"],
  ["…tmp/图.png 结果出来了 MEDIA:/tmp/my 表.csv", "结果出来了"],
  ["MEDIA:/tmp/图.png 结果出来了 MEDIA:/tmp/未…", "结果出来了"],
  ["周会 [1] 好", "周会 [1] 好"],
  ["… | 大小 | |--|:-:| | my_file.txt | -3 | 若 a > b", "大小 my_file.txt -3 若 a > b"],
])("a snippet loses its marks and what was cut in half: %s", (snippet, words) => {
  expect(find({ snippet })[0]?.snippet).toBe(words);
});
