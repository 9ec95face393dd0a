/*
 * Pins the clock's format and the paragraphs and heading of a written transcript, including the
 * sentence that stands in for an empty one.
 */
import { expect, test } from "vitest";
import { meetingClock, meetingMarkdown } from "./meeting.ts";
import type { MeetingLine } from "./records.ts";

test("a clock shows hours once there are some", () => {
  expect([-5, 0, 61_000, 3_600_000].map(meetingClock)).toEqual(["00:00", "00:00", "01:01", "1:00:00"]);
});

test("what one side says in a row is one paragraph, until it pauses or somebody else speaks", () => {
  const said = (who: "me" | "them", seconds: number): MeetingLine => ({
    who,
    text: `${who}${seconds} `,
    at: seconds * 1000,
  });
  // Built from local parts, as the transcript prints local time, so the expected text holds in any
  // time zone.
  const startedAt = new Date(2026, 0, 5, 9, 3).getTime();
  const written = (lines: MeetingLine[]) =>
    meetingMarkdown({ id: "a", title: "周会", startedAt, endedAt: startedAt + 90_000, lines, by: "user" });
  // Gaps of 20 and 29 seconds join; 49 to 79 is exactly 30 and starts anew. The 90 seconds round
  // to 2 minutes.
  expect(written([said("me", 0), said("me", 20), said("me", 49), said("me", 79)])).toBe(
    "# 周会\n\n2026年1月5日 09:03 · 2 分钟 · 「我」是麦克风录到的，「对方」是电脑里播放的声音（会上其他人）。文字是语音识别出来的，可能有错字。\n\n**我** [00:00] me0 me20 me49 \n\n**我** [01:19] me79 \n",
  );
  expect(
    written([said("me", 0), said("them", 10), said("me", 20), said("me", 45)]).match(/^\*\*/gm),
  ).toHaveLength(3);
  expect(written([])).toContain("（没有识别出说话的内容）");
});
