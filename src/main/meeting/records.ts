import { appendFileSync, existsSync, mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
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

function readMeeting(stored: unknown): MeetingRecord {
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

/** What a recording that broke off has left: its beginning, then a line for each that was heard. */
function readHeard(content: Buffer): MeetingRecord {
  const [begun, ...lines] = String(content)
    .split("\n")
    .flatMap((text) => {
      try {
        return [JSON.parse(text)];
      } catch {
        return []; // the last one may have been cut off
      }
    });
  const record = readMeeting({ ...begun, lines });
  record.lines.sort((a, b) => a.at - b.at);
  return { ...record, endedAt: record.startedAt + (record.lines.at(-1)?.at ?? 0) };
}

type Waits = "whole" | "broken";

/** The meetings that were recorded, a file each. */
export interface MeetingRecords {
  /** Keeps what a running recording has so far, in case the application breaks off. */
  note(id: string, what: MeetingLine | Omit<MeetingRecord, "lines" | "endedAt">): void;
  /** Saves what recordings have left that broke off with the application. */
  rescueMeetings(): void;
  /** A record waits until somebody has got it; one that broke off is not whole. */
  save(record: MeetingRecord, waits?: Waits): void;
  /** The one that was saved last, if it still waits. */
  waiting(): { record: MeetingRecord; whole: boolean } | null;
  /** The newest first. */
  meetingList(): Promise<MeetingSummary[]>;
  meetingRecord(id: string): MeetingRecord | null;
  remove(id: string): void;
}

export function openRecords(data: string): MeetingRecords {
  const folder = join(data, "meetings");
  const pathOf = (id: string) => join(folder, `${id}.json`);
  const heardOf = (id: string) => join(folder, `${id}.heard`);
  const tell = ({ message }: Error) => console.warn("[meeting] unreadable, set aside:", message);
  /** Goes by the name of its file, so that a copy is a meeting of its own. */
  function meetingRecord(id: string): MeetingRecord | null {
    const record = validId.test(id)
      ? readStored(pathOf(id), (content) => readMeeting(JSON.parse(String(content))), tell)
      : null;
    return record && { ...record, id };
  }

  function names(): string[] {
    try {
      return readdirSync(folder);
    } catch {
      return [];
    }
  }

  const idsOf = (ending: string) =>
    names()
      .filter((name) => name.endsWith(ending))
      .map((name) => name.slice(0, -ending.length));

  /** What the list shows of each, as of the file that it was read from. */
  const known = new Map<string, { stamp: string; summary: MeetingSummary | null }>();

  /** None for a file that is no meeting. Of many long ones, the windows are served in between. */
  async function summariesOf(id: string): Promise<MeetingSummary[]> {
    const { mtimeMs, size } = await stat(pathOf(id)).catch(() => ({ mtimeMs: 0, size: 0 }));
    const stamp = `${mtimeMs} ${size}`;
    let found = known.get(id);
    if (found?.stamp !== stamp) {
      const record = meetingRecord(id);
      found = { stamp, summary: record && summaryOf(record) };
      known.set(id, found);
      await setImmediate();
    }
    return found.summary ? [found.summary] : [];
  }

  function makeFolder(): void {
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
    } catch {
      // writing says why
    }
  }

  function save(record: MeetingRecord, waits?: Waits): void {
    makeFolder();
    writeStored(pathOf(record.id), JSON.stringify({ ...record, waits }));
    rmSync(heardOf(record.id), { force: true });
  }

  function rescue(id: string): void {
    const heard = existsSync(pathOf(id)) ? null : readStored(heardOf(id), readHeard, tell);
    if (heard?.lines.length) save({ ...heard, id }, "broken");
    else rmSync(heardOf(id), { force: true });
  }

  return {
    note(id, what) {
      if ("startedAt" in what) makeFolder();
      try {
        appendFileSync(heardOf(id), `${JSON.stringify(what)}\n`, { mode: 0o600 });
      } catch {
        // it is saved whole at the end, which says what is wrong
      }
    },
    rescueMeetings() {
      for (const id of idsOf(".heard"))
        try {
          rescue(id);
        } catch (error) {
          console.error("[meeting] not rescued yet:", (error as Error).message);
        }
    },
    save,
    waiting() {
      const savedAt = (id: string) => statSync(pathOf(id), { throwIfNoEntry: false })?.mtimeMs ?? 0;
      const [last] = idsOf(".json")
        .map((id) => ({ id, at: savedAt(id) }))
        .sort((a, b) => b.at - a.at);
      const read = (content: Buffer) => JSON.parse(String(content)).waits;
      const waits = last && validId.test(last.id) && readStored(pathOf(last.id), read, tell);
      const record = waits ? meetingRecord(last.id) : null;
      return record && { record, whole: waits === "whole" };
    },
    meetingRecord,
    async meetingList() {
      const summaries: MeetingSummary[] = [];
      for (const id of idsOf(".json")) summaries.push(...(await summariesOf(id)));
      return summaries.sort((a, b) => b.startedAt - a.startedAt);
    },
    remove(id) {
      if (validId.test(id)) rmSync(pathOf(id), { force: true });
    },
  };
}
