import { string, texts } from "../../../shared/read.ts";
import type { Membership, Seating } from "../chats/membership.ts";
import { newGid, roomId } from "../model/rooms.ts";
import type { Listing, Rooms } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type GoOn, undertake } from "./undertakings.ts";

// A room stands in the session of each member. Where only some of these were changed, it would be now this, now that.

/** Makes and changes rooms so that the next window knows what is left to do. */
export const lasting = (store: Core & Rooms, rooms: Membership): Membership => ({
  createRoom(name, members, gid = newGid(store.clock.now(), store.random)) {
    return undertake(store, "room", { name, members, gid }, () => rooms.createRoom(name, members, gid));
  },
  renameRoom: (id, name) => undertake(store, "seats", { id, name }, () => rooms.renameRoom(id, name)),
  setRoomMembers(id, wanted) {
    const change = (before: readonly string[]) => ({
      before,
      members: typeof wanted === "function" ? wanted(before) : wanted,
    });
    return undertake(store, "seats", { id, ...change(store.room(id)?.members ?? []) }, (note) =>
      rooms.setRoomMembers(id, (now) => {
        const next = change(now);
        note(next);
        return next.members;
      }),
    );
  },
  removeRoom: (id) => undertake(store, "no room", { id }, () => rooms.removeRoom(id)),
});

/** Ends what another window has begun. */
export const roomsGoOn = (store: Core & Listing & Rooms, rooms: Seating): Record<string, GoOn> => ({
  async room({ name, members, gid }, _, late) {
    await store.refresh();
    const room = { name: string(name), members: texts(members), gid: string(gid) };
    const there = store.room(roomId(room.gid));
    if (there || !late) await rooms.seatRoom(there ?? room);
  },
  async seats({ id, name, before, members }, _, late) {
    await store.refresh();
    const room = string(id);
    if (!late && string(name)) await rooms.renameRoom(room, string(name));
    const [known, wanted] = [texts(before), texts(members)];
    // Other devices may have changed the room since: only who was to come or go does.
    const joining = late ? [] : wanted.filter((member) => !known.includes(member));
    const leaving = late ? [] : known.filter((member) => !wanted.includes(member));
    await rooms.setRoomMembers(room, (now) => [
      ...new Set([...now.filter((member) => !leaving.includes(member)), ...joining]),
    ]);
  },
  async "no room"({ id }, _, late) {
    await store.refresh();
    if (!late) await rooms.removeRoom(string(id));
  },
});
