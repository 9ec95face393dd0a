import { parseHistory } from "../model/history.ts";
import type { ChatLine, UserLine } from "../model/lines.ts";
import { gidOf, mergeRoom, type Room, roomKey } from "../model/rooms.ts";
import { sameList } from "../model/same.ts";
import { mergeSummaries, putChat, type ReactionSummary } from "../page/reactions.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createRoomSending } from "./room-sending.ts";
import { singleFlight } from "./single-flight.ts";
import { askHistory } from "./transcript-pages.ts";

const pageSize = 120;
/** Copies of one message in several transcripts are less than this apart. */
const sameMessage = 180_000;

export function createRooms(store: Core & Typing & Sync & History & Rooms): Rooms {
  const { clock, work } = store;

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];

  async function readMember(chat: string, { gid }: Room, member: string) {
    const sessionKey = roomKey(member, gid);
    const [{ messages }, reactions = {}] = await Promise.all([
      askHistory(store, sessionKey, { limit: pageSize }),
      store.reactionsOf(sessionKey, member),
    ]);
    const lines = messages
      ? parseHistory(member, messages, false, clock.now())
      : lastOf(member, linesOf(chat));
    return { member, sessionKey, reactions, read: messages !== undefined, lines };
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
    const merged = mergeRoom(parts, before);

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
      .filter(({ line, message }) => !copyOf({ ...line, text: message }, merged))
      .map(({ line }) => line);
    const next = onTheWay.length > 0 ? sameList(before, [...merged, ...onTheWay]) : merged;
    store.patch(({ lines, loaded }) => ({
      lines: lines[chat] === next ? lines : { ...lines, [chat]: next },
      loaded: loaded[chat] ? loaded : { ...loaded, [chat]: true },
    }));
    store.tell("shown", { chat, arrived: new Set() });
    const whole = parts.every(({ read }) => read);
    store.settleRoom(chat, whole);
    return whole;
  });

  return {
    ...createRoomSending(store),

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
const copyOf = ({ text, at = 0 }: UserLine, lines: readonly ChatLine[]): ChatLine | undefined =>
  lines.find(
    (line) => line.role === "user" && line.text === text && Math.abs((line.at ?? 0) - at) < sameMessage,
  );

/** What a member's transcript told before, as the room's lines show it. */
const lastOf = (member: string, lines: readonly ChatLine[]): ChatLine[] =>
  lines.flatMap((line): ChatLine[] => {
    if (line.role === "user") return line.send ? [] : [line];
    const own = "speaker" in line && line.speaker === member;
    return own ? [{ ...line, id: line.id.slice(member.length + 1) }] : [];
  });
