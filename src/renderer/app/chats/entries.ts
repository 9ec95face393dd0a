import { type Raw, record, texts } from "../../../shared/read.ts";
import { nameIn } from "../../../shared/visible.ts";
import type { Bot } from "../model/bots.ts";
import { avatarToLook, fallbackLook } from "../model/looks.ts";
import { type Room, roomId } from "../model/rooms.ts";
import { idOf } from "../model/session-keys.ts";

/** An agent as the gateway lists it. */
export function botOf({ id, name, identity, members }: Raw, primary?: string): Bot[] {
  if (typeof id !== "string" || id === "") return [];
  const known = record(identity);
  const crew = texts(members);
  return [
    {
      id,
      name: nameIn(known.name) ?? nameIn(name) ?? id,
      look: avatarToLook(known.avatar) ?? fallbackLook(id, id === primary),
      ...(crew.length > 0 && { members: crew }),
    },
  ];
}

/** A room none of whose members is listed is no chat. */
export function roomBot({ gid, name, members }: Room, agents: readonly Bot[]): Bot[] {
  const present = members.flatMap((member) => agents.find(({ id }) => id === member) ?? []);
  const [first] = present;
  if (!first) return [];
  return [{ id: roomId(gid), name, look: first.look, members: present.map(({ id }) => id), room: true }];
}

interface Open {
  bots: readonly Bot[];
  live: Readonly<Record<string, unknown>>;
  selection?: string;
}

/** The chat to which something belongs that names a session, or none. */
export const ownerOf = ({ bots, live, selection }: Open, sessionKey = ""): string | undefined =>
  [sessionKey, ...Object.keys(live)].map(idOf).find((id) => bots.some((bot) => bot.id === id)) ?? selection;
