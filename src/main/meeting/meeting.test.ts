import { copyFileSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { until } from "../../../test/until.ts";
import type { MeetingState } from "../../shared/records.ts";
import { systemClock } from "../clock.ts";
import { meetingCommands } from "./commands.ts";
import { createMeetings } from "./meeting.ts";
import { breakHearer } from "./notice.ts";

const line = (who: string, text: string, at: number) => ({ type: "line", who, text, at });
const ready = { type: "ready", mic: true, system: true };

/** A Mac whose recorder says these events, and then does this. */
function mac(events: object[], then = "read stop", speed = 1) {
  const data = mkdtempSync(join(tmpdir(), "halvex-meeting-"));
  const recorder = join(data, "halvex-meeting");
  const said = events.map((event) => JSON.stringify(event)).join("\n");
  writeFileSync(recorder, `#!/bin/sh\ncat <<'END'\n${said}\nnoise\nEND\n${then}\n`, { mode: 0o755 });
  const clock = { now: Date.now, after: (ms: number, run: () => void) => systemClock.after(ms / speed, run) };
  const again = () => createMeetings({ platform: "darwin", data, recorder, clock });
  const meetings = again();
  const pushed: (MeetingState | null)[] = [];
  meetings.onMeetingChange((state) => pushed.push(state));
  onTestFinished(() => {
    meetings.stopMeetingNow();
    rmSync(data, { recursive: true });
  });
  const commands = meetingCommands(meetings, Date.now);
  return {
    ...meetings,
    again,
    pushed,
    folder: join(data, "meetings"),
    ask: async (command: keyof typeof commands, params: object = {}) =>
      commands[command]({ ...params }, "agent:mia:main"),
    heard: (lines: number) => until(() => expect(meetings.meetingState()?.lines).toHaveLength(lines)),
  };
}

test("a meeting is heard while it goes on and kept in the order it was spoken", async () => {
  const { startMeeting, stopMeeting, pushed, heard, meetingList, ...rest } = mac([
    { type: "asking", what: "speech" },
    ready,
    { type: "partial", who: "me", text: "好" },
    line("me", "好的", 5000),
    line("them", "开始吧", 2000),
    { type: "level", me: 0.5, them: "loud" },
    { type: "warning", message: "听不清" },
    { type: "partial", who: "them", text: "还有" },
  ]);
  const { id, status } = await startMeeting({ title: ` 周会\n\n${"长".repeat(100)}`, bot: "mia" });
  expect(status).toBe("starting");
  expect((await startMeeting()).id).toBe(id);
  expect(rest.isBotsOwn("mia")).toBe(false);
  await heard(2);
  expect(rest.meetingState()).toMatchObject({
    status: "recording",
    title: `周会 ${"长".repeat(77)}`,
    levels: { me: 0.5, them: 0 },
    warnings: ["听不清"],
  });
  expect(await rest.ask("meeting.lines", { from: 1 })).toMatchObject({
    lines: [{ index: 1, who: "对方", time: "00:02", text: "开始吧" }],
    next: 2,
    more: false,
    speaking: { 对方: "还有" },
  });
  expect(await rest.ask("meeting.start")).toMatchObject({ already: true, id });
  rest.deleteMeeting(id);

  const [record, same] = await Promise.all([stopMeeting(), stopMeeting()]);
  expect(record?.lines.map(({ text }) => text)).toEqual(["开始吧", "好的"]);
  expect(same).toBe(record);
  expect(pushed.map((state) => state?.status)).toContain("stopping");
  expect(pushed.at(-1)).toBeNull();
  expect(await meetingList()).toMatchObject([{ id, bot: "mia", count: 2, preview: "开始吧 好的" }]);
  expect(await rest.ask("meeting.read", { id, limit: 1 })).toMatchObject({ minutes: 1, next: 1, more: true });
  await expect(rest.ask("meeting.read", { id: "../local" })).rejects.toMatchObject({ code: "NO_MEETING" });
  rest.deleteMeeting(id);
  expect(rest.meetingRecord(id)).toBeNull();
});

test("a recorder that won't stop is ended, and what it heard is kept", async () => {
  const { ask, heard, meetingRecord, isBotsOwn } = mac(
    [ready, line("me", "一", 1)],
    "trap '' TERM; exec sleep 60",
    20,
  );
  const { id } = (await ask("meeting.start", { title: "周会" })) as { id: string };
  await heard(1);
  expect([isBotsOwn("mia"), isBotsOwn("leo")]).toEqual([true, false]);
  expect(await ask("meeting.stop")).toMatchObject({ stopped: true, title: "周会", lines: 1 });
  expect(meetingRecord(id)).toMatchObject({ by: "bot", bot: "mia" });
  expect(await ask("meeting.stop")).toEqual({ recording: false, stopped: false });
});

test("a recorder that fails before anybody spoke leaves no record, but says why", async () => {
  const { startMeeting, pushed, meetingState, meetingList } = mac(
    [{ type: "error", message: "没有权限" }],
    "",
    10,
  );
  await startMeeting();
  await until(() => expect(pushed.at(-1)).toBeNull());
  expect(pushed.at(-2)).toMatchObject({ error: "没有权限", over: true });
  expect([meetingState(), await meetingList()]).toEqual([null, []]);
});

test("a recorder that breaks off says so until somebody takes what it heard, with the last words", async () => {
  const { startMeeting, pushed, meetingList, handlers } = mac(
    [ready, line("me", "一", 1), { type: "partial", who: "them", text: "最后一" }],
    "exit 1",
  );
  await startMeeting({ bot: "mia" });
  const brokenOff = { over: true, status: "recording", error: expect.stringContaining("停了") };
  await until(() => expect(pushed.at(-1)).toMatchObject(brokenOff));
  expect(await meetingList()).toMatchObject([{ count: 2, preview: "一 最后一" }]);
  const { id, ...record } = (await handlers.meetingStop())!;
  expect(record).toMatchObject({ bot: "mia", lines: [{}, { text: "最后一" }] });
  await handlers.meetingStop(id);
  expect(pushed.at(-1)).toBeNull();
  expect(await handlers.meetingStop()).toBeNull();
  const told: string[] = [];
  pushed.forEach(breakHearer(({ title }) => told.push(title)));
  expect(told).toEqual(["会议记录停了"]);
});

test("a Bot hears whether a recording has really begun", async () => {
  const refused = mac([{ type: "error", message: "没有麦克风权限" }], "exit 1");
  await expect(refused.ask("meeting.start")).rejects.toThrow("没有麦克风权限");
  const asked = mac([{ type: "asking", what: "microphone" }], "read stop", 20);
  expect(await asked.ask("meeting.start")).toMatchObject({ recording: false, starting: true });
  const begun = mac([ready]);
  expect(await begun.ask("meeting.start")).toMatchObject({ recording: true });
});

test("a recorder that never pauses holds up nothing, and a copied record is a meeting of its own", async () => {
  const lines = Array.from({ length: 40_000 }, (_, at) => line("me", "一", at));
  const { startMeeting, stopMeeting, heard, folder, ...rest } = mac([ready, ...lines]);
  const { id } = await startMeeting();
  await heard(40_000);
  await stopMeeting();
  const copy = id.replace(/^./, (digit) => (digit === "0" ? "1" : "0"));
  copyFileSync(join(folder, `${id}.json`), join(folder, `${copy}.json`));
  expect(new Set((await rest.meetingList()).map((one) => one.id))).toEqual(new Set([id, copy]));
});

test("what can't be saved stays until it can, and a new meeting waits for it", async () => {
  const { startMeeting, stopMeeting, heard, folder, pushed, ...rest } = mac([ready, line("me", "一", 1)]);
  writeFileSync(folder, "in the way");
  const { id } = await startMeeting();
  await heard(1);
  await expect(stopMeeting()).rejects.toThrow();
  expect(pushed.at(-1)).toMatchObject({ id, error: expect.stringContaining("会议记录还没存下来") });
  expect((await startMeeting()).id).toBe(id);
  expect(rest.isBotsOwn("mia")).toBe(false);
  // The person's button gives the record to a Bot all the same, and once.
  expect(await rest.handlers.meetingStop()).toMatchObject({ id, lines: [{ text: "一" }] });
  expect(pushed.at(-1)).toMatchObject({ status: "stopping", over: true });
  await expect(rest.handlers.meetingStop()).rejects.toThrow();
  rmSync(folder);
  expect(await stopMeeting()).toMatchObject({ id });
  expect(rest.meetingRecord(id)?.lines).toHaveLength(1);
});

test("when the application ends, a meeting is saved with the words that were being said", async () => {
  const { startMeeting, heard, stopMeetingNow, meetingRecord, folder, again } = mac([
    ready,
    { type: "partial", who: "them", text: "最后一" },
    line("me", "一", 1),
  ]);
  const { id } = await startMeeting();
  await heard(1);
  stopMeetingNow();
  expect(meetingRecord(id)?.lines.map(({ text }) => text)).toEqual(["一", "最后一"]);
  expect(readdirSync(folder)).toEqual([`${id}.json`]);

  // The next start offers it, until somebody has it.
  const next = again();
  next.rescueMeetings();
  expect(next.meetingState()).toMatchObject({ id, over: true, error: expect.stringContaining("就断了") });
  expect(await next.stopMeeting()).toMatchObject({ id });
  const last = again();
  last.rescueMeetings();
  expect(last.meetingState()).toBeNull();
});

test("a record is offered also after the next start, unless the Bot has it to which it was to go", async () => {
  const { startMeeting, heard, handlers, again } = mac([ready, line("me", "一", 1)]);
  await startMeeting({ bot: "mia" });
  await heard(1);
  const { id } = (await handlers.meetingStop())!;
  const next = again();
  next.rescueMeetings();
  expect(next.meetingState()).toMatchObject({ id, over: true, kept: true });
  expect(next.meetingState()?.error).toBeUndefined();
  await next.handlers.meetingStop(id);
  expect(next.meetingState()).toBeNull();
  const last = again();
  last.rescueMeetings();
  expect(last.meetingState()).toBeNull();
});

test("without the recorder there are no meetings", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-meeting-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const setting = { data: folder, recorder: join(folder, "none"), clock: systemClock };
  const meetings = createMeetings({ ...setting, platform: "darwin" });
  await expect(meetings.startMeeting()).rejects.toThrow("这台电脑上用不了会议记录");
  const commands = meetingCommands(meetings, Date.now);
  expect(() => commands["meeting.status"]({}, "")).toThrow("只有 Mac 版有");
  writeFileSync(setting.recorder, "no program");
  await expect(meetings.startMeeting()).rejects.toThrow("会议记录的程序没能打开");
  expect([meetings.meetingState(), existsSync(join(folder, "meetings"))]).toEqual([null, false]);
});
