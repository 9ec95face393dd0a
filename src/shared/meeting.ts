import { cut } from "./read.ts";
import type { MeetingRecord, MeetingSummary } from "./records.ts";
import { two, when } from "./times.ts";

/** How long something has lasted, as a clock shows it. */
export function meetingClock(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const rest = `${two(minutes)}:${two(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}

export const minutesOf = ({ startedAt, endedAt }: Pick<MeetingRecord, "startedAt" | "endedAt">): number =>
  Math.max(1, Math.round((endedAt - startedAt) / 60_000));

export const speakerOf = (who: "me" | "them"): string => (who === "me" ? "我" : "对方");

/** What a list of meetings shows of one. */
export const summaryOf = ({ by: _, lines, ...meeting }: MeetingRecord): MeetingSummary => ({
  ...meeting,
  count: lines.length,
  preview: cut(
    lines
      .slice(0, 3)
      .map(({ text }) => text)
      .join(" "),
    120,
  ),
});

/** A pause of that length begins a new paragraph. */
const pause = 30_000;

/** The transcript as a document, local times included. */
export function meetingMarkdown({ title, startedAt, endedAt, lines }: MeetingRecord): string {
  const paragraphs: string[] = [];
  for (const [index, { who, text, at }] of lines.entries()) {
    const last = lines[index - 1];
    if (last?.who === who && at - last.at < pause) paragraphs[paragraphs.length - 1] += text;
    else paragraphs.push(`**${speakerOf(who)}** [${meetingClock(at)}] ${text}`);
  }
  const day = `${new Date(startedAt).getFullYear()}年${when(startedAt)}`;
  const about = `${day} · ${minutesOf({ startedAt, endedAt })} 分钟 · 「我」是麦克风录到的，「对方」是电脑里播放的声音（会上其他人）。文字是语音识别出来的，可能有错字。`;
  const body = paragraphs.length > 0 ? paragraphs : ["（没有识别出说话的内容）"];
  return `${[`# ${title}`, about, ...body].join("\n\n")}\n`;
}
