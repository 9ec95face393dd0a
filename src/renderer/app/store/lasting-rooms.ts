import { string, texts, written } from "../../../shared/read.ts";
import type { Membership } from "../chats/membership.ts";
import { gidOf, newGid } from "../model/rooms.ts";
import type { Listing, Rooms } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type GoOn, undertake } from "./undertakings.ts";

// A room stands in the session of each member. Where only some of these were changed, it would be now this, now that.

/** Makes and changes rooms so that the next window knows what is left to do. */
export const lasting = (store: Core, rooms: Membership): Membership => ({
  ...rooms,
  createRoom(name, members, gid = newGid(store.clock.now(), store.random)) {
    return undertake(store, "room", { name, members, gid }, () => rooms.createRoom(name, members, gid));
  },
  renameRoom: (id, name) => undertake(store, "seats", { id, name }, () => rooms.renameRoom(id, name)),
  setRoomMembers: (id, wanted) =>
    undertake(store, "seats", { id }, (note) =>
      rooms.setRoomMembers(id, (now) => {
        const members = typeof wanted === "function" ? wanted(now) : wanted;
        note({ members });
        return members;
      }),
    ),
});

/** Ends what another window has begun. */
export const roomsGoOn = (store: Core & Listing & Rooms, rooms: Membership): Record<string, GoOn> => ({
  room: ({ name, members, gid }) => rooms.createRoom(string(name), texts(members), string(gid)),
  async seats({ id, name, members }) {
    const chat = string(id);
    await store.refresh();
    if (written(name)) await rooms.renameRoom(chat, string(name));
    const room = store.room(chat);
    if (!room) return;
    const seated = members === undefined ? room.members : texts(members);
    await rooms.createRoom(room.name, seated, gidOf(chat));
    await rooms.setRoomMembers(chat, seated);
  },
});
