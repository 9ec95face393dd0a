import {
  isRecord,
  list,
  number,
  record,
  records,
  shape,
  texts,
  worded,
  written,
} from "../../../shared/read.ts";
import { quoteFrom, type SavedDraft } from "../chats/drafts.ts";
import { holdsPrefs, loadPrefs } from "../chats/prefs.ts";
import type { Rewriting } from "../model/out-of-sight.ts";
import { entriesUnder, readJson, removeUnder, write } from "../surroundings/surroundings.ts";
import type { Storage } from "./core.ts";
import type { Pin, StoreState } from "./state.ts";
import { dropTold, toldUnder } from "./told.ts";

// What the windows of this device keep together. Each writes only what it changed itself.

type Readable = Pick<Storage, "getItem">;
type Writable = Pick<Storage, "getItem" | "setItem" | "removeItem">;

const seenKey = "halvex.seen.";
const marksKey = "halvex.marks.";
const rewriteKey = "halvex.rewrite.";

/** The last line seen in a chat, or "start", and when that was written. */
export function seenIn(storage: Readable, chat: string): { line: string; at?: number } | undefined {
  const raw = readJson(storage, seenKey + chat);
  // Earlier versions kept the line alone.
  const { line, at } = typeof raw === "string" ? { line: raw } : record(raw);
  const time = number(at);
  return typeof line === "string" ? { line, ...(time !== undefined && { at: time }) } : undefined;
}

/** Chat id to the last line seen there, or "start". */
export const loadSeen = (storage: Storage): Record<string, string> =>
  Object.fromEntries(
    entriesUnder(storage, seenKey).flatMap(([chat]) => {
      const seen = seenIn(storage, chat);
      return seen ? [[chat, seen.line]] : [];
    }),
  );

export const keepSeen = (storage: Writable, chat: string, line: string, at?: number): boolean =>
  write(storage, seenKey + chat, JSON.stringify({ line, at }));

type Marks = Pick<StoreState, "hiddenLines" | "pinned">;

/** The lines that the person has hidden and pinned. */
export function loadMarks(storage: Storage): Marks {
  const marks = entriesUnder(storage, marksKey).map(([chat, raw]) => ({ chat, ...marksFrom(raw) }));
  return {
    hiddenLines: Object.fromEntries(marks.map(({ chat, hidden }) => [chat, hidden])),
    pinned: Object.fromEntries(marks.map(({ chat, pins }) => [chat, pins])),
  };
}

const marksFrom = (raw: unknown): { hidden: string[]; pins: Pin[] } => ({
  hidden: texts(record(raw).hidden),
  pins: records(record(raw).pins).flatMap(({ id, text: words, at, t }) =>
    typeof id === "string"
      ? { id, text: worded(words), ...(number(at) !== undefined && { at: number(at) }), t: number(t) ?? 0 }
      : [],
  ),
});

export function keepMarks(storage: Writable, chat: string, { hiddenLines, pinned }: Marks): void {
  const marks = { hidden: hiddenLines[chat] ?? [], pins: pinned[chat] ?? [] };
  if (marks.hidden.length > 0 || marks.pins.length > 0)
    write(storage, marksKey + chat, JSON.stringify(marks));
  else storage.removeItem(marksKey + chat);
}

/** The gateway was left: what was marked in its lines means nothing any more. */
export function dropMarks(storage: Storage): void {
  dropTold(storage);
  removeUnder(storage, marksKey);
}

/** What another window has changed for this one too by writing that key. */
export function sharedUnder(storage: Storage, key: string, state: StoreState): Partial<StoreState> {
  const { prefs, seen, hiddenLines, pinned } = state;
  if (key.startsWith(seenKey)) {
    const chat = key.slice(seenKey.length);
    const mark = seenIn(storage, chat);
    return mark ? { seen: { ...seen, [chat]: mark.line } } : {};
  }
  if (key.startsWith(marksKey)) {
    const chat = key.slice(marksKey.length);
    const marks = marksFrom(readJson(storage, key));
    return {
      hiddenLines: { ...hiddenLines, [chat]: marks.hidden },
      pinned: { ...pinned, [chat]: marks.pins },
    };
  }
  if (!holdsPrefs(key)) return toldUnder(storage, key);
  const { theme, notify, sendOnMod, pins, hidden, groups, order, looseAt } = loadPrefs(storage);
  return { prefs: { ...prefs, theme, notify, sendOnMod, pins, hidden, groups, order, looseAt } };
}

/** What stood in a composer, with the names of the files that were to go along. */
export interface Written extends Pick<SavedDraft, "text" | "reply"> {
  files: string[];
}

export interface Rewrite {
  /** The message that is being rewritten. */
  mark?: Rewriting;
  /** What the person was writing before. */
  aside?: Written;
}

/** The chat whose rewriting that key holds. */
export const rewriteChat = (key: string): string | undefined =>
  key.startsWith(rewriteKey) ? key.slice(rewriteKey.length) : undefined;

export const readWritten = shape({
  text: worded,
  reply: quoteFrom,
  files: (raw: unknown) => list(raw).map(worded),
});

export const readMark = shape({ id: written, last: written, above: written, leaf: written });

export function loadRewrite(storage: Readable, chat: string): Rewrite {
  const raw = record(readJson(storage, rewriteKey + chat));
  const { aside } = raw;
  const mark = readMark(raw);
  return {
    ...((mark.id ?? mark.leaf) !== undefined && { mark }),
    ...(isRecord(aside) && { aside: readWritten(aside) }),
  };
}

/** By chat id. */
export const loadRewrites = (storage: Storage): [string, Rewrite][] =>
  entriesUnder(storage, rewriteKey).map(([chat]) => [chat, loadRewrite(storage, chat)]);

export function keepRewrite(storage: Writable, chat: string, { mark, aside }: Rewrite): void {
  if (mark || aside) write(storage, rewriteKey + chat, JSON.stringify({ ...mark, aside }));
  else storage.removeItem(rewriteKey + chat);
}
