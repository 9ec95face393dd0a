import { unvendor } from "../../../shared/scrub.ts";
import {
  continued,
  endedBefore,
  type Feed,
  opened,
  preceded,
  renewed,
  sinceSeam,
  trimmed,
} from "../chats/feed.ts";
import { askReactions } from "../chats/reactions.ts";
import { askHistory, type HistoryAnswer, isIdle } from "../chats/transcript-pages.ts";
import { failureOf, type HistoryReader, historyOf } from "../model/history.ts";
import { type ChatLine, isUnsent, type RunFailure } from "../model/lines.ts";
import { isKickoff, ownId } from "../model/message-reading.ts";
import { inSight, outOfSight } from "../model/out-of-sight.ts";
import { isRoom } from "../model/rooms.ts";
import { equal, sameList } from "../model/same.ts";
import { keyOf } from "../model/session-keys.ts";
import { putChat } from "../surroundings/reactions.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { lookedOn, withOutbox } from "./arrivals.ts";
import type { History, Past, Rendered } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { createPaging, pageSize, readable } from "./paging.ts";

const longestMessage = 20_000;
const longestFeed = 3000;
/** Of a chat that rests. */
const restingFeed = 2 * pageSize;
/** So long whoever looked at another chat finds all that they have read, also where there is no link any more. */
const restsAfter = 600_000;
/** Messages that came one by one can be let go of only where a page was read. */
const longestStretch = 400;
/** A chat opens with something to read, even when its last messages were tool work alone. */
const opening = { lines: 8, pages: 4 };
const firstRetry = 3000;
const lastRetry = 300_000;

interface Others {
  /** False when the room could not be read. */
  readRoom(id: string): Promise<boolean>;
  /** Of a room or a thread. */
  pastOf(id: string): Past | undefined;
}

export function createHistory(core: Core, { readRoom, pastOf }: Others): History {
  const { clock, work } = core;
  const feeds = new Map<string, Feed>();
  const readers = new Map<string, HistoryReader>();
  /** How long chats that could not be read are left alone the next time. */
  const retries = new Map<string, number>();
  /** Chats of which something may have been missed while there was no link, reactions too. */
  const missed = new Set<string>();
  /** The last visit to each chat that was left. */
  const visits = new Map<string, symbol>();
  /** What is asked of one transcript is no answer for the next. */
  const transcripts = new Map<string, symbol>();

  function transcriptOf(id: string): () => boolean {
    const transcript = transcripts.get(id) ?? Symbol();
    transcripts.set(id, transcript);
    return () => transcripts.get(id) === transcript;
  }

  const page = (id: string, more: { limit?: number; cursor?: string }) =>
    askHistory(core, keyOf(id), { maxChars: longestMessage, ...more });

  function read(id: string, { messages }: Feed): ChatLine[] {
    const reader = readers.get(id) ?? historyOf(id);
    readers.set(id, reader);
    return reader(messages, isBusy(core, id), clock.now());
  }

  function parse(id: string, feed: Feed): ChatLine[] {
    const lines = read(id, feed);
    const mark = core.snapshot().rewriting[id];
    return mark ? inSight(lines, mark) : lines;
  }

  function render(id: string): Rendered | undefined {
    const feed = feeds.get(id);
    return (
      feed && {
        ...withOutbox(parse(id, feed), work.outbox.inSight(id)),
        failure: isBusy(core, id) ? "keep" : failureOf(feed.messages),
      }
    );
  }

  /** Without its transcript a chat has the lines that it last had, and behind them what waits for the link now. */
  function showWaiting(id: string): void {
    core.patch(({ lines }) => {
      const before = lines[id] ?? [];
      const arrived = before.filter((line) => !isUnsent(line));
      const next = sameList(before, withOutbox(arrived, work.outbox.inSight(id)).lines);
      return next === before ? {} : { lines: { ...lines, [id]: next } };
    });
  }

  function show(id: string): void {
    const rendered = render(id);
    if (!rendered) {
      showWaiting(id);
      return;
    }
    const { failure, arrived } = rendered;
    core.patch(({ lines, loaded, failures }) => {
      const before = lines[id] ?? [];
      const next = sameList(before, rendered.lines);
      return {
        ...lookedOn(core, id, next),
        ...((next !== before || !lines[id]) && { lines: { ...lines, [id]: next } }),
        ...(!loaded[id] && { loaded: { ...loaded, [id]: true as const } }),
        ...failedAs(failures, id, failure),
      };
    });
    core.tell("shown", { chat: id, arrived });
  }

  const past: Past = {
    shown: (id) => core.snapshot().lines[id] ?? [],
    hasEarlier: (id) => feeds.get(id)?.earlier !== undefined,
    async readEarlier(id, limit) {
      const current = transcriptOf(id);
      const cursor = feeds.get(id)?.earlier;
      const answer = await page(id, { limit, cursor });
      const feed = feeds.get(id);
      if (!answer.messages) return undefined;
      if (!current() || !feed || feed.earlier !== cursor) return 0;
      const longer = preceded(feed, answer, answer.messages);
      feeds.set(id, longer);
      return longer.messages.length - feed.messages.length;
    },
    lines(id) {
      const feed = feeds.get(id);
      return feed ? parse(id, feed) : [];
    },
    show,
  };
  const paging = createPaging(core, (id) => pastOf(id) ?? past);

  const reactionsOf = (sessionKey: string, agentId: string) => askReactions(core, sessionKey, agentId);

  /** Whether an answer that is asked for now tells that nothing runs: what was reported meanwhile is newer. */
  function restsBy(id: string): (answer: HistoryAnswer) => boolean {
    const reported = () => work.activeRuns.get(keyOf(id));
    const before = reported();
    return (answer) => isIdle(answer) && reported() === before;
  }

  /** Reads the chat's last page, and more where that says little. */
  async function readAnew(id: string): Promise<readonly unknown[] | undefined> {
    const current = transcriptOf(id);
    const began = clock.now();
    const rests = restsBy(id);
    missed.delete(id);
    const [answer, reactions] = await Promise.all([
      page(id, { limit: pageSize }),
      reactionsOf(keyOf(id), id),
    ]);
    const { messages: latest, inFlightRun: run } = answer;
    if (!latest) missed.add(id);
    if (!latest || !current()) return undefined;
    if (reactions) putChat(id, reactions);
    core.tell("read", { chat: id, idle: rests(answer), run });

    const held = feeds.get(id);
    const feed =
      (held && renewed(held, answer, latest)) ?? (await withOlder(id, opened(answer, latest, held)));
    if (!current()) return undefined;
    feeds.set(id, feed);
    show(id);
    if (isIdle(answer)) core.tell("rested", { chat: id, asked: began });
    return feed.messages;
  }

  async function withOlder(id: string, feed: Feed): Promise<Feed> {
    let longer = feed;
    for (let pages = 0; pages < opening.pages && longer.earlier; pages++) {
      if (parse(id, longer).filter(readable).length >= opening.lines) break;
      const answer = await page(id, { limit: pageSize, cursor: longer.earlier });
      const older = answer.messages;
      if (!older) break;
      longer = preceded(longer, answer, older);
    }
    return longer;
  }

  async function bring(id: string): Promise<readonly unknown[] | undefined> {
    if (isRoom(id)) return (await readRoom(id)) ? [] : undefined;
    const cursor = feeds.get(id)?.cursor;
    if (!cursor) return readAnew(id);
    const began = clock.now();
    const rests = restsBy(id);
    const behind = missed.delete(id);
    const reacted = behind && reactionsOf(keyOf(id), id);
    const answer = await page(id, { cursor });
    const reactions = reacted && (await reacted);
    const feed = feeds.get(id);
    if (!feed || feed.cursor !== cursor) return feed?.messages;
    const { messages: news, kind } = answer;
    // What a run has said so far comes with the whole page alone.
    if (!news || kind !== "delta" || (behind && !isIdle(answer))) return readAnew(id);
    if (reactions) putChat(id, reactions);
    feeds.set(id, continued(feed, answer, news));
    core.tell("read", { chat: id, idle: rests(answer) });
    if (behind || news.length > 0) show(id);
    if (isIdle(answer)) core.tell("rested", { chat: id, asked: began });
    if (news.length > 0 && sinceSeam(feeds.get(id)!) > longestStretch) await readAnew(id);
    return feeds.get(id)?.messages;
  }

  /** A chat that could not be read although there is a link is tried again, each time later. */
  const refreshed = singleFlight(async (id) => {
    const messages = await bring(id);
    if (core.snapshot().selection !== id) trim(id);
    paging.reachWords(id);
    const { link, bots } = core.snapshot();
    const rests = retries.get(id) ?? firstRetry;
    retries.delete(id);
    if (messages || link.phase !== "ready" || !bots.some((bot) => bot.id === id)) return messages;
    retries.set(id, Math.min(2 * rests, lastRetry));
    clock.after(rests, () => retries.has(id) && refreshed(id));
    return undefined;
  });

  /** Lets go of the oldest pages of a chat that nobody looks at, as long as so many lines are left to read. */
  function trim(id: string, most = longestFeed, fewest = 0): void {
    const feed = feeds.get(id);
    const shorter = feed && trimmed(feed, most);
    if (!shorter || shorter === feed) return;
    if (parse(id, shorter).filter(readable).length < fewest) return;
    feeds.set(id, shorter);
    show(id);
  }

  function rest(id: string): void {
    const visit = visits.get(id);
    clock.after(restsAfter, () => {
      const { selection, link } = core.snapshot();
      if (selection === id || visits.get(id) !== visit) return;
      if (link.phase === "ready") trim(id, restingFeed, opening.lines);
      else rest(id);
    });
  }

  /** The next pull reads the chat anew; its messages stay until then. */
  function expire(id: string): void {
    const feed = feeds.get(id);
    if (feed) feeds.set(id, { ...feed, cursor: undefined });
  }

  return {
    load(id) {
      expire(id);
      return refreshed(id);
    },

    pull: async (id) => (await refreshed(id)) ?? feeds.get(id)?.messages ?? [],

    nudge(id) {
      refreshed(id);
    },

    hasEarlier: paging.hasEarlier,
    loadEarlier: paging.loadEarlier,
    findEarlier: paging.findEarlier,

    forget(id) {
      if (id === undefined) {
        for (const table of [feeds, readers, transcripts, missed, visits]) table.clear();
        return;
      }
      feeds.delete(id);
      transcripts.delete(id);
    },

    isWoken: (id) => feeds.get(id)?.messages.some(isKickoff) ?? false,

    outOfSight(id) {
      const [feed, mark] = [feeds.get(id), core.snapshot().rewriting[id]];
      return feed && mark ? outOfSight(read(id, feed), mark) : [];
    },

    message: (id, line) => feeds.get(id)?.messages.find((message) => ownId(message) === line),

    endBefore(id, line) {
      const feed = feeds.get(id);
      transcripts.delete(id);
      if (feed) feeds.set(id, endedBefore(feed, line));
    },

    lapse() {
      for (const id of feeds.keys()) missed.add(id);
    },

    leave(id) {
      visits.set(id, Symbol());
      trim(id);
    },

    rest,

    render,
    show,
    reactionsOf,
  };
}

type Failures = Readonly<Record<string, RunFailure | undefined>>;

/** The change of the table, if there is one. */
function failedAs(
  failures: Failures,
  id: string,
  failure: RunFailure | undefined | "keep",
): { failures?: Failures } {
  if (failure === "keep") return {};
  const next = failure && { ...failure, raw: unvendor(failure.raw) };
  return equal(failures[id], next) ? {} : { failures: { ...failures, [id]: next } };
}
