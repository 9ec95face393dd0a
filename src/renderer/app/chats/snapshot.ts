import type { Clock } from "../../../shared/clock.ts";
import { amount, isRecord, list, record, shape, written } from "../../../shared/read.ts";
import type { Place } from "../../../shared/records.ts";
import type { Bot } from "../model/bots.ts";
import { type ChatLine, isUnsent } from "../model/lines.ts";
import { fallbackLook, lookOf } from "../model/looks.ts";
import type { Room } from "../model/rooms.ts";
import { idOf } from "../model/session-keys.ts";
import type { ThreadInfo } from "../model/thread-info.ts";
import { type KeyStorage, readJson, thisPage, write } from "../surroundings/surroundings.ts";

const isRoomRecord = (value: unknown): value is Room =>
  isRecord(value) && typeof value.gid === "string" && Array.isArray(value.members);

const isLine = (value: unknown): value is ChatLine =>
  isRecord(value) && typeof value.id === "string" && typeof value.role === "string";

const isThread = (value: unknown): value is ThreadInfo =>
  isRecord(value) && [value.key, value.bot, value.title].every((name) => typeof name === "string");

const readMarks = shape({
  place: (value): Place | undefined => (value === "local" || value === "cloud" ? value : undefined),
  defaultId: written,
  selection: written,
  rooms: (value) => list(value).filter(isRoomRecord),
  threads: (value) => list(value).filter(isThread),
  /** By chat id, and by session key those of threads. */
  lines: (value): Readonly<Record<string, ChatLine[]>> =>
    Object.fromEntries(Object.entries(record(value)).map(([id, lines]) => [id, list(lines).filter(isLine)])),
  /** When it was written. */
  at: amount,
});

/** The last listing and the ends of the chats, for a window's first paint. */
export type Snapshot = ReturnType<typeof readMarks> & { bots: Bot[] };

interface Surroundings {
  storage: KeyStorage;
  clock: Pick<Clock, "now">;
}

const key = "halvex.snapshot";
const mostLines = 40;
const fewestLines = 6;
const longestChat = 160_000;
/** In characters. A browser keeps some five million for all of a page's keys, and a million take it 10 ms. */
const longest = 800_000;

export function readSnapshot({ storage }: Pick<Surroundings, "storage"> = thisPage): Snapshot | undefined {
  const raw = record(readJson(storage, key));
  const marks = readMarks(raw);
  const bots = list(raw.bots).flatMap((entry) => {
    const bot = entry as Bot;
    if (!isRecord(entry) || typeof bot.id !== "string" || typeof bot.name !== "string") return [];
    return { ...bot, look: lookOf(bot.look) ?? fallbackLook(bot.id, bot.id === marks.defaultId) };
  });
  return bots.length > 0 ? { ...marks, bots } : undefined;
}

export const dropSnapshot = ({ storage }: Pick<Surroundings, "storage"> = thisPage): void =>
  storage.removeItem(key);

/** Keeps as many chats as fit, the latest first, then threads; what did not change is not serialised again. */
export function writeSnapshot(
  { bots, rooms, threads = [], lines, ...marks }: Omit<Snapshot, "at" | "threads"> & Partial<Snapshot>,
  { storage, clock }: Surroundings = thisPage,
): void {
  const head = [
    JSON.stringify({ ...marks, at: clock.now() }).slice(0, -1),
    `"bots":${textOf(bots)}`,
    `"rooms":${textOf(rooms)}`,
    `"threads":${textOf(threads)}`,
    '"lines":{',
  ].join(",");
  const latest = (id: string, chat: readonly ChatLine[]) =>
    id === marks.selection ? clock.now() : (chat.findLast(({ at }) => at !== undefined)?.at ?? 0);
  const chats = Object.entries(lines)
    .filter(([, chat]) => chat.length > 0)
    .map(([id, chat]) => ({ id, chat, at: latest(id, chat), aside: idOf(id) === undefined ? 0 : 1 }))
    .sort((one, other) => one.aside - other.aside || other.at - one.at);

  let left = longest - head.length;
  const kept: string[] = [];
  for (const { id, chat } of chats) {
    const entry = `${JSON.stringify(id)}:${textOf(chat, endText)}`;
    left -= entry.length + 1;
    if (left < 0) break;
    kept.push(entry);
  }
  while (!write(storage, key, `${head}${kept.join(",")}}}`)) {
    if (kept.length === 0) {
      dropSnapshot({ storage });
      return;
    }
    kept.length = Math.floor(kept.length / 2);
  }
}

const texts = new WeakMap<object, string>();

function textOf<T extends object>(value: T, make: (value: T) => string = JSON.stringify): string {
  const text = texts.get(value) ?? make(value);
  texts.set(value, text);
  return text;
}

/** The end of a chat, as JSON. */
function endText(lines: readonly ChatLine[]): string {
  const kept: string[] = [];
  let length = 1;
  for (let at = lines.length - 1; at >= 0 && kept.length < mostLines; at--) {
    const line = lines[at]!;
    // What is still on its way stands in an outbox; here it would look delivered.
    if (line.role === "steps" || isUnsent(line)) continue;
    const text = JSON.stringify(line);
    length += text.length + 1;
    if (kept.length >= fewestLines && length > longestChat) break;
    kept.unshift(text);
  }
  return `[${kept.join(",")}]`;
}
