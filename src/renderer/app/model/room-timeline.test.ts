/*
 * Checks that a timeline fed step by step shows the same lines as `mergeRoom` does when given
 * everything at once. `talk` makes up a room with gaps, late copies and repeated words. A timeline
 * remembers its earlier calls, so the order of the reads within a test matters.
 */
import { expect, test } from "vitest";
import type { ChatLine } from "./lines.ts";
import { createTimeline } from "./room-timeline.ts";
import { askedAtOnce, mergeRoom, type RoomPart } from "./rooms.ts";

const minute = 60_000;
const uuid = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;

/** What three members have of so many questions, of which each reaches some of them, some of them late. */
function talk(questions: number): RoomPart[] {
  return ["anna", "li", "mo"].map((member, place) => ({
    member,
    lines: Array.from({ length: questions }, (_, number): ChatLine[] => {
      // Starts at one minute, since a time of 0 would count as none.
      const at = (number + 1) * minute;
      const late = number % 7 === 3 && place === 2 ? 20_000 : 0;
      // Every fifth question has no nonce and every third has the same words, so neither is enough
      // to tell all the copies apart.
      const nonce = number % 5 === 0 ? undefined : `${uuid(number)}-${member}`;
      const text = number % 3 === 0 ? "继续" : `第 ${number} 件事`;
      const asked: ChatLine = { id: `${number}`, role: "user", text, files: [], at: at + late, nonce };
      const said: ChatLine = {
        id: `${number}-a`,
        role: "bot",
        text: `好 ${number}`,
        files: [],
        at: at + 30_000,
      };
      // Question 4 skips anna (4 % 4 is 0) and li answers it (4 % 3 is 1). Question 0 skips the
      // very member who would answer, so it gets no answer.
      return number % 4 === place ? [] : number % 3 === place ? [asked, said] : [asked];
    }).flat(),
  }));
}

test("a room that is read on, forwards and back, reads as it does at once", () => {
  const all = talk(60);
  const read = createTimeline();
  const ids = (lines: readonly ChatLine[]) => lines.map(({ id }) => id);
  let before: ChatLine[] = [];
  // Minutes, with both ends left out: the first window holds just the answer to question 39, at
  // 40:30. The later ones repeat, reach back and reach forward.
  for (const [from, to] of [
    [40, 41],
    [40, 45],
    [40, 45],
    [20, 45],
    [20, 58],
    [0, 60],
  ]) {
    const parts = all.map(({ member, lines }) => ({
      member,
      lines: lines.filter(({ at = 0 }) => at > from! * minute && at < to! * minute),
    }));
    const { lines } = read(parts, before);
    expect(ids(lines)).toEqual(ids(mergeRoom(askedAtOnce(parts))));
    // Reading the same again must give the very same list, not an equal one.
    expect(read(parts, lines).lines).toBe(lines);
    before = lines;
  }
  const late = all[2]!.lines.find((line) => line.role === "user" && line.id === "9");
  expect(read(all, before).copyOf(late as never)?.id).toBe("9");
});

test("no words that a guest sends under the id of another's message take its place or hide behind it", () => {
  const asked = (member: string, text: string, at: number): ChatLine => ({
    id: `${member}${at}`,
    role: "user",
    text,
    files: [],
    at,
    nonce: `${uuid(1)}-${member}`,
  });
  const own = { member: "li", lines: [asked("li", "先别发", minute)] };
  const read = createTimeline();
  const { lines } = read([{ member: "anna", lines: [] }, own], []);
  // One millisecond and then eight minutes after li's message, both read by the same timeline.
  for (const at of [minute + 1, 9 * minute]) {
    const parts = [{ member: "anna", lines: [asked("anna", "发出去", at)] }, own];
    const ids = ["li60000", `anna${at}`];
    expect(mergeRoom(askedAtOnce(parts)).map(({ id }) => id)).toEqual(ids);
    const now = read(parts, lines);
    expect(now.lines.map(({ id }) => id)).toEqual(ids);
    expect(now.copyOf(own.lines[0] as never)?.id).toBe(ids[0]);
  }
});
