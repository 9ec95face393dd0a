import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import type { Handlers } from "../../shared/channels.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { number, type Raw, string, text } from "../../shared/read.ts";
import type { MeetingRecord, MeetingState } from "../../shared/records.ts";
import { dayText, when } from "../../shared/times.ts";
import { oneLine } from "../../shared/visible.ts";
import { hearLines } from "../lines.ts";
import { lineOf, type MeetingRecords, openRecords } from "./records.ts";

interface MeetingSetting {
  platform: string;
  data: string;
  /** The program that hears and writes down both sides. */
  recorder: string;
  /** What it is started with; nothing but in a development run. */
  args?: string[];
  /** Hears all that it writes. */
  log?(text: string): void;
  clock: Clock;
}

interface StartOptions {
  title?: string;
  bot?: string;
  by?: MeetingRecord["by"];
}

export interface Meetings extends Omit<MeetingRecords, "note" | "save" | "remove" | "waiting"> {
  meetingAvailable(): boolean;
  /** Begins to record, or answers what is being recorded. */
  startMeeting(options?: StartOptions): Promise<MeetingState>;
  /** What has become of the recording that was just begun once it hears, has ended, or so long has passed. */
  meetingBegun(ms: number): Promise<MeetingState | null>;
  /** Ends the recording and answers its record, if there was anything. Fails when it can't be saved. */
  stopMeeting(): Promise<MeetingRecord | null>;
  meetingState(): MeetingState | null;
  /** This Bot itself began what is being recorded. */
  isBotsOwn(bot: string): boolean;
  deleteMeeting(id: string): void;
  onMeetingChange(listener: (state: MeetingState | null) => void): void;
  /** Saves what was heard and lets go of the recorder, for the application ends. */
  stopMeetingNow(): void;
  readonly handlers: Pick<
    Handlers,
    "meeting" | "meetingStart" | "meetingStop" | "meetings" | "meetingRecord" | "meetingDelete"
  >;
}

interface Recording {
  state: MeetingState;
  by: MeetingRecord["by"];
  /** None where an earlier run of the application recorded. */
  recorder?: ChildProcess;
  /** Whether the recorder ended well. */
  closed: Promise<boolean>;
  /** It hears, or has ended. */
  begun?: Promise<unknown>;
  /** When it was over; what can't be saved at once doesn't grow longer. */
  endedAt?: number;
  /** Somebody gets the record. Until then it stays in sight. */
  claimed?: boolean;
  /** Somebody has ended it. */
  stopped?: boolean;
  /** Why it ended though nobody had. */
  why?: string;
  /** Its Bot has the record already, though that isn't saved yet. */
  handedOver?: boolean;
  /** What became of it, once nothing is left to save. */
  record?: MeetingRecord | null;
}

const silent = { over: true, mic: false, system: false, partial: {} } as const;
const brokeOff = "会议记录中途停了，后面说的没有记下";

/** The minute at which it ended, with the day unless that is today. */
function lastHeard(time: number, now: number): string {
  const words = when(time);
  return dayText(time) === dayText(now) ? words.replace(/^\S+ /, "") : words;
}

/** What an event of the recorder changes, and whether the person should see it at once. */
function changeOf(state: MeetingState, event: Raw): [Partial<MeetingState>, now: boolean] | null {
  const line = lineOf(event);
  const { who } = line;
  switch (event.type) {
    case "ready": {
      const status = state.status === "stopping" ? "stopping" : "recording";
      const heard = { mic: event.mic === true, system: event.system === true };
      return [{ status, ...heard, asking: undefined }, true];
    }
    case "asking":
      return [{ asking: event.what === "speech" ? "speech" : "microphone" }, true];
    case "partial":
      return [{ partial: { ...state.partial, [who]: line.text } }, false];
    case "line":
      state.lines.push(line); // a copy for each would hold up everything else in a long meeting
      return [{ partial: { ...state.partial, [who]: undefined } }, false];
    case "level":
      return [{ levels: { me: number(event.me) ?? 0, them: number(event.them) ?? 0 } }, false];
    case "warning":
      return [{ warnings: [...state.warnings, string(event.message)] }, true];
    case "error":
      return [{ error: string(event.message) || "会议记录没成功" }, true];
    default:
      return null;
  }
}

/** Records meetings, one at a time. */
export function createMeetings(setting: MeetingSetting): Meetings {
  const { platform, data, recorder: program, args = [], log, clock } = setting;
  const { note, save, remove, waiting, ...records } = openRecords(data);
  let current: Recording | null = null;
  /** A recording that came to nothing or broke off, as long as the person should see why. */
  let failed: MeetingState | null = null;
  let listener: (state: MeetingState | null) => void = () => {};
  let cancelPush: (() => void) | null = null;

  const meetingAvailable = () => platform === "darwin" && existsSync(program);

  function push(): void {
    cancelPush?.();
    cancelPush = null;
    listener(current?.state ?? failed);
  }

  function change(recording: Recording, changes: Partial<MeetingState>, now = true): void {
    recording.state = { ...recording.state, ...changes };
    if (recording !== current) return;
    if (now) push();
    else cancelPush ??= clock.after(200, push);
  }

  const aboutOf = ({ state: { id, title, bot, startedAt }, by }: Recording) => ({
    id,
    title,
    ...(bot && { bot }),
    startedAt,
    by,
  });

  function recordOf(recording: Recording): MeetingRecord | null {
    const { state, endedAt = clock.now() } = recording;
    const lines = [...state.lines].sort((a, b) => a.at - b.at);
    if (lines.length === 0 && (state.status === "starting" || state.error)) return null;
    return { ...aboutOf(recording), endedAt, lines };
  }

  /** What was being said is all that is left of it, where the recorder couldn't write it down any more. */
  function keepPartial({ state }: Recording): void {
    const at = clock.now() - state.startedAt;
    for (const who of ["them", "me"] as const)
      if (state.partial[who]) state.lines.push({ who, text: state.partial[who], at });
    state.partial = {};
  }

  function noteLast(recording: Recording): void {
    const { id, lines } = recording.state;
    if (lines.length === 1) note(id, aboutOf(recording));
    note(id, lines.at(-1)!);
  }

  function release(recording: Recording): void {
    if (current !== recording) return;
    current = null;
    push();
  }

  /** Saves a recording that is over. What can't be saved stays, and is tried again; what nobody has got yet stays, too. */
  function settle(recording: Recording): MeetingRecord | null {
    const { claimed = false } = recording;
    if (recording.record !== undefined) {
      if (claimed) claim(recording);
      return recording.record;
    }
    const record = recordOf(recording);
    const heard = record !== null && record.lines.length > 0;
    try {
      if (heard) save(record, claimed ? undefined : recording.stopped ? "whole" : "broken");
    } catch (error) {
      const { message } = error as Error;
      change(recording, {
        ...silent,
        status: recording.handedOver ? "stopping" : "recording",
        error: `会议记录还没存下来：${message}`,
      });
      recording.claimed = recording.handedOver;
      clock.after(10_000, () => quietly(recording));
      throw error;
    }
    recording.record = record;
    if (claimed || !heard) release(recording);
    else change(recording, { ...silent, kept: true, status: "recording", error: recording.why });
    return record;
  }

  /** Somebody has got the record, or goes on without it. */
  function claim(recording: Recording): void {
    if (current !== recording) return;
    release(recording);
    try {
      if (recording.record?.lines.length) save(recording.record);
    } catch {
      // at the next start it is offered once more
    }
  }

  function quietly(recording: Recording): void {
    try {
      settle(recording);
    } catch {
      // the person sees it
    }
  }

  async function startMeeting({ title, bot, by = "user" }: StartOptions = {}): Promise<MeetingState> {
    if (!meetingAvailable()) throw new Error("这台电脑上用不了会议记录");
    if (current?.endedAt) {
      current.claimed = true;
      quietly(current);
    }
    if (current) return current.state;
    const startedAt = clock.now();
    const recorder = spawn(program, args, { stdio: "pipe" });
    let begins = () => {};
    const recording: Recording = {
      by,
      recorder,
      begun: new Promise<void>((done) => {
        begins = done;
      }),
      closed: new Promise((done) => recorder.once("close", (code) => done(code === 0))),
      state: {
        id: randomUUID(),
        title: text(oneLine(title ?? "").replace(/\s+/g, " "), 80) || `会议 ${when(startedAt)}`,
        ...(string(bot) && { bot: string(bot) }),
        startedAt,
        status: "starting",
        lines: [],
        partial: {},
        mic: false,
        system: false,
        levels: { me: 0, them: 0 },
        warnings: [],
      },
    };
    current = recording;
    failed = null;
    recorder.stdin.on("error", () => {}); // it may end before it hears that it should
    recorder.stdout.on("data", (said) => log?.(String(said)));
    recorder.stderr.on("data", (said) => log?.(`stderr ${said}`));
    hearLines(recorder.stdout, (event) => {
      if (recording.endedAt) return;
      const changes = changeOf(recording.state, event);
      if (event.type === "line") noteLast(recording);
      if (changes) change(recording, ...changes);
      if (event.type === "ready") begins();
    });
    void recording.closed.then((well) => {
      recording.endedAt ??= clock.now();
      if (!well) keepPartial(recording);
      if (!recording.stopped) recording.why = recording.state.error ?? brokeOff;
      const { error = well ? undefined : brokeOff } = recording.state;
      quietly(recording);
      begins();
      if (current || !error || recording.record) return;
      failed = { ...recording.state, ...silent, status: "stopping", error };
      push();
      clock.after(10_000, () => {
        failed = null;
        push();
      });
    });
    await new Promise<void>((done, fail) => {
      recorder.once("spawn", done);
      recorder.on("error", ({ message }) => {
        if (recorder.pid !== undefined) return;
        recording.endedAt = clock.now();
        recording.record = null;
        current = null;
        push();
        fail(new Error(`会议记录的程序没能打开（${message}）`));
      });
    });
    push();
    return recording.state;
  }

  async function stopMeeting(claimed = true): Promise<MeetingRecord | null> {
    const recording = current;
    if (!recording) return null;
    const { recorder, closed } = recording;
    recording.claimed ||= claimed;
    if (!recording.endedAt) {
      recording.stopped = true;
      change(recording, { status: "stopping" });
      if (recorder?.stdin?.writable) recorder.stdin.end("stop\n");
      const cancel = clock.after(12_000, () => recorder?.kill("SIGKILL"));
      await closed;
      cancel();
    }
    return settle(recording);
  }

  /**
   * For the window, whose button promises the record to a Bot. The window may end before that has it; on a full disk it
   * goes there before it is saved.
   */
  async function endMeeting(taken?: string): Promise<MeetingRecord | null> {
    const recording = current;
    if (taken !== undefined) return recording?.state.id === taken ? stopMeeting() : null;
    try {
      return await stopMeeting(false);
    } catch (error) {
      const record = recording && !recording.handedOver && recordOf(recording);
      if (!record) throw error;
      recording.handedOver = true;
      change(recording, { status: "stopping" });
      return record;
    }
  }

  const meetingState = () => current?.state ?? null;

  function deleteMeeting(id: string): void {
    if (current?.state.id === id) {
      if (!current.record) return;
      release(current);
    }
    remove(id);
  }

  async function meetingBegun(ms: number): Promise<MeetingState | null> {
    const recording = current;
    if (!recording) return failed;
    await Promise.race([recording.begun, wait(clock, ms)]);
    return recording.endedAt ? { ...recording.state, over: true } : recording.state;
  }

  /** An earlier run of the application ended while it recorded, and nobody has got what it left. */
  function offerLeft(): void {
    const left = current ? null : waiting();
    if (!left) return;
    const { record, whole } = left;
    const { id, title, bot, startedAt, endedAt, lines, by } = record;
    const state: MeetingState = {
      ...{ id, title, ...(bot && { bot }), startedAt, lines, warnings: [], levels: { me: 0, them: 0 } },
      ...silent,
      kept: true,
      status: "recording",
      ...(!whole && { error: `录到 ${lastHeard(endedAt, clock.now())} 就断了` }),
    };
    current = { state, by, closed: Promise.resolve(true), endedAt, record };
    push();
  }

  return {
    ...records,
    handlers: {
      meeting: meetingState,
      meetingStart: (options) => startMeeting({ title: options?.title, bot: options?.bot }),
      meetingStop: endMeeting,
      meetings: records.meetingList,
      meetingRecord: records.meetingRecord,
      meetingDelete: deleteMeeting,
    },
    meetingAvailable,
    startMeeting,
    meetingBegun,
    stopMeeting,
    meetingState,
    rescueMeetings() {
      records.rescueMeetings();
      offerLeft();
    },
    isBotsOwn: (bot) => current?.by === "bot" && (current.state.bot ?? "") === bot,
    deleteMeeting,
    onMeetingChange(heard) {
      listener = heard;
    },
    stopMeetingNow() {
      const recording = current;
      if (!recording || recording.record) return;
      recording.endedAt ??= clock.now();
      recording.claimed = recording.handedOver;
      keepPartial(recording);
      recording.recorder?.kill();
      quietly(recording);
      if (recording.record === undefined) console.error("[meeting]", recording.state.error);
    },
  };
}
