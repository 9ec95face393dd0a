import { cut, record } from "../../../shared/read.ts";
import { parseHistory } from "../model/history.ts";
import type { ChatLine, UserLine } from "../model/lines.ts";
import { gidOf, mergeRoom, newGid, type Room, roomId, roomKey, roomLabel } from "../model/rooms.ts";
import { sameList } from "../model/same.ts";
import { mergeSummaries, putChat, type ReactionSummary } from "../page/reactions.ts";
import { ask } from "./core.ts";
import type { Rooms, Store } from "./ops.ts";
import { createRoomSending } from "./room-sending.ts";
import { singleFlight } from "./single-flight.ts";

const pageSize = 120;
const longestName = 40;
/** Copies of one message in several transcripts are less than this apart. */
const sameMessage = 180_000;

const nameOf = (name: string): string => cut(name.trim(), longestName);

export function createRooms(store: Store): Rooms {
  const { host, clock, work } = store;

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];

  async function readMember(chat: string, { gid }: Room, member: string) {
    const sessionKey = roomKey(member, gid);
    const [answer, reactions = {}] = await Promise.all([
      ask(store, "chat.history", { sessionKey, agentId: member, limit: pageSize }),
      store.reactionsOf(sessionKey, member),
    ]);
    const { messages } = record(answer);
    const read = Array.isArray(messages);
    const lines = read ? parseHistory(member, messages, false, clock.now()) : lastOf(member, linesOf(chat));
    return { member, sessionKey, reactions, read, lines };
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
    const { seen, selection } = store.snapshot();
    if (seen[chat] === undefined || (selection === chat && store.view.focused())) store.markSeen(chat);
    const whole = parts.every(({ read }) => read);
    store.settleRoom(chat, whole);
    return whole;
  });

  async function seat(room: Room, members: readonly string[]): Promise<void> {
    for (const member of members) {
      await host.call("sessions.create", {
        key: roomKey(member, room.gid),
        agentId: member,
        label: roomLabel(room),
        displayName: room.name,
      });
    }
  }

  const unseat = ({ gid }: Room, member: string, deleteTranscript: boolean) =>
    host.call("sessions.delete", { key: roomKey(member, gid), deleteTranscript });

  const relabel = (room: Room, members: readonly string[]) =>
    Promise.all(
      members.map((member) =>
        host.call("sessions.patch", { key: roomKey(member, room.gid), label: roomLabel(room) }),
      ),
    );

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

    async createRoom(name, members) {
      const room = { gid: newGid(clock.now(), store.random), name: nameOf(name) || "群聊", members };
      await seat(room, members);
      await store.refresh();
      const id = roomId(room.gid);
      store.select(id);
      return id;
    },

    async renameRoom(id, name) {
      const room = store.room(id);
      const next = nameOf(name);
      if (!room || !next || next === room.name) return;
      await relabel({ ...room, name: next }, room.members);
      await store.refresh();
    },

    async setRoomMembers(id, members) {
      const room = store.room(id);
      if (!room || members.length === 0) return;
      const next = { ...room, members };
      const stay = members.filter((member) => room.members.includes(member));
      await seat(
        next,
        members.filter((member) => !stay.includes(member)),
      );
      for (const member of room.members)
        if (!stay.includes(member)) await unseat(room, member, false).catch(() => {});
      await relabel(next, stay);
      await store.refresh();
      await store.pull(id);
    },

    async removeRoom(id) {
      const room = store.room(id);
      if (!room) return;
      const ends = await Promise.allSettled(room.members.map((member) => unseat(room, member, true)));
      await store.refresh();
      const failed = ends.find((end) => end.status === "rejected");
      if (failed && store.room(id)) throw failed.reason;
    },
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
