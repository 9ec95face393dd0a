import type { Clock } from "../../../shared/clock.ts";
import { isRecord, number, type Raw, record, worded } from "../../../shared/read.ts";
import { presenceDevice } from "../surroundings/device.ts";
import {
  entriesUnder,
  type PageStorage,
  readJson,
  removeUnder,
  write,
} from "../surroundings/surroundings.ts";
import { ask } from "./ask.ts";
import { type Quote, quoteFrom } from "./drafts.ts";
import type { SeenMark } from "./shared-marks.ts";

/** One change of what a person's devices show alike in a chat. */
export type ChatChange =
  | { hide: string; on: boolean }
  | { pin: string; on: boolean; text: string; at?: number }
  | { draft: { text: string; reply?: Quote } }
  | { seen: SeenMark };

/** A change from outside. */
function changeFrom(raw: unknown): ChatChange | undefined {
  const { hide, pin, on, text, at, draft, seen } = record(raw);
  const time = number(at);
  if (typeof hide === "string") return { hide, on: on === true };
  if (typeof pin === "string")
    return { pin, on: on === true, text: worded(text), ...(time !== undefined && { at: time }) };
  if (isRecord(draft)) {
    const reply = quoteFrom(draft.reply);
    return { draft: { text: worded(draft.text), ...(reply && { reply }) } };
  }
  const read = number(record(seen).at);
  if (read === undefined) return undefined;
  return { seen: { at: read, ...(record(seen).unread === true && { unread: true }) } };
}

/** What a change is about; a later one about the same takes its place. */
function subjectOf(change: ChatChange): string {
  if ("hide" in change) return `hide ${change.hide}`;
  if ("pin" in change) return `pin ${change.pin}`;
  return "draft" in change ? "draft" : "seen";
}

interface Entry {
  change: ChatChange;
  /** When it was made. */
  at: number;
  /** Of a draft: the time of the newest one that was heard of as this was begun. */
  heard?: number;
}

/** The time of a draft that came back by itself: it is told as soon as somebody writes on. */
export const untilWritten = Number.MAX_SAFE_INTEGER;

/** The gateway has taken a change by then, or never got it. */
const answered = 4000;
const untoldKey = "halvex.untold.";
const under = (chat: string, subject: string): string => `${untoldKey}${chat}|${subject}`;

/** What the gateway has not taken yet of the changes that a person's devices share. It outlives the page. */
export function createUntold(
  page: Parameters<typeof ask>[0] & { clock: Clock; storage: PageStorage; uuid(): string },
) {
  const { clock, storage } = page;
  const device = presenceDevice(page);
  /** By chat and subject. */
  const untold = new Map<string, Map<string, Entry>>();

  const of = (chat: string, subject: string): Entry | undefined => untold.get(chat)?.get(subject);

  /** Of a draft: the same time, also where another window has begun it. */
  const heardBefore = (chat: string, subject: string): number | undefined =>
    number((of(chat, subject) ?? record(readJson(storage, under(chat, subject)))).heard);

  function keep(chat: string, subject: string): void {
    const known = of(chat, subject);
    if (known) write(storage, under(chat, subject), JSON.stringify(known));
  }

  function settle(chat: string, subject: string): void {
    untold.get(chat)?.delete(subject);
    storage.removeItem(under(chat, subject));
  }

  function note(chat: string, change: ChatChange, at = clock.now(), first?: number): void {
    const changes = untold.get(chat) ?? new Map<string, Entry>();
    untold.set(chat, changes);
    const subject = subjectOf(change);
    if (changes.get(subject)?.change === change) return;
    const begun = changes.has(subject);
    changes.set(subject, { change, at, heard: heardBefore(chat, subject) ?? first });
    // Once begun, a draft is kept as often as its text, not at each key.
    if (subject !== "draft" || !begun) keep(chat, subject);
  }

  return {
    of,
    heardBefore,
    keep,
    settle,
    note,
    /** Another window has written since, and tells that. */
    leave: (chat: string, subject: string): unknown => untold.get(chat)?.delete(subject),
    /** Also where another window is yet to tell it. */
    waits: (chat: string, subject: string): boolean =>
      of(chat, subject) !== undefined || storage.getItem(under(chat, subject)) !== null,
    count: (chat: string): number => untold.get(chat)?.size ?? 0,

    /** What pages that are gone have left untold is told by this one. */
    takeOver(): void {
      for (const [key, raw] of entriesUnder(storage, untoldKey)) {
        const chat = key.slice(0, key.indexOf("|"));
        const { change: made, at, heard } = record(raw);
        const change = changeFrom(made);
        if (change && !of(chat, subjectOf(change))) note(chat, change, number(at), number(heard));
      }
    },

    /** Tells the gateway. `hear` gets its answer at once: a later one may settle more. */
    async post(chat: string, change: ChatChange, hear: (answer: Raw) => void): Promise<void> {
      const changes = untold.get(chat);
      const answer = await ask(page, "halvex.chat.patch", { chat, device, ...change });
      // It may have been left meanwhile.
      if (answer === undefined || untold.get(chat) !== changes) return;
      const subject = subjectOf(change);
      if (of(chat, subject)?.change === change) settle(chat, subject);
      hear(record(answer));
    },

    isCurrent: (chat: string, change: ChatChange): boolean => of(chat, subjectOf(change))?.change === change,

    /** What the gateway should have taken by now, or all of it. */
    late: (all: boolean): { chat: string; subject: string }[] =>
      [...untold].flatMap(([chat, changes]) =>
        [...changes]
          .filter(([, { at }]) => at !== untilWritten && (all || clock.now() - at >= answered))
          .map(([subject]) => ({ chat, subject })),
      ),

    /** The change as storage has it: another window may have told it, or changed it since. */
    stored(chat: string, subject: string): ChatChange | undefined {
      const change = changeFrom(record(readJson(storage, under(chat, subject))).change);
      if (!change) untold.get(chat)?.delete(subject);
      return change;
    },

    /** The gateway was left. */
    clear(): void {
      untold.clear();
      removeUnder(storage, untoldKey);
    },
  };
}

export type Untold = ReturnType<typeof createUntold>;
