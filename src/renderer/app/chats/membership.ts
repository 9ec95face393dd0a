import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { cut } from "../../../shared/read.ts";
import { newGid, parseRoomKey, type Room, roomId, roomKey, roomLabel } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { allRoomSeats } from "./sessions.ts";

const longestName = 40;
const fewest = 2;
const nameless = "群聊";

const nameOf = (name: string): string => cut(name.trim(), longestName);

/** Making rooms and changing them: `membership.ts`. */
export interface Membership {
  /** `gid`: what is to tell the new room from others. */
  createRoom(name: string, members: string[], gid?: string): Promise<string>;
  renameRoom(id: string, name: string): Promise<void>;
  /** A function is given the members at its turn: one change follows the other. */
  setRoomMembers(id: string, members: string[] | ((now: readonly string[]) => string[])): Promise<void>;
  removeRoom(id: string): Promise<void>;
}

export interface Seating extends Membership {
  /** Makes the room so for every member, however far an earlier change came. */
  seatRoom(room: Room): Promise<void>;
}

/** Whatever page has rooms brings these. */
interface Surroundings {
  host: Host;
  clock: Clock;
  random(): number;
  room(chat: string): Room | undefined;
  refresh(): Promise<void>;
  pull(chat: string): Promise<unknown>;
  /** Chats that the person deletes on this device: nobody has to tell them. */
  work: { removed: Set<string> };
}

export function createMembership(store: Surroundings): Seating {
  const { host, clock } = store;

  async function seat(room: Room, members: readonly string[]): Promise<void> {
    for (const member of members) {
      const seated = {
        key: roomKey(member, room.gid),
        agentId: member,
        label: roomLabel(room),
        displayName: room.name,
      };
      await host.call("sessions.create", seated);
    }
  }

  const unseat = ({ gid }: Room, member: string, deleteTranscript: boolean) =>
    host.call("sessions.delete", { key: roomKey(member, gid), deleteTranscript });

  const relabel = (room: Room, members: readonly string[]) =>
    Promise.all(
      members.map((member) => {
        const relabelled = { key: roomKey(member, room.gid), label: roomLabel(room) };
        return host.call("sessions.patch", relabelled);
      }),
    );

  /** Who has a seat keeps it: to make it anew would empty it. */
  async function seatRoom({ name, ...rest }: Room): Promise<void> {
    const room = { ...rest, name: nameOf(name) || nameless };
    const seats = await allRoomSeats(store);
    if (!seats) throw new Error("没读到群里有谁，再试一次");
    const seated = seats.flatMap(({ key }) => {
      const { member, gid } = parseRoomKey(String(key)) ?? {};
      return member !== undefined && gid === room.gid ? member : [];
    });
    await seat(
      room,
      room.members.filter((member) => !seated.includes(member)),
    );
    for (const member of seated)
      if (!room.members.includes(member)) await unseat(room, member, false).catch(() => {});
    await relabel(
      room,
      room.members.filter((member) => seated.includes(member)),
    );
    await store.refresh();
  }

  let last: Promise<void> = Promise.resolve();
  /** Each change is written into every member's session: two at a time would undo one another. */
  function inTurn(change: () => Promise<void>): Promise<void> {
    const mine = last.then(change);
    last = mine.catch(() => {});
    return mine;
  }

  /** A room whose making failed. Some of its members may have their seat, so another attempt goes on with it. */
  let halfMade: Room | undefined;

  return {
    seatRoom: (room) => inTurn(() => seatRoom(room)),

    async createRoom(name, members, given) {
      const wanted = { name: nameOf(name) || nameless, members };
      const begun = halfMade && equal(halfMade, { ...wanted, gid: halfMade.gid }) ? halfMade : undefined;
      const room = begun ?? { ...wanted, gid: given ?? newGid(clock.now(), store.random) };
      halfMade = room;
      if (begun) await seatRoom(room);
      else await seat(room, members);
      halfMade = undefined;
      await store.refresh();
      return roomId(room.gid);
    },

    renameRoom: (id, name) =>
      inTurn(async () => {
        const room = store.room(id);
        const next = nameOf(name);
        if (!room || !next || next === room.name) return;
        await relabel({ ...room, name: next }, room.members);
        await store.refresh();
      }),

    setRoomMembers: (id, wanted) =>
      inTurn(async () => {
        const room = store.room(id);
        const members = typeof wanted === "function" ? wanted(room?.members ?? []) : wanted;
        if (!room || members.length === 0) return;
        if (members.length < fewest && members.length < room.members.length)
          throw new Error(`群里至少要有 ${fewest} 个 Bot`);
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
      }),

    async removeRoom(id) {
      const room = store.room(id);
      if (!room) return;
      store.work.removed.add(id);
      const ends = await Promise.allSettled(room.members.map((member) => unseat(room, member, true)));
      await store.refresh().finally(() => store.work.removed.delete(id));
      const failed = ends.find((end) => end.status === "rejected");
      if (failed && store.room(id)) throw failed.reason;
    },
  };
}
