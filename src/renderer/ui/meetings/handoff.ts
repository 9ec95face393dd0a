import { minutesOf } from "../../../shared/meeting.ts";
import type { MeetingRecord } from "../../../shared/records.ts";
import { quotation } from "../../../shared/visible.ts";
import { meetingFile } from "../../app/model/meeting-file.ts";
import type { Store } from "../../app/store/ops.ts";

/** Asks for the minutes of a meeting. */
export function handoffText(record: MeetingRecord): string {
  const { lines, by } = record;
  // The person says this: what the Bot has called the meeting is no word of theirs.
  const title = by === "bot" ? quotation(record.title) : record.title;
  const minutes = `${minutesOf(record)} 分钟`;
  return lines.length > 0
    ? `【会议记录】${title}（${minutes}，${lines.length} 句）\n整理成纪要：讲了什么、定了什么、待办（谁、做什么、什么时候）、还没定的事，再看看哪些你能帮我跟进。`
    : `【会议记录】${title}（${minutes}）\n这次没识别出说话的内容。`;
}

/**
 * Gives the record to the Bot that the meeting belongs to, else to the named one; answers which one gets it as soon as
 * its message outlives the application.
 */
export async function handOff(store: Store, record: MeetingRecord, fallback?: string): Promise<string> {
  const { bots, defaultId } = store.snapshot();
  const target = [record.bot, fallback, defaultId].find((id) =>
    bots.some((bot) => bot.id === id && !bot.room),
  );
  if (target === undefined) throw new Error("没有可以交给的 Bot");
  const attachments = record.lines.length > 0 ? [meetingFile(record)] : [];
  await store.entrust(target, handoffText(record), { attachments });
  return target;
}
