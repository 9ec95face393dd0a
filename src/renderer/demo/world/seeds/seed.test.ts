/*
 * Runs the seeded sessions through the app's own parser and checks the lines that come out, so the
 * tests cover the seeds and the reading of them together. Most checks compare the order of line
 * roles, which means that adding or moving a seeded message calls for a change here too.
 */
import { expect, test } from "vitest";
import { parseHistory } from "../../../app/model/history.ts";
import type { ChatLine } from "../../../app/model/lines.ts";
import { mergeRoom, roomsFrom } from "../../../app/model/rooms.ts";
import { demoPages } from "./pages.ts";
import { seed } from "./seed.ts";

/**
 * Noon on 27 November 2026 in Tokyo; months count from 0, so 10 is November. The reminder in the
 * main chat, due on the 28th, is then really for tomorrow.
 */
const now = Date.UTC(2026, 10, 27, 3);

function linesOf(bot: string, scene = "chat"): ChatLine[] {
  const { sessions } = seed(scene, now);
  return parseHistory(bot, sessions.get(`agent:${bot}:main`)?.messages ?? [], false, now);
}

const roles = (lines: ChatLine[]) => lines.map(({ role }) => role).join(" ");

/**
 * The type guard narrows the lines to one role, so that fields such as `answer` or `files` can be
 * read without a cast.
 */
const only = <R extends ChatLine["role"]>(lines: ChatLine[], role: R) =>
  lines.filter((line): line is Extract<ChatLine, { role: R }> => line.role === role);

test("the main Bot's chat shows what a conversation can hold", () => {
  const lines = linesOf("main");
  // The two tool calls of one message come out as separate lines: the web search as steps, the
  // call to the phone as device.
  expect(roles(lines)).toBe(
    "bot user steps device bot user bot ask user bot bot user user bot bot bot user bot user bot user bot",
  );
  expect(only(lines, "ask")[0]?.answer).toBe("周二 15:00–16:00");
  expect(only(lines, "device")[0]?.use.state).toBe("ok");
  const handed = only(lines, "bot").filter(({ files }) => files.length > 0);
  // A message whose text is just the name of its file ends up with no text; the one with three
  // files keeps its sentence.
  expect(handed.map(({ text, files }) => [text !== "", files.length])).toEqual([
    [false, 1],
    [false, 1],
    [true, 3],
  ]);
  const users = only(lines, "user");
  expect(users.filter(({ quote }) => quote)).toHaveLength(1);
  expect(users.find(({ inbound }) => inbound)?.inbound).toHaveLength(4);
  // The reaction is written at the end of the Bot's reply but lands on the person's message before
  // it.
  expect(users.at(-1)?.reaction).toBe("❤️");
});

test("the gallery shows a card of every kind", () => {
  const lines = linesOf("gallery");
  const kinds = new Set(only(lines, "card").map(({ card }) => card.kind));
  expect([...kinds].sort()).toEqual(
    (
      "bot buy chart connect draft event finance link listing mcp order page portfolio posts publish quotes " +
      "reservation routine secret secure shipment skill suggest takeover task tickets weather"
    ).split(" "),
  );
  expect(only(lines, "ask").map(({ answer }) => answer)).toEqual(["周三 16:00", "天气、日程"]);
  expect(only(lines, "form")).toMatchObject([{ answered: true }]);
  const shown = only(lines, "card").flatMap(({ card }) => (card.kind === "page" ? card.page : []));
  const known = demoPages(now).map(({ id }) => id);
  // Compares with an empty list, so that a failure shows the unknown ids.
  expect(shown.filter((page) => !known.includes(page))).toEqual([]);
});

test("a routine's answer names its routine", () => {
  expect(only(linesOf("digest"), "bot").map(({ routine }) => routine)).toEqual([undefined, "r1"]);
});

test.each([
  ["template", "bot"],
  ["form", "user bot form"],
  ["sessions", "user sessions turn turn turn"],
  ["ask", "user bot ask"],
])("scene %s ends with %s", (scene, end) => {
  expect(roles(linesOf("main", scene))).toMatch(new RegExp(` ${end}$`));
});

test("the room reads as one conversation", () => {
  const { sessions } = seed("chat", now);
  const [room] = roomsFrom([...sessions.values()]);
  expect(room).toMatchObject({ name: "周会小组", members: ["main", "analyst", "digest"] });
  const parts = (room?.members ?? []).map((member) => {
    const messages = sessions.get(`agent:${member}:group-${room?.gid}`)?.messages ?? [];
    return { member, lines: parseHistory(member, messages, false, now) };
  });
  // The opening question stands in all three sessions but comes out once.
  const lines = mergeRoom(parts);
  expect(lines.map((line) => ("speaker" in line ? line.speaker : "user"))).toEqual([
    "user",
    "main",
    "digest",
    "analyst",
    "user",
    "analyst",
    "main",
    "user",
    "analyst",
    "analyst",
  ]);
});
