import type { Look } from "./looks.ts";

/** One entry of the sidebar: an agent of the gateway, or a room with the id "room:<gid>". */
export interface Bot {
  id: string;
  name: string;
  look: Look;
  members?: string[];
  room?: true;
}

/** The Bots to which messages from the chat with that id can go. */
export const othersThan = (
  id: string | undefined,
  bots: readonly Bot[],
  hidden: readonly string[] = [],
): Bot[] => bots.filter((bot) => !bot.room && bot.id !== id && !hidden.includes(bot.id));

/** Entry ids to entries. */
export type Roster = ReadonlyMap<string, Bot>;

const rosters = new WeakMap<readonly Bot[], Roster>();

/** Made once for each listing. */
export function rosterOf(bots: readonly Bot[]): Roster {
  const known = rosters.get(bots) ?? new Map(bots.map((bot) => [bot.id, bot]));
  rosters.set(bots, known);
  return known;
}
