import type { Bot } from "../../app/store/state.ts";

/** Entry ids to entries. */
export type Roster = ReadonlyMap<string, Bot>;

const rosters = new WeakMap<readonly Bot[], Roster>();

/** Made once for each listing. */
export function rosterOf(bots: readonly Bot[]): Roster {
  const known = rosters.get(bots) ?? new Map(bots.map((bot) => [bot.id, bot]));
  rosters.set(bots, known);
  return known;
}
