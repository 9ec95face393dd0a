import {
  continued,
  type Feed,
  opened,
  preceded,
  renewed,
  trimmed,
} from "../../src/renderer/app/chats/feed.ts";
import { askHistory, type HistoryAnswer } from "../../src/renderer/app/chats/transcript-pages.ts";
import { type HistoryReader, historyOf } from "../../src/renderer/app/model/history.ts";
import type { ChatLine } from "../../src/renderer/app/model/lines.ts";
import { idOf } from "../../src/renderer/app/model/session-keys.ts";
import type { Core } from "./core.ts";

/** In messages. Most of them are steps of a Bot's work, which show nothing. */
const stride = 200;
/** One task can fill so many pages. */
const mostPages = 20;

/** What is held of the gateway's transcripts, by session key. */
export function createTranscripts(core: Core) {
  const feeds = new Map<string, Feed>();
  const readers = new Map<string, HistoryReader>();

  const isRead = (key: string): boolean => feeds.has(key);
  const hasEarlier = (key: string): boolean => feeds.get(key)?.earlier !== undefined;

  /** `open` while a reply is in progress there. */
  function lines(key: string, open = false): ChatLine[] {
    const read = readers.get(key) ?? historyOf(idOf(key) ?? "");
    readers.set(key, read);
    return read(feeds.get(key)?.messages ?? [], open, core.clock.now());
  }

  /** Brings the page before the first message; false when there is none, or it can't be read. */
  async function back(key: string): Promise<boolean> {
    const cursor = feeds.get(key)?.earlier;
    if (!cursor) return false;
    const answer = await askHistory(core, key, { cursor, limit: stride });
    const feed = feeds.get(key);
    if (!answer.messages || feed?.earlier !== cursor) return false;
    feeds.set(key, preceded(feed, answer, answer.messages));
    return true;
  }

  return {
    isRead,
    hasEarlier,
    lines,
    back,

    messages: (key: string): readonly unknown[] => feeds.get(key)?.messages ?? [],

    /** Brings what is new, or at first the last page; nothing when it can't be read. */
    async latest(key: string, limit: number): Promise<HistoryAnswer | undefined> {
      const { gateway } = core.work;
      const cursor = feeds.get(key)?.cursor;
      const answer = await askHistory(core, key, cursor ? { cursor } : { limit });
      const { messages, kind } = answer;
      if (!messages || core.work.gateway !== gateway) return undefined;
      const held = feeds.get(key);
      const whole = () => (held && renewed(held, answer, messages)) ?? opened(answer, messages, held);
      feeds.set(key, held && kind === "delta" ? continued(held, answer, messages) : whole());
      return answer;
    },

    /** Brings older pages until the lines will do; true when there was one. */
    async backTo(key: string, enough: (lines: readonly ChatLine[]) => boolean): Promise<boolean> {
      let pages = 0;
      while (pages < mostPages && !enough(lines(key)) && (await back(key))) pages += 1;
      return pages > 0;
    },

    /** Lets the oldest pages go, which can be brought again. */
    trim(key: string, most: number): void {
      const feed = feeds.get(key);
      if (feed) feeds.set(key, trimmed(feed, most));
    },

    /** The gateway was left. */
    forget(): void {
      feeds.clear();
      readers.clear();
    },
  };
}
