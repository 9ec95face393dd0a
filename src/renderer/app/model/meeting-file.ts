/*
 * Turns a meeting's record into a Markdown attachment, named after its title.
 */
import { meetingMarkdown } from "../../../shared/meeting.ts";
import type { MeetingRecord } from "../../../shared/records.ts";
import { type Attachment, base64 } from "./attachments.ts";

/**
 * "a/b" becomes "a b.md"; a title with nothing left gets the default name.
 */
export const recordName = (title: string): string =>
  `${title.replace(/[\\/:*?"<>|]/g, " ").trim() || "会议记录"}.md`;

/** What was said in a meeting, for the Bot that gets it. */
export function meetingFile(record: MeetingRecord): Attachment {
  // Encoded first, because the size counts UTF-8 bytes, not characters.
  const bytes = new TextEncoder().encode(meetingMarkdown(record));
  return {
    id: record.id,
    name: recordName(record.title),
    type: "file",
    mimeType: "text/markdown",
    content: base64(bytes),
    size: bytes.length,
    origin: "file",
    meeting: true,
  };
}
