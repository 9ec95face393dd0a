import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { summaryOf } from "../../shared/meeting.ts";
import { cut, isRecord, number, records, string } from "../../shared/read.ts";
import type { MeetingLine, MeetingRecord, MeetingSummary } from "../../shared/records.ts";
import { readStored, writeStored } from "../disk.ts";

/** More than anybody says in one breath. */
const longest = 100_000;

const validId = /^[\da-f-]{36}$/;

export const lineOf = ({ who, text, at }: Readonly<Record<string, unknown>>): MeetingLine => ({
  who: who === "me" ? "me" : "them",
  text: cut(string(text), longest),
  at: number(at) ?? 0,
});

function understand(content: Buffer): MeetingRecord {
  const stored: unknown = JSON.parse(String(content));
  if (!isRecord(stored) || number(stored.startedAt) === undefined) throw new Error("no record of a meeting");
  const { id, title, bot, startedAt, endedAt, lines, by } = stored;
  return {
    id: string(id),
    title: string(title),
    ...(string(bot) && { bot: string(bot) }),
    startedAt: startedAt as number,
    endedAt: number(endedAt) ?? (startedAt as number),
    lines: records(lines).map(lineOf),
    by: by === "bot" ? "bot" : "user",
  };
}

/** The meetings that were recorded, a file each. */
export interface MeetingRecords {
  save(record: MeetingRecord): void;
  /** The newest first. */
  meetingList(): MeetingSummary[];
  meetingRecord(id: string): MeetingRecord | null;
  remove(id: string): void;
}

export function openRecords(data: string): MeetingRecords {
  const folder = join(data, "meetings");
  const pathOf = (id: string) => join(folder, `${id}.json`);
  const tell = ({ message }: Error) => console.warn("[meeting] unreadable, set aside:", message);
  /** Goes by the name of its file, so that a copy is a meeting of its own. */
  function meetingRecord(id: string): MeetingRecord | null {
    const record = validId.test(id) ? readStored(pathOf(id), understand, tell) : null;
    return record && { ...record, id };
  }

  function names(): string[] {
    try {
      return readdirSync(folder);
    } catch {
      return [];
    }
  }

  return {
    save(record) {
      try {
        mkdirSync(folder, { recursive: true, mode: 0o700 });
      } catch {
        // writing says why
      }
      writeStored(pathOf(record.id), JSON.stringify(record));
    },
    meetingRecord,
    meetingList: () =>
      names()
        .filter((name) => name.endsWith(".json"))
        .flatMap((name) => meetingRecord(name.slice(0, -".json".length)) ?? [])
        .map(summaryOf)
        .sort((a, b) => b.startedAt - a.startedAt),
    remove(id) {
      if (validId.test(id)) rmSync(pathOf(id), { force: true });
    },
  };
}
