import { summaryOf } from "../../../shared/meeting.ts";
import { cut } from "../../../shared/read.ts";
import type { MeetingLine, MeetingRecord, MeetingState } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

const minute = 60_000;
const day = 24 * 60 * minute;

/** What every meeting hears: somebody wants the battery life on a product's page changed. */
const script: readonly MeetingLine[] = [
  { who: "them", at: 3000, text: "产品页上写着续航三十小时，实验室测出来是二十六小时。" },
  { who: "them", at: 8000, text: "要不先把网页改成二十六，等新固件出来再说？" },
  { who: "me", at: 13_000, text: "可以，门店的价签也要一起换，不然顾客会来问。" },
  { who: "them", at: 19_000, text: "价签我来安排，周四前能到店。新闻稿里也有这个数字。" },
  { who: "me", at: 25_000, text: "新闻稿我今天改好，发出去之前给你看一眼。" },
];

const lastWeek: readonly MeetingLine[] = [
  { who: "them", at: 4000, text: "先过一下上周的进度，退款那边清完了吗？" },
  { who: "me", at: 12_000, text: "还剩三单，今天下午能处理完。" },
  { who: "them", at: 19_000, text: "好，那下周一开始上新版的订单页。" },
];

/** Records meetings that always hear the same, and keeps them until the page is left. */
export function meetingMembers({
  clock,
  push,
}: Desk): Members<
  "meeting" | "meetingStart" | "meetingStop" | "meetings" | "meetingRecord" | "meetingDelete"
> {
  const before = clock.now() - 3 * day;
  let past: MeetingRecord[] = [
    {
      id: "6f1d2c3b-8a47-4e59-9b60-2d7c1e5f4a38",
      title: "周会 11月27日",
      bot: "main",
      startedAt: before,
      endedAt: before + 32 * minute,
      lines: [...lastWeek],
      by: "user",
    },
  ];
  let now: MeetingState | null = null;
  let timers: (() => void)[] = [];

  const at = (ms: number, change: (state: MeetingState) => Partial<MeetingState>) =>
    timers.push(
      clock.after(ms, () => {
        if (now) push("meetingChanged", Object.assign(now, change(now)));
      }),
    );

  return {
    meeting: () => now,
    meetingStart({ title, bot }) {
      if (now) return now;
      now = {
        id: crypto.randomUUID(),
        title: title || "会议 演示",
        bot,
        startedAt: clock.now(),
        status: "starting",
        lines: [],
        partial: {},
        mic: false,
        system: false,
        levels: { me: 0, them: 0 },
        warnings: [],
      };
      push("meetingChanged", now);
      at(600, () => ({ status: "recording", mic: true, system: true }));
      for (const line of script) {
        const { who, text } = line;
        at(line.at - 1600, ({ partial }) => ({
          partial: { ...partial, [who]: cut(text, Math.ceil(text.length / 2)) },
        }));
        at(line.at, ({ lines, partial }) => ({
          lines: [...lines, line],
          partial: { ...partial, [who]: undefined },
        }));
      }
      for (let beat = 0; beat < 200; beat++)
        at(800 + 300 * beat, () => ({
          levels: { me: beat % 7 < 2 ? 0.5 : 0.05, them: Math.abs(Math.sin(beat / 3)) * 0.7 },
        }));
      return now;
    },
    meetingStop(taken) {
      if (!now || taken !== undefined) return null;
      const { id, title, bot, startedAt, lines } = now;
      for (const cancel of timers) cancel();
      timers = [];
      now = null;
      push("meetingChanged", null);
      const record: MeetingRecord = { id, title, bot, startedAt, endedAt: clock.now(), lines, by: "user" };
      past = [record, ...past];
      return record;
    },
    meetings: () => past.map(summaryOf),
    meetingRecord: (id) => past.find((one) => one.id === id) ?? null,
    meetingDelete(id) {
      past = past.filter((one) => one.id !== id);
    },
  };
}
