import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { cut, type Raw } from "../../../shared/read.ts";
import { newGid, parseRoomKey, type Room, roomId, roomKey, roomLabel, roomsFrom } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import type { Linked } from "./link-back.ts";
import { allRoomSeats } from "./sessions.ts";

const longestName = 40;
const fewest = 2;
const nameless = "群聊";
/** So often a device looks whether another one is changing the same room. */
const mostRounds = 5;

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
interface Surroundings extends Pick<Linked, "snapshot"> {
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

  /** Who sits there now, and what their seats say of the room: other devices may have changed it. */
  async function look(gid: string) {
    const all = await allRoomSeats(store);
    if (!all) {
      const { phase } = store.snapshot().link;
      if (phase === "ready") throw new Error("没读到群里有谁，再试一次");
      if (phase !== "connecting") host.reconnect().catch(() => {});
      throw new Error("还没连上，群里没有改动，连上以后再试");
    }
    const seats = all.filter(({ key }) => parseRoomKey(String(key))?.gid === gid);
    return {
      seats,
      seated: seats.map(({ key }) => parseRoomKey(String(key))!.member),
      told: roomsFrom(seats)[0],
    };
  }

  /**
   * Has every seat say the same of the room. Its members are whoever sits there, so that two devices may change them at
   * the same moment: whichever writes last looks last, and finds what the other one did.
   */
  async function agree(gid: string, change: (room: Room) => Room = (room) => room): Promise<void> {
    for (let round = 1; ; round++) {
      const { seats, seated, told } = await look(gid);
      if (!told) return;
      const stay = told.members.filter((member) => seated.includes(member));
      const members = [...new Set([...stay, ...seated])];
      const label = roomLabel(change({ ...told, members }));
      const behind = seats.filter((one) => one.label !== label);
      if (behind.length === 0) return;
      const relabel = ({ key }: Raw) => host.call("sessions.patch", { key: String(key), label });
      const failed = (await Promise.allSettled(behind.map(relabel))).find((end) => end.status === "rejected");
      // A member may have left meanwhile.
      if (round === mostRounds) {
        if (failed) throw failed.reason;
        return;
      }
    }
  }

  /** Who has a seat keeps it: to make it anew would empty it. */
  async function reseat(room: Room, joining: readonly string[], leaving: readonly string[]): Promise<void> {
    const { seated } = await look(room.gid);
    await seat(
      room,
      joining.filter((member) => !seated.includes(member)),
    );
    for (const member of leaving) await unseat(room, member, false);
  }

  async function seatRoom({ name, ...rest }: Room): Promise<void> {
    const room = { ...rest, name: nameOf(name) || nameless };
    const { seated } = await look(room.gid);
    await reseat(
      room,
      room.members,
      seated.filter((member) => !room.members.includes(member)),
    );
    await agree(room.gid, () => room);
    await store.refresh();
  }

  let last: Promise<void> = Promise.resolve();
  /** Each change is written into every member's session, and goes by what the one before has left. */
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
        // Another name than the one that the person saw was given elsewhere at the same moment, and stays.
        await agree(room.gid, (now) => (now.name === room.name ? { ...now, name: next } : now));
        await store.refresh();
      }),

    setRoomMembers: (id, wanted) =>
      inTurn(async () => {
        const room = store.room(id);
        if (!room) return;
        const members = typeof wanted === "function" ? wanted(room.members) : wanted;
        if (members.length === 0) return;
        if (members.length < fewest && members.length < room.members.length)
          throw new Error(`群里至少要有 ${fewest} 个 Bot`);
        await reseat(
          { ...room, members },
          members.filter((member) => !room.members.includes(member)),
          room.members.filter((member) => !members.includes(member)),
        );
        await agree(room.gid);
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
