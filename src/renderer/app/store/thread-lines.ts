import { cut, type Raw, record, worded, written } from "../../../shared/read.ts";
import { type Feed, opened, preceded, renewed } from "../chats/feed.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { type HistoryReader, historyOf } from "../model/history.ts";
import { type ChatLine, isUnsent, type UserLine } from "../model/lines.ts";
import { sameList } from "../model/same.ts";
import { idOf } from "../model/session-keys.ts";
import { gatewayTable } from "../surroundings/gateway.ts";
import { withLines } from "./arrivals.ts";
import type { Past } from "./concerns.ts";
import type { Core } from "./core.ts";
import { keptLine } from "./outbox.ts";
import { keepUnsent, loadUnsent } from "./saved.ts";
import type { ThreadInfo } from "./state.ts";

const page = { limit: 200, maxChars: 20_000 };
/** A thread opens with something to read. */
const enough = { lines: 4, pages: 5 };

const flat = (words: string): string => words.replace(/\s+/g, " ").trim();

/** What a reply thread is called after its first message. */
export const titleOf = (message: string): string => cut(flat(message), 24);

/** The id by which a reply thread's first message is known again: it is in the thread's key. */
export const openingOf = (key: string): string => key.slice(key.lastIndexOf(":") + 1);

export function unsentLine(raw: Raw, now: number): UserLine {
  const nonce = worded(raw.id);
  const instead = written(raw.instead);
  return { ...keptLine(nonce, raw, now), nonce, ...(instead !== undefined && { instead }) };
}

/** A window of this run is about to send it, or the main one once that has ended. */
export const goesOut = ({ run, send }: Raw, now?: string): boolean =>
  run !== undefined && run === now && record(send).state !== "failed";

const isSpoken = ({ role }: ChatLine): boolean => role === "user" || role === "bot";

/** What tells a line from others also in a copy, where ids may be places alone. */
const markOf = (line: ChatLine): string => [line.role, line.at, "text" in line && line.text].join(" ");

/**
 * The lines of the thread itself: a reply thread's transcript begins with a copy of the main chat. Nothing where no line
 * tells the beginning. `known` are the lines that this device has of it.
 */
function sinceFork(
  lines: ChatLine[],
  key: string,
  known: readonly ChatLine[],
  main: readonly ChatLine[],
  { from, title = "" }: Partial<ThreadInfo> = {},
): ChatLine[] | undefined {
  const place = (find: "findIndex" | "findLastIndex", fits: (line: UserLine) => boolean) =>
    lines[find]((line) => line.role === "user" && fits(line));
  const first = openingOf(key);
  // More may have been said there before the first message got through.
  const sent = new Set(known.map((line) => line.role === "user" && line.nonce));
  const opening = sent.has(first)
    ? place("findIndex", ({ nonce }) => nonce !== undefined && sent.has(nonce))
    : place("findLastIndex", ({ nonce }) => nonce === first);
  if (opening >= 0) return lines.slice(opening);
  if (from === undefined) return lines;
  const unsent = known.filter(isUnsent).find(({ nonce }) => nonce === first);
  if (unsent?.send.state === "sending") return [];

  const copied = new Set(main.filter(isSpoken).map(markOf));
  const fork = lines.findLastIndex((line) => isSpoken(line) && copied.has(markOf(line)));
  if (fork >= 0) return lines.slice(fork + 1);
  if (unsent) return [];

  // A title that was taken has a time behind it.
  const titled = (line: UserLine) => `${title} · `.startsWith(`${titleOf(line.text).trimEnd()} · `);
  const quotes = ({ quote }: UserLine) => quote !== undefined;
  const start = [
    place("findLastIndex", (line) => quotes(line) && titled(line)),
    place("findIndex", titled),
    place("findLastIndex", quotes),
  ].find((at) => at >= 0);
  return start === undefined ? undefined : lines.slice(start);
}

/** Messages that did not reach the gateway stay among those that did. */
function withUnsent(lines: ChatLine[], before: readonly ChatLine[]): ChatLine[] {
  const sent = new Set(lines.map((line) => (line.role === "user" ? line.nonce : undefined)));
  const unsent = before.flatMap((line, place) =>
    isUnsent(line) && !sent.has(line.nonce) ? { line, after: before[place - 1]?.id } : [],
  );
  return unsent.length > 0 ? withLines(lines, unsent) : lines;
}

/** What was said in threads: read from their transcripts, with what this device could not send there. */
export function createThreadLines(store: Core, isOpen: (key: string) => boolean) {
  const { clock } = store;
  const feeds = gatewayTable<Feed>();
  const readers = gatewayTable<HistoryReader>();
  /** Threads that began within what is known: what stands before that is the main chat. */
  const begun = new Set<string>();

  /** Threads of which this window has their lines; of others it may have what the last one kept. */
  const held = new Set<string>();

  let run: string | undefined;
  store.work.run.then((told) => {
    run = told;
  });

  const keep = (key: string, lines: readonly ChatLine[]): void => keepUnsent(store.storage, key, lines, run);

  /** What another window has not sent there is still to be sent. */
  function linesOf(key: string): ChatLine[] {
    const lines = store.snapshot().threadLines[key];
    if (lines && held.has(key)) return lines;
    const unsent = loadUnsent(store.storage, key).map((raw): ChatLine => {
      const line = unsentLine(raw, clock.now());
      return goesOut(raw, run) ? { ...line, send: { state: "sending", since: clock.now() } } : line;
    });
    return withUnsent(lines ?? [], unsent);
  }

  function setLines(key: string, lines: ChatLine[]): void {
    const before = linesOf(key);
    const next = sameList(store.snapshot().threadLines[key] ?? [], lines);
    held.add(key);
    store.patch(({ threadLines }) => ({ threadLines: { ...threadLines, [key]: next } }));
    // Another window may have kept some there that this one doesn't know.
    if ([...before, ...lines].some(isUnsent)) keep(key, lines);
  }

  /** Puts what could not be sent among what the last window kept; nothing where that is not to be had. */
  function showKept(key: string): void {
    if (store.snapshot().threadLines[key] && !held.has(key))
      store.patch(({ threadLines }) => ({ threadLines: { ...threadLines, [key]: linesOf(key) } }));
  }

  /** The transcript may show the line by now. */
  function changeLine(key: string, line: UserLine): void {
    const lines = linesOf(key);
    const place = lines.findIndex(({ id }) => id === line.id);
    if (place >= 0) setLines(key, lines.with(place, line));
  }

  const dropLine = (key: string, id: string): void =>
    setLines(
      key,
      linesOf(key).filter((line) => line.id !== id),
    );

  /** All that is known of the transcript, and the thread's own part of it; nothing where its beginning isn't known. */
  function read(key: string): { all: ChatLine[]; own?: ChatLine[] } {
    const bot = idOf(key) ?? "";
    const reader = readers.get(key) ?? historyOf(bot);
    readers.set(key, reader);
    const all = reader(feeds.get(key)?.messages ?? [], isOpen(key), clock.now());
    const { lines, threads } = store.snapshot();
    const own = sinceFork(all, key, linesOf(key), lines[bot] ?? [], threads[key]);
    if (own !== undefined && own !== all) begun.add(key);
    else begun.delete(key);
    return { all, own };
  }

  const past: Past = {
    shown: linesOf,
    hasEarlier: (key) => feeds.get(key)?.earlier !== undefined && !begun.has(key),
    async readEarlier(key, limit) {
      const cursor = feeds.get(key)?.earlier;
      const answer = await askHistory(store, key, { ...page, limit, cursor });
      const feed = feeds.get(key);
      if (!answer.messages) return undefined;
      if (!feed || feed.earlier !== cursor) return 0;
      const longer = preceded(feed, answer, answer.messages);
      feeds.set(key, longer);
      return longer.messages.length - feed.messages.length;
    },
    lines(key) {
      const { all, own } = read(key);
      return own ?? all;
    },
    show(key) {
      const { all, own } = read(key);
      setLines(key, withUnsent(own ?? all, linesOf(key)));
    },
  };

  /** Reads the latest of a thread, and what it began with unless that is far back; false when it can't be read. */
  async function load(key: string): Promise<boolean> {
    const answer = await askHistory(store, key, page);
    const { messages } = answer;
    if (!messages) return false;
    const held = feeds.get(key);
    feeds.set(key, (held && renewed(held, answer, messages)) ?? opened(answer, messages, held));
    for (let pages = 1; pages < enough.pages; pages++) {
      const { all, own } = read(key);
      if (!past.hasEarlier(key)) break;
      const readable = all.filter(isSpoken);
      if (own === all && readable.length >= enough.lines) break;
      if ((await past.readEarlier(key, page.limit)) === undefined) break;
    }
    return true;
  }

  return {
    keep,
    linesOf,
    setLines,
    showKept,
    changeLine,
    dropLine,
    load,
    past,
    messagesOf: (key: string): readonly unknown[] => feeds.get(key)?.messages ?? [],
  };
}
