import type { Bot } from "../../app/model/bots.ts";

/** Whom the panel can ask: the primary Bot, then the pinned ones, then all others. */
export function askable(
  bots: readonly Bot[],
  defaultId: string | undefined,
  pins: readonly string[] = [],
): Bot[] {
  const first = [defaultId, ...pins];
  const rank = ({ id }: Bot) => (first.includes(id) ? first.indexOf(id) : first.length);
  return bots.filter(({ room }) => !room).sort((one, other) => rank(one) - rank(other));
}
