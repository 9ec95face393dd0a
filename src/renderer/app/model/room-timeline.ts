import type { ChatLine, UserLine } from "./lines.ts";
import { askedAtOnce, copiesIn, copyName, mergeRoom, type RoomPart, sameMessage } from "./rooms.ts";

export interface Timeline {
  /** The same list as before while it says the same. */
  lines: ChatLine[];
  /** What of the members was read anew for it. */
  news: readonly RoomPart[];
  /** The room's line that shows a message as a member got it. */
  copyOf(line: UserLine): UserLine | undefined;
}

const timeOf = (line?: ChatLine): number => line?.at || Number.POSITIVE_INFINITY;

/** When the first line was written by which the members differ from before. */
function changedAt(before: readonly RoomPart[], now: readonly RoomPart[]): number {
  if (before.length !== now.length) return Number.NEGATIVE_INFINITY;
  const times = now.map(({ member, lines }, place) => {
    const old = before[place]!;
    if (old.member !== member) return Number.NEGATIVE_INFINITY;
    let at = 0;
    while (at < lines.length && lines[at] === old.lines[at]) at++;
    return Math.min(timeOf(lines[at]), timeOf(old.lines[at]));
  });
  return Math.min(...times);
}

const isTimeless = ({ lines }: RoomPart): boolean => lines.some(({ at }) => !at);

/** How many lines stand before that time. */
function countBefore(lines: readonly ChatLine[], time: number): number {
  let count = lines.length;
  while (count > 0 && timeOf(lines[count - 1]) >= time) count--;
  return count;
}

/**
 * Merges what a room's members have, as `mergeRoom` does, again and again: keep one for each room. Only what is new and
 * what stands near it costs time, however long the room is.
 */
export function createTimeline(): (parts: readonly RoomPart[], before: ChatLine[]) => Timeline {
  let known: readonly RoomPart[] = [];
  let lines: ChatLine[] | undefined;
  /** By what names the message in each copy. */
  const asked = new Map<string, UserLine>();

  return (parts, before) => {
    const changed = lines && !parts.some(isTimeless) ? changedAt(known, parts) : Number.NEGATIVE_INFINITY;
    known = parts;
    // Copies of one message lie that far apart.
    const from = changed - sameMessage;
    const kept = lines ? countBefore(lines, from) : 0;
    const last = lines ? lines.slice(kept) : before;
    for (const line of last) if (line.role === "user") asked.delete(copyName(line) ?? "");
    const isNew = (line: ChatLine) => line.role !== "user" || !asked.has(copyName(line) ?? "");
    const news = parts.map(({ member, lines }) => ({
      member,
      lines: lines.slice(countBefore(lines, from)).filter(isNew),
    }));
    const merged = mergeRoom(askedAtOnce(news), last);
    if (!lines || merged !== last) lines = kept > 0 ? [...lines!.slice(0, kept), ...merged] : merged;
    for (const line of merged) {
      const name = line.role === "user" && copyName(line);
      if (name) asked.set(name, line);
    }
    const near = copiesIn(merged);
    const copyOf = (line: UserLine) => asked.get(copyName(line) ?? "") ?? near(line);
    return { lines, news, copyOf };
  };
}
