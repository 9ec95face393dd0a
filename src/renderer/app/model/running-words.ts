import { cut } from "../../../shared/read.ts";
import type { BotLine, ChatLine } from "./lines.ts";
import type { LiveTurn } from "./live.ts";
import { isDrawn } from "./roles.ts";
import { said } from "./text.ts";

const lately = 12;
const earlyMs = 5000;
const longest = 200_000;

/** Nobody reads along any further; the rest is there once the reply has ended. */
export const followed = (words: string): string => cut(words, longest);

/** What a running reply will be once a line of the chat holds it. */
export const reply: BotLine = { id: "", role: "bot", text: "…", files: [] };

/** In a room, of the member that speaks. */
type Speech = LiveTurn & { speaker?: string };

/** What a running reply has said that no line of the chat holds yet. */
export const wordsOf = (turn: Speech, lines: readonly ChatLine[]): string[] =>
  textsOf(turn).filter((words) => !holderOf(words, turn, latest(lines)));

const textsOf = ({ held = [], text }: LiveTurn): string[] =>
  [...new Set([...held, text].map(said))].filter((words) => words !== "");

/** The line that holds what the reply has said. */
function holderOf(words: string, turn: Speech, lines: readonly ChatLine[]): ChatLine | undefined {
  const asked = lines.findLastIndex(({ role }) => role === "user");
  return lines.find((line, index) => {
    if (line.role !== "bot" || line.speaker !== turn.speaker) return false;
    const written = line.text.trim();
    const ofThisTurn = line.at !== undefined && line.at >= turn.startedAt - earlyMs;
    // The gateway's clock may be another; but an earlier answer in the same words is not this one.
    return ofThisTurn ? holds(written, words) : index > asked && written === words;
  });
}

/** The gateway hands out the beginning of a very long text first. */
const holds = (written: string, words: string): boolean =>
  written.startsWith(words) || (written.length > 10_000 && words.startsWith(written.slice(0, -100)));

export interface ReplyPart {
  key: string;
  words: string;
  /** The reply goes on with it. */
  grows: boolean;
}

interface Replies {
  /** What no line holds yet. */
  texts: readonly ReplyPart[];
  /** By line: the key of the text that it came to hold. */
  keys: ReadonlyMap<string, string>;
}

/**
 * Follows what running replies say, and which line comes to hold it: under the same key, the line takes over what
 * stands on the screen.
 */
export function createReplies(): (turn: LiveTurn | undefined, lines: readonly ChatLine[]) => Replies {
  const keys = new Map<string, string>();
  let made = 0;
  let last: { turn: LiveTurn; texts: ReplyPart[] } | undefined;
  let before = new Set<string>();

  return (turn, lines) => {
    const known = latest(lines);
    const taken = new Set(keys.values());
    if (turn) {
      const free = last?.texts.filter(({ key }) => !taken.has(key)) ?? [];
      const texts = textsOf(turn).map((words): ReplyPart => {
        const at = free.findIndex((text) => words.startsWith(text.words));
        const key = at < 0 ? `reply ${++made}` : free.splice(at, 1)[0]!.key;
        return { key, words, grows: words === said(turn.text) };
      });
      last = { turn, texts };
    }
    for (const { key, words } of last?.texts ?? []) {
      const fresh = known.filter(({ id }) => !before.has(id) && !keys.has(id));
      const holder = taken.has(key) ? undefined : holderOf(words, last!.turn, fresh);
      if (holder) keys.set(holder.id, key);
    }
    before = new Set(known.map(({ id }) => id));
    if (!turn) last = undefined;
    return { keys, texts: last?.texts.filter(({ words }) => !holderOf(words, last!.turn, known)) ?? [] };
  };
}

/** The last lines that are drawn. */
function latest(lines: readonly ChatLine[]): ChatLine[] {
  const found: ChatLine[] = [];
  for (let index = lines.length - 1; index >= 0 && found.length < lately; index--) {
    if (isDrawn(lines[index]!)) found.unshift(lines[index]!);
  }
  return found;
}
