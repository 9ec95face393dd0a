import { record } from "../../../shared/read.ts";
import { type Feed, messageKey, opened, preceded, renewed, trimmed } from "../chats/feed.ts";
import { formerNames } from "../chats/former-names.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { type HistoryReader, historyOf } from "../model/history.ts";
import type { ChatLine, UserLine } from "../model/lines.ts";
import { askedAtOnce, gidOf, mergeRoom, type Room, roomKey, sameAsked } from "../model/rooms.ts";
import { sameList } from "../model/same.ts";
import { idOf } from "../model/session-keys.ts";
import { said } from "../model/text.ts";
import { gatewayTable } from "../surroundings/gateway.ts";
import { mergeSummaries, putChat, type ReactionSummary } from "../surroundings/reactions.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createRoomSending } from "./room-sending.ts";

const pageSize = 120;
/** A room shows something of each member, however much tool work followed. */
const enough = 3;
const mostPages = 20;
/** Of each member, in messages. */
const longestFeed = 1000;

export function createRooms(store: Core & Typing & Sync & History & Rooms): Rooms {
  const { clock, work } = store;

  /** By session key. */
  const feeds = gatewayTable<Feed>();
  const readers = gatewayTable<HistoryReader>();

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];

  /** The latest of a member's transcript, back to what is known or to something to read. */
  async function feedOf(sessionKey: string): Promise<{ feed: Feed; active: boolean } | undefined> {
    const page = async (more = {}) =>
      record(await askHistory(store, sessionKey, { limit: pageSize, ...more }));
    const held = feeds.get(sessionKey);
    const endings = work.endings.get(sessionKey);
    const newest = await page();
    if (!Array.isArray(newest.messages)) return undefined;
    let feed = opened(newest, newest.messages, held);
    const meets = () => held?.places.has(messageKey(feed.messages[0]));
    for (let pages = 1; pages < mostPages && feed.earlier && !meets(); pages++) {
      if (!held && answersIn(sessionKey, feed) >= enough) break;
      const older = await page({ cursor: feed.earlier });
      if (!Array.isArray(older.messages)) break;
      feed = preceded(feed, older, older.messages);
    }
    if (held && meets()) feed = renewed(held, { olderCursor: feed.earlier }, feed.messages) ?? feed;
    feed = trimmed(feed, longestFeed);
    feeds.set(sessionKey, feed);
    // A reply that has ended meanwhile is no longer at work.
    const active =
      record(newest.sessionInfo).hasActiveRun === true && work.endings.get(sessionKey) === endings;
    return { feed, active };
  }

  const linesIn = (sessionKey: string, { messages }: Feed): ChatLine[] => {
    const read = readers.get(sessionKey) ?? historyOf(idOf(sessionKey) ?? "");
    readers.set(sessionKey, read);
    return read(messages, false, clock.now());
  };

  const answersIn = (sessionKey: string, feed: Feed): number =>
    linesIn(sessionKey, feed).filter((line) => line.role === "bot" && said(line.text) !== "").length;

  async function readMember(chat: string, { gid }: Room, member: string) {
    const sessionKey = roomKey(member, gid);
    const [known, reactions = {}] = await Promise.all([
      feedOf(sessionKey),
      store.reactionsOf(sessionKey, member),
    ]);
    const lines = known ? linesIn(sessionKey, known.feed) : lastOf(member, linesOf(chat));
    return { member, sessionKey, reactions, read: known !== undefined, active: known?.active, lines };
  }

  const load = singleFlight(async (chat) => {
    const room = store.room(chat);
    if (!room) {
      store.settleRoom(chat, true);
      return true;
    }
    const parts = await Promise.all(room.members.map((member) => readMember(chat, room, member)));
    if (!store.room(chat)) return true;
    if (!parts.some(({ read }) => read)) return false;
    const before = linesOf(chat);
    const merged = mergeRoom(askedAtOnce(parts), before);

    const shown: Record<string, ReactionSummary[]> = {};
    for (const { member, sessionKey, reactions, lines } of parts.filter(({ read }) => read)) {
      for (const line of lines) {
        const id = line.role === "user" ? copyOf(line, merged)?.id : `${member}-${line.id}`;
        if (id) work.roomLines.set(`${sessionKey}|${line.id}`, id);
      }
      for (const [message, summaries] of Object.entries(reactions)) {
        const id = work.roomLines.get(`${sessionKey}|${message}`);
        if (id) shown[id] = mergeSummaries(shown[id] ?? [], summaries);
      }
    }
    putChat(chat, shown);

    const onTheWay = work.outbox
      .of(chat)
      .filter(({ line }) => !copyOf({ ...line, nonce: `${line.id}-` }, merged))
      .map(({ line }) => line);
    const next = onTheWay.length > 0 ? sameList(before, [...merged, ...onTheWay]) : merged;
    store.patch(({ lines, loaded }) => ({
      lines: lines[chat] === next ? lines : { ...lines, [chat]: next },
      loaded: loaded[chat] ? loaded : { ...loaded, [chat]: true },
    }));
    store.tell("shown", { chat, arrived: new Set() });
    for (const { member, active } of parts) if (active) store.follow(chat, member);
    const whole = parts.every(({ read }) => read);
    store.settleRoom(chat, whole);
    return whole;
  });

  return {
    ...createRoomSending(store),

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

    roomLine: (id, member, message) =>
      work.roomLines.get(`${roomKey(member, gidOf(id))}|${message}`) ?? `${member}-${message}`,
  };
}

/** The person's line among those of the room. */
const copyOf = (asked: UserLine, lines: readonly ChatLine[]): ChatLine | undefined =>
  lines.find((line) => line.role === "user" && sameAsked(line, asked));

/** What a member's transcript told before, as the room's lines show it. */
const lastOf = (member: string, lines: readonly ChatLine[]): ChatLine[] =>
  lines.flatMap((line): ChatLine[] => {
    if (line.role === "user") return line.send ? [] : [line];
    const own = "speaker" in line && line.speaker === member;
    return own ? [{ ...line, id: line.id.slice(member.length + 1) }] : [];
  });
