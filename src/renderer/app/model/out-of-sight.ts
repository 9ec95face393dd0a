import { type ChatLine, isUnsent } from "./lines.ts";
import { countsAsUnread } from "./roles.ts";

/** A message that stands in the composer again, to be written anew. */
export interface Rewriting {
  /** As long as the new one is not sent, it and all up to `last` are only out of sight here. */
  id?: string;
  last?: string;
  /** The line above it. */
  above?: string;
  /** It was cut off already, and this version of the chat still has it. */
  leaf?: string;
}

/** From where to where the message that is being rewritten stands, with what goes with it. */
function placeOf(lines: readonly ChatLine[], { id, last }: Rewriting): [from: number, to: number] {
  if (id === undefined) return [0, 0];
  const first = lines.findIndex((line) => line.id === id);
  const end = lines.findLastIndex((line) => line.id === last);
  if (first < 0 && end < 0) return [0, 0];
  return [Math.max(first, 0), end < 0 ? lines.length : end + 1];
}

/** The lines but for the message that is being rewritten and what goes with it. */
export function inSight(lines: ChatLine[], mark: Rewriting): ChatLine[] {
  const [from, to] = placeOf(lines, mark);
  return from < to ? lines.toSpliced(from, to - from) : lines;
}

/** Those others. */
export const outOfSight = (lines: readonly ChatLine[], mark: Rewriting): ChatLine[] =>
  lines.slice(...placeOf(lines, mark));

/** How many messages have come since, which would be cut off with the others. */
export function newsSince(lines: readonly ChatLine[], { id, above }: Rewriting): number {
  if (id === undefined) return 0;
  const since = lines.slice(lines.findLastIndex((line) => line.id === above) + 1);
  return since.filter((line) => countsAsUnread(line) || (line.role === "user" && !isUnsent(line))).length;
}
