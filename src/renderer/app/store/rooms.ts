/*
 * Keeps the transcript of each room member as a feed of its own and merges these feeds into the
 * one list of lines that the room shows. Loading reads all members' feeds, merges them with the
 * lines on screen and patches the result into the state; reading earlier only lengthens one feed,
 * and the next merge picks that up. Merging also notes in work.roomLines which room line each
 * transcript message became. Reactions and the naming of failed members look ids up there, so they
 * come after a merge.
 */
import { moment, record } from "../../../shared/read.ts";
import { type Feed, messageKey, opened, preceded, renewed, trimmed } from "../chats/feed.ts";
import { formerNames } from "../chats/former-names.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { failureOf, type HistoryReader, historyOf } from "../model/history.ts";
import { type ChatLine, lastAsked } from "../model/lines.ts";
import { ownId } from "../model/message-reading.ts";
import { createTimeline, type Timeline } from "../model/room-timeline.ts";
import { gidOf, type RoomPart, roomKey } from "../model/rooms.ts";
import { sameList } from "../model/same.ts";
import { idOf } from "../model/session-keys.ts";
import { said } from "../model/text.ts";
import { gatewayTable } from "../surroundings/gateway.ts";
import { mergeSummaries, putChat, type ReactionSummary } from "../surroundings/reactions.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { lookedOn, withOutbox } from "./arrivals.ts";
import type { History, Past, Rooms, Sync, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { createRoomSending } from "./room-sending.ts";
import { tellSilence } from "./silence.ts";

const pageSize = 120;
/** A room shows something of each member, however much tool work followed. */
const enough = 3;
/**
 * Counts the first page too: at most 19 older ones follow, so one load asks for no more than 20 ×
 * 120 = 2400 messages of a member.
 */
const mostPages = 20;
/** Of each member, in messages. */
const longestFeed = 3000;

export function createRooms(store: Core & Typing & Sync & History & Rooms): Rooms {
  const { clock, work } = store;

  /** By session key. */
  const feeds = gatewayTable<Feed>();
  const readers = gatewayTable<HistoryReader>();
  // By chat id, unlike the tables around it: a merge function serves all members of a room and is
  // kept from one merge to the next.
  const timelines = gatewayTable<ReturnType<typeof createTimeline>>();
  // The inner keys are message ids of the member's transcript, which show turns into ids of room
  // lines.
  const reactions = gatewayTable<Record<string, ReactionSummary[]>>();

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];

  // Empty for a chat that is no room, so loops over the seats then do nothing.
  const seatsOf = (chat: string): { member: string; sessionKey: string }[] => {
    const room = store.room(chat);
    return room?.members.map((member) => ({ member, sessionKey: roomKey(member, room.gid) })) ?? [];
  };

  /** Reads the latest of a member's transcript, back to what is known or to something to read. */
  async function bring(chat: string, sessionKey: string): Promise<{ active(): boolean } | undefined> {
    const page = async (more = {}) =>
      record(await askHistory(store, sessionKey, { limit: pageSize, ...more }));
    // Taken before the first request: a reply that ends while pages are on their way changes this
    // entry, and active() then says no.
    const endings = work.endings.get(sessionKey);
    const newest = await page();
    if (!Array.isArray(newest.messages)) return undefined;
    // Asked anew each time, because the feed may change during any of the requests below.
    const known = () => feeds.get(sessionKey);
    let feed = opened(newest, newest.messages, known());
    const meets = () => known()?.places.has(messageKey(feed.messages[0]));
    // Goes back until the oldest message read is one already held, so that no gap is left between
    // the two, or until the transcript or the allowance of pages ends.
    for (let pages = 1; pages < mostPages && feed.earlier && !meets(); pages++) {
      // Only for a member of whom nothing is held. Otherwise stopping at three answers could leave
      // a gap before the held messages.
      if (!known() && answersIn(sessionKey, feed) >= enough) break;
      const older = await page({ cursor: feed.earlier });
      // A failed older page costs only itself; what was read so far is still used.
      if (!Array.isArray(older.messages)) break;
      feed = preceded(feed, older, older.messages);
    }
    // Somebody may have read on meanwhile.
    const held = known();
    // Where the pages reach the held feed, that one is renewed and keeps its older messages. Where
    // they don't, the new feed replaces it.
    if (held && meets()) feed = renewed(held, { olderCursor: feed.earlier }, feed.messages) ?? feed;
    // The open chat is not trimmed, as the person may have read far back in it.
    feeds.set(sessionKey, store.snapshot().selection === chat ? feed : trimmed(feed, longestFeed));
    // A reply that has ended meanwhile is no longer at work.
    const active = () =>
      record(newest.sessionInfo).hasActiveRun === true && work.endings.get(sessionKey) === endings;
    return { active };
  }

  const linesIn = (sessionKey: string, { messages }: Feed): ChatLine[] => {
    const read = readers.get(sessionKey) ?? historyOf(idOf(sessionKey) ?? "");
    readers.set(sessionKey, read);
    return read(messages, false, clock.now());
  };

  const answersIn = (sessionKey: string, feed: Feed): number =>
    linesIn(sessionKey, feed).filter((line) => line.role === "bot" && said(line.text) !== "").length;

  /** Where what is known of a member begins; nothing where that is the very beginning. */
  function startOf(sessionKey: string): number | undefined {
    const feed = feeds.get(sessionKey);
    if (feed?.earlier === undefined) return undefined;
    // Messages may lack a time, so the first one that has it counts as the start.
    const timed = feed.messages.find((message) => moment(record(message).timestamp) !== undefined);
    // 0 and not undefined where no message has a time: undefined would say that nothing earlier is
    // left.
    return moment(record(timed).timestamp) ?? 0;
  }

  /** What the members said, from the time on since which all of them are known: nothing may come amid what is read. */
  function partsOf(chat: string): RoomPart[] {
    const seats = seatsOf(chat);
    // The member known least far back decides. With starts at 100 and 250 and a third member known
    // whole, everything before 250 is held back. If all are known whole, the start is minus
    // infinity and cuts by no time.
    const start = Math.max(...seats.map(({ sessionKey }) => startOf(sessionKey) ?? Number.NEGATIVE_INFINITY));
    return seats.map(({ member, sessionKey }) => {
      const feed = feeds.get(sessionKey);
      // A member not read yet is represented by its lines already in the room, so that a merge
      // doesn't drop them.
      const lines = feed ? linesIn(sessionKey, feed) : lastOf(member, linesOf(chat));
      return { member, lines: since(lines, start) };
    });
  }

  const roomPast: Past = {
    shown: linesOf,
    hasEarlier: (chat) => seatsOf(chat).some(({ sessionKey }) => startOf(sessionKey) !== undefined),
    /** Reads on with the member that reaches back least. */
    async readEarlier(chat, limit) {
      // A member with nothing earlier gets -1, below even the 0 of a feed without times, so it is
      // not chosen while another has more to read.
      const starts = seatsOf(chat).map(({ sessionKey }) => ({ sessionKey, at: startOf(sessionKey) ?? -1 }));
      // Takes the latest start, the one that limits partsOf; of 100, 250 and -1 that is 250. Needs
      // at least one seat, since reduce has no initial value.
      const { sessionKey } = starts.reduce((last, one) => (one.at > last.at ? one : last));
      const cursor = feeds.get(sessionKey)?.earlier;
      const { messages, ...answer } = await askHistory(store, sessionKey, { limit, cursor });
      // Looked up again after the request. If the cursor has moved on, another reading has added
      // these messages already, and adding them twice would double them.
      const feed = feeds.get(sessionKey);
      if (!messages) return undefined;
      if (!feed || feed.earlier !== cursor) return 0;
      const longer = preceded(feed, answer, messages);
      feeds.set(sessionKey, longer);
      // Counts messages of the member's transcript, not lines of the room; 0 means nothing new,
      // undefined that the reading failed.
      return longer.messages.length - feed.messages.length;
    },
    lines: (chat) => merged(chat).lines,
    show(chat) {
      const wasRead = seatsOf(chat).some(({ sessionKey }) => feeds.has(sessionKey));
      if (wasRead) show(chat);
      else store.show(chat);
    },
  };

  const load = singleFlight(async (chat) => {
    if (!store.room(chat)) return true;
    // Members are read side by side, each with its reactions. A member whose history fails has no
    // news but doesn't hold up the others.
    const read = await Promise.all(
      seatsOf(chat).map(async ({ member, sessionKey }) => {
        const [news, summaries] = await Promise.all([
          bring(chat, sessionKey),
          store.reactionsOf(sessionKey, member),
        ]);
        if (summaries) reactions.set(sessionKey, summaries);
        return { member, news };
      }),
    );
    // The room may have gone during the requests.
    if (!store.room(chat)) return true;
    if (!read.some(({ news }) => news)) return false;
    show(chat);
    // active() is asked only now, as a reply may have ended while slower members were still being
    // read.
    for (const { member, news } of read) if (news?.active()) store.follow(chat, member);
    const whole = read.every(({ news }) => news);
    // With a member unread, its silence would prove nothing.
    if (whole) tellSilent(chat);
    store.settleRoom(chat);
    return whole;
  });

  /** Whoever failed at the last question is named as long as nothing else was said, also by the next window. */
  function tellSilent(chat: string): void {
    if (store.snapshot().faults[chat] !== undefined || isBusy(store, chat)) return;
    // Compares ids of room lines, so the merged lines must be in the state and in work.roomLines
    // by now.
    const asked = lastAsked(linesOf(chat))?.id;
    for (const { member, sessionKey } of seatsOf(chat)) {
      const messages = feeds.get(sessionKey)?.messages ?? [];
      const failure = failureOf(messages);
      const last = ownId(messages.findLast((message) => record(message).role === "user"));
      // A member whose last question is an older one did not fail at this one.
      const isLast = last !== undefined && store.roomLine(chat, member, last) === asked;
      if (isLast && typeof failure === "object") tellSilence(store, chat, member, failure);
    }
  }

  /** What is known of the members as the room has it. */
  function merged(chat: string): Timeline {
    const merge = timelines.get(chat) ?? createTimeline();
    timelines.set(chat, merge);
    const timeline = merge(partsOf(chat), linesOf(chat));
    for (const { member, lines } of timeline.news) {
      const sessionKey = roomKey(member, gidOf(chat));
      // Without a feed the lines came from the room itself, so their ids are no proof of what the
      // transcript calls them.
      if (!feeds.has(sessionKey)) continue;
      for (const line of lines) {
        const id = line.role === "user" ? timeline.copyOf(line)?.id : `${member}-${line.id}`;
        if (id) work.roomLines.set(`${sessionKey}|${line.id}`, id);
      }
    }
    return timeline;
  }

  /** Brings that to the screens. */
  function show(chat: string): void {
    // Comes first, because it fills work.roomLines, which the loop below reads.
    const { lines: all } = merged(chat);

    const shown: Record<string, ReactionSummary[]> = {};
    for (const { sessionKey } of seatsOf(chat)) {
      for (const [message, summaries] of Object.entries(reactions.get(sessionKey) ?? {})) {
        const id = work.roomLines.get(`${sessionKey}|${message}`);
        // Several members' copies of a question share an id, so their reactions are merged rather
        // than overwritten.
        if (id) shown[id] = mergeSummaries(shown[id] ?? [], summaries);
      }
    }
    putChat(chat, shown);

    // Messages still in the outbox are added after the merge. An unchanged list stays the same
    // object, which the patch below tests for.
    const next = sameList(linesOf(chat), withOutbox(all, work.outbox.inSight(chat)).lines);
    store.patch(({ lines, loaded }) => ({
      ...lookedOn(store, chat, next),
      lines: lines[chat] === next ? lines : { ...lines, [chat]: next },
      loaded: loaded[chat] ? loaded : { ...loaded, [chat]: true },
    }));
    store.tell("shown", { chat, arrived: new Set() });
  }

  return {
    ...createRoomSending(store),

    roomPast,

    formerNames: formerNames(store),

    room: (id) => work.rooms.get(gidOf(id)),

    names: () =>
      Object.fromEntries(
        store
          .snapshot()
          .bots.filter(({ room }) => !room)
          .map(({ id, name }) => [id, name]),
      ),

    loadRoom: (id) => load(id),

    // The fallback has the form that merged gives to a member's own lines, so an id can be told
    // before any merge.
    roomLine: (id, member, message) =>
      work.roomLines.get(`${roomKey(member, gidOf(id))}|${message}`) ?? `${member}-${message}`,
  };
}

/** The lines that were written by then or later. */
function since(lines: readonly ChatLine[], time: number): readonly ChatLine[] {
  // Cuts at one place: lines without a time stay if they follow the first line that is late
  // enough.
  const first = lines.findIndex(({ at }) => at !== undefined && at >= time);
  if (first >= 0) return lines.slice(first);
  // If times are known but all too early, nothing is left; if no line has a time, nothing can be
  // judged and all stay.
  return lines.some(({ at }) => at !== undefined) ? [] : lines;
}

/** What a member's transcript told before, as the room's lines show it. */
const lastOf = (member: string, lines: readonly ChatLine[]): ChatLine[] =>
  lines.flatMap((line): ChatLine[] => {
    // A line that still carries its sending state comes from the outbox, not from a transcript.
    if (line.role === "user") return line.send ? [] : [line];
    const own = "speaker" in line && line.speaker === member;
    // Undoes the prefix set in merged: a-7 of member a becomes 7 again, so the next merge doesn't
    // prefix it twice.
    return own ? [{ ...line, id: line.id.slice(member.length + 1) }] : [];
  });
