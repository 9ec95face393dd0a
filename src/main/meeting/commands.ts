import { botOf, type Executor, Failure } from "../../shared/calls.ts";
import { meetingClock, minutesOf, speakerOf } from "../../shared/meeting.ts";
import { filled, worded } from "../../shared/read.ts";
import type { MeetingLine, MeetingState } from "../../shared/records.ts";
import { bounded } from "../exec/bounded.ts";
import type { Meetings } from "./meeting.ts";

const whole = (value: unknown, least: number, most: number, usual: number) =>
  Math.floor(bounded(value, least, most, usual));

const iso = (time: number) => new Date(time).toISOString();

/** Lines as a Bot reads them, from the one of this index on. */
const spoken = (lines: MeetingLine[], from: number, limit: number) =>
  lines.slice(from, from + limit).map(({ who, text, at }, index) => ({
    index: from + index,
    who: speakerOf(who),
    time: meetingClock(at),
    text,
  }));

function page(lines: MeetingLine[], from: unknown, limit: number) {
  const start = whole(from, 0, lines.length, 0);
  const shown = spoken(lines, start, limit);
  const next = start + shown.length;
  return { lines: shown, next, more: next < lines.length };
}

const recentLines = 40;

/** So long a Bot waits to hear whether a recording has really begun. */
const patience = 4000;

type Command = "status" | "lines" | "list" | "read" | "start" | "stop";

export function checkRecorder({ meetingAvailable }: Meetings): void {
  if (!meetingAvailable())
    throw new Failure("UNAVAILABLE", "这台电脑上的 Halvex Bot 没有会议记录功能（只有 Mac 版有）");
}

/** What Bots may ask of the meetings on this computer. */
export function meetingCommands(
  meetings: Meetings,
  now: () => number,
): Record<`meeting.${Command}`, Executor> {
  const { meetingState, meetingList } = meetings;

  function live({ id, title, status, startedAt, mic, system, lines }: MeetingState) {
    return {
      recording: true,
      id,
      title,
      status,
      startedAt: iso(startedAt),
      minutes: Math.max(0, Math.round((now() - startedAt) / 60_000)),
      microphone: mic,
      computerAudio: system,
      lineCount: lines.length,
      recent: spoken(lines, Math.max(0, lines.length - recentLines), recentLines),
      next: "Use meeting.lines with from to read new lines as the meeting goes on.",
    };
  }

  const summaries = async (most: number) =>
    (await meetingList()).slice(0, most).map(({ id, title, startedAt, endedAt, count, preview }) => ({
      id,
      title,
      startedAt: iso(startedAt),
      minutes: minutesOf({ startedAt, endedAt }),
      lines: count,
      preview,
    }));

  const where =
    (run: Executor): Executor =>
    (...call) => {
      checkRecorder(meetings);
      return run(...call);
    };

  return {
    "meeting.status": where(async () => {
      const state = meetingState();
      if (state && !state.over) return live(state);
      const recent = (await summaries(5)).map(({ preview: _, ...meeting }) => meeting);
      return { recording: false, recent };
    }),
    "meeting.lines": where(({ from, limit }) => {
      const state = meetingState();
      if (!state)
        throw new Failure("NO_MEETING", "现在没有在记的会议。记过的会议用 meeting.list 和 meeting.read 看");
      const { title, lines, partial, over = false } = state;
      const speaking = filled({ [speakerOf("me")]: partial.me, [speakerOf("them")]: partial.them });
      return { recording: !over, title, ...page(lines, from, whole(limit, 1, 500, 200)), speaking };
    }),
    "meeting.list": where(async ({ limit }) => ({ meetings: await summaries(whole(limit, 1, 50, 20)) })),
    "meeting.read": where(({ id, from, limit }) => {
      const record = meetings.meetingRecord(worded(id));
      if (!record) throw new Failure("NO_MEETING", "没有这次会议的记录，id 用 meeting.list 里的");
      const { title, startedAt, lines } = record;
      const about = { id: record.id, title, startedAt: iso(startedAt), minutes: minutesOf(record) };
      return { ...about, ...page(lines, from, whole(limit, 1, 800, 400)) };
    }),
    "meeting.start": where(async ({ title }, sessionKey, unasked) => {
      const running = meetingState();
      if (running && !running.over)
        return { recording: true, already: true, id: running.id, title: running.title };
      if (unasked) throw new Failure("UNAVAILABLE", "刚才在记的会议正好结束了，所以还没有开始记");
      const bot = botOf(sessionKey) || undefined;
      const begun = await meetings.startMeeting({ title: worded(title), bot, by: "bot" });
      const state = begun.over ? begun : await meetings.meetingBegun(patience);
      if (!state || state.over) {
        const reason = state?.error ?? "录音的程序马上就停了";
        const next = "问用户——把原因告诉他，不要说已经在录";
        throw new Failure("UNAVAILABLE", `没有开始录音：${reason}\n下一步：${next}`);
      }
      const { id, status, asking } = state;
      if (status === "starting")
        return {
          recording: false,
          starting: true,
          id,
          title: state.title,
          next: asking
            ? `Nothing is recorded yet: the user's Mac is asking for permission (${asking}). Ask the user to allow it there, then check with meeting.status.`
            : "Nothing is recorded yet: the recorder is still getting ready. Check with meeting.status before you say that it records.",
        };
      return {
        recording: true,
        id,
        title: state.title,
        next: "Recording has started on the user's Mac. Read along with meeting.lines; when the user says the meeting is over, call meeting.stop, then read it with meeting.read.",
      };
    }),
    "meeting.stop": where(async () => {
      if (!meetingState()) return { recording: false, stopped: false };
      const record = await meetings.stopMeeting();
      if (!record) throw new Failure("NO_MEETING", "这次没有录到内容");
      return {
        stopped: true,
        id: record.id,
        title: record.title,
        minutes: minutesOf(record),
        lines: record.lines.length,
        next: "Read it with meeting.read, then write the notes.",
      };
    }),
  };
}
