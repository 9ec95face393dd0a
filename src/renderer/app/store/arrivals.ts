import type { ChatLine } from "../model/lines.ts";
import { messageIdOf } from "../model/rooms.ts";
import type { Core } from "./core.ts";
import type { OutboxItem } from "./ops.ts";

/** A transcript that keeps no keys shows a message at most so much before the time that this window gave it. */
const clocksDiffer = 600_000;

/** By a line's own id, or the one that it had until the transcript showed it. */
export const holds = (chat: readonly ChatLine[], id: string): boolean =>
  chat.some((line) => line.id === id || ("nonce" in line && line.nonce === id));

/** The nonces of the messages that the transcript's lines show. */
export function arrivedIn(chat: readonly ChatLine[], items: readonly OutboxItem[]): Set<string> {
  const own = new Set(items.map(({ nonce }) => nonce));
  const written = chat.filter((line) => line.role === "user").filter(({ id }) => !own.has(id));
  const nonces = new Set(written.map((line) => messageIdOf(line) ?? line.nonce));
  const nameless = written.filter(({ nonce }) => nonce === undefined);
  const arrived = items.filter(({ nonce, accepted, line }) => {
    if (nonces.has(nonce)) return true;
    if (!accepted && line.send?.state !== "sending") return false;
    const copy = nameless.findIndex(
      ({ text, files, at = 0 }) =>
        text === line.text && files.length === line.files.length && at >= (line.at ?? 0) - clocksDiffer,
    );
    if (copy >= 0) nameless.splice(copy, 1);
    return copy >= 0;
  });
  return new Set(arrived.map(({ nonce }) => nonce));
}

const nobody: ReadonlySet<string> = new Set();

/** The transcript's lines with what is still on its way, and the messages of which they show that it has arrived. */
export function withOutbox(
  chat: ChatLine[],
  items: readonly OutboxItem[],
): { lines: ChatLine[]; arrived: ReadonlySet<string> } {
  if (items.length === 0) return { lines: chat, arrived: nobody };
  const arrived = arrivedIn(chat, items);
  const onWay = items.filter(({ nonce }) => !arrived.has(nonce));
  return { lines: onWay.length > 0 ? withLines(chat, onWay) : chat, arrived };
}

/** The transcript's lines with those that are still on their way, each behind the line that it was written after. */
export function withLines(
  chat: readonly ChatLine[],
  own: readonly Pick<OutboxItem, "line" | "after">[],
): ChatLine[] {
  const all = [...chat];
  const placed = new Set<string>();
  for (const { line, after } of own) {
    const there = all.findIndex(({ id }) => id === line.id);
    if (there >= 0) all[there] = line;
    else {
      const before = all.findLastIndex((one) => one.id === after || ("nonce" in one && one.nonce === after));
      let place = before + 1;
      // Only where that line is gone the clocks have to tell.
      if (before < 0) {
        const later = all.findIndex(({ at = 0 }) => at > (line.at ?? 0));
        place = later < 0 ? all.length : later;
      }
      while (placed.has(all[place]?.id ?? "")) place++;
      all.splice(place, 0, line);
    }
    placed.add(line.id);
  }
  return all;
}

const lastAsked = (lines: readonly ChatLine[] = []) => lines.findLast(({ role }) => role === "user")?.id;

/** Whoever looks on while they write from another device has seen all that was there before these lines. */
export function lookedOn({ snapshot, view }: Core, chat: string, next: readonly ChatLine[]) {
  const { entry, loaded, lines } = snapshot();
  const wrote =
    entry?.id === chat && loaded[chat] && view.focused() && lastAsked(next) !== lastAsked(lines[chat]);
  return wrote ? { entry: undefined } : {};
}
