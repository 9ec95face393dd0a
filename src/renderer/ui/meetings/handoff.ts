import { meetingMarkdown, minutesOf } from "../../../shared/meeting.ts";
import type { MeetingRecord } from "../../../shared/records.ts";
import { type Attachment, base64 } from "../../app/model/attachments.ts";
import type { Store } from "../../app/store/ops.ts";

export const recordName = (title: string): string =>
  `${title.replace(/[\\/:*?"<>|]/g, " ").trim() || "会议记录"}.md`;

/** Asks for the minutes of a meeting. */
export function handoffText(record: MeetingRecord): string {
  const { title, lines } = record;
  const minutes = `${minutesOf(record)} 分钟`;
  return lines.length > 0
    ? `【会议记录】${title}（${minutes}，${lines.length} 句）\n整理成纪要：讲了什么、定了什么、待办（谁、做什么、什么时候）、还没定的事，再看看哪些你能帮我跟进。`
    : `【会议记录】${title}（${minutes}）\n这次没识别出说话的内容。`;
}

function transcript(record: MeetingRecord): Attachment {
  const bytes = new TextEncoder().encode(meetingMarkdown(record));
  return {
    id: record.id,
    name: recordName(record.title),
    type: "file",
    mimeType: "text/markdown",
    content: base64(bytes),
    size: bytes.length,
    origin: "file",
  };
}

/** Gives the record to the Bot that the meeting belongs to, else to the named one; answers which one got it. */
export async function handOff(store: Store, record: MeetingRecord, fallback?: string): Promise<string> {
  const { bots, defaultId } = store.snapshot();
  const target = [record.bot, fallback, defaultId].find((id) =>
    bots.some((bot) => bot.id === id && !bot.room),
  );
  if (target === undefined) throw new Error("没有可以交给的 Bot");
  const attachments = record.lines.length > 0 ? [transcript(record)] : [];
  await store.send(target, handoffText(record), { attachments });
  return target;
}
