import { cut } from "../../../shared/read.ts";
import { endedBefore, type Feed, opened, preceded, renewed } from "../chats/feed.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { type HistoryReader, historyOf } from "../model/history.ts";
import { type ChatLine, isUnsent, lastAsked, type UserLine } from "../model/lines.ts";
import { sameList } from "../model/same.ts";
import { idOf } from "../model/session-keys.ts";
import { gatewayTable } from "../surroundings/gateway.ts";
import { withOutbox } from "./arrivals.ts";
import type { Past } from "./concerns.ts";
import type { Core } from "./core.ts";
import type { OutboxItem } from "./ops.ts";
import type { ThreadInfo } from "./state.ts";

const page = { limit: 200, maxChars: 20_000 };
/** A thread opens with something to read. */
const enough = { lines: 4, pages: 5 };

const flat = (words: string): string => words.replace(/\s+/g, " ").trim();

/** What a reply thread is called after its first message. */
export const titleOf = (message: string): string => cut(flat(message), 24);

/** The id by which a reply thread's first message is known again: it is in the thread's key. */
export const openingOf = (key: string): string => key.slice(key.lastIndexOf(":") + 1);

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

const failedToReplace = ({ replaces, line }: OutboxItem): boolean =>
  replaces !== undefined && line.send?.state === "failed";

/** What is to come in the place of the last message covers that and its replies, as long as it may. */
function uncovered(lines: ChatLine[], items: readonly OutboxItem[]): ChatLine[] {
  const last = lastAsked(lines);
  const covers = items.some((item) => item.replaces === last?.id && !failedToReplace(item));
  return last && covers ? lines.slice(0, lines.indexOf(last)) : lines;
}

/** What was said in threads: their transcripts, with what is on its way there. */
export function createThreadLines(store: Core, isOpen: (key: string) => boolean) {
  const { clock, work } = store;
  const feeds = gatewayTable<Feed>();
  const readers = gatewayTable<HistoryReader>();
  /** Threads that began within what is known: what stands before that is the main chat. */
  const begun = new Set<string>();

  /** What the last window had of threads that this one has not read. */
  const former = gatewayTable<ChatLine[]>();
  for (const [key, lines] of Object.entries(store.snapshot().threadLines)) former.set(key, lines);

  const linesOf = (key: string): ChatLine[] => store.snapshot().threadLines[key] ?? [];

  /** All that is known of the transcript, and the thread's own part of it; nothing where its beginning isn't known. */
  function read(key: string): { all: ChatLine[]; own?: ChatLine[] } {
    const bot = idOf(key) ?? "";
    const reader = readers.get(key) ?? historyOf(bot);
    readers.set(key, reader);
    const all = reader(feeds.get(key)?.messages ?? [], isOpen(key), clock.now());
    const { lines, threads } = store.snapshot();
    const known = [...linesOf(key), ...work.outbox.of(key).map(({ line }) => line)];
    const own = sinceFork(all, key, known, lines[bot] ?? [], threads[key]);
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
      if (!feeds.has(key)) return former.get(key) ?? [];
      const { all, own } = read(key);
      return own ?? all;
    },
    show(key) {
      const all = [...past.lines(key)];
      const items = work.outbox
        .inSight(key)
        .map((item) => (failedToReplace(item) ? { ...item, after: all.at(-1)?.id } : item));
      const { lines, arrived } = withOutbox(uncovered(all, items), items);
      const known = lines.length > 0 || feeds.has(key);
      const next = known && { [key]: sameList(linesOf(key), lines) };
      store.patch(({ threadLines: { [key]: _, ...others } }) => ({ threadLines: { ...others, ...next } }));
      const own = work.outbox.of(key);
      const left = own.filter(({ nonce }) => !arrived.has(nonce));
      if (left.length < own.length) work.outbox.set(key, left);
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
    linesOf,
    /** The transcript was cut off there. */
    endBefore(key: string, line: string): void {
      const feed = feeds.get(key);
      if (feed) feeds.set(key, endedBefore(feed, line));
    },
    load,
    past,
    messagesOf: (key: string): readonly unknown[] => feeds.get(key)?.messages ?? [],
  };
}
