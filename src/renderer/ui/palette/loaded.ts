import type { BotLine, ChatLine, UserLine } from "../../app/model/lines.ts";
import { plain } from "../../app/model/text.ts";
import { fold } from "./text.ts";

// The messages that the window holds, ready to be searched.

type Chats = Readonly<Record<string, readonly ChatLine[]>>;
type Spoken = UserLine | BotLine;

export interface LoadedHit {
  chat: string;
  line: Spoken;
}

const texts = new WeakMap<ChatLine, string>();
/** Lists all of whose lines have their text. */
const read = new WeakSet<readonly ChatLine[]>();

const isSpoken = (line: ChatLine): line is Spoken => line.role === "user" || line.role === "bot";

/** Reads on until the time is up; true when every line has been read. */
export function readOn(chats: Chats, hasTime: () => boolean): boolean {
  for (const lines of Object.values(chats)) {
    if (read.has(lines)) continue;
    for (const line of lines) {
      if (!isSpoken(line) || texts.has(line)) continue;
      if (!hasTime()) return false;
      texts.set(line, fold(plain(line.text)));
    }
    read.add(lines);
  }
  return true;
}

const most = 50;
const timeOf = ({ line: { at = 0 } }: LoadedHit): number => at;

/** The newest lines that hold every word, among those that have been read; newest first. */
export function search(
  chats: Chats,
  words: readonly string[],
  isKnown: (chat: string) => boolean,
): LoadedHit[] {
  const found: LoadedHit[] = [];
  for (const [chat, lines] of Object.entries(chats)) {
    if (!isKnown(chat)) continue;
    for (const line of lines) {
      const { at = 0 } = line;
      // What would not be listed is not searched either.
      if (found.length === most && at <= timeOf(found[most - 1]!)) continue;
      const text = texts.get(line);
      if (text === undefined || !isSpoken(line) || !words.every((word) => text.includes(word))) continue;
      const older = found.findIndex((hit) => timeOf(hit) < at);
      found.splice(older < 0 ? found.length : older, 0, { chat, line });
      if (found.length > most) found.pop();
    }
  }
  return found;
}
