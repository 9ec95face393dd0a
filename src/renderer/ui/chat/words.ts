import type { ChatLine } from "../../app/model/lines.ts";
import type { LiveTurn } from "../../app/model/live.ts";
import { said } from "../../app/model/text.ts";

const lately = 12;
const earlyMs = 5000;

/** What a running reply has said that no line of the chat holds yet. */
export function wordsOf({ held = [], text, startedAt }: LiveTurn, lines: readonly ChatLine[]): string[] {
  const known = lines.slice(-lately).flatMap((line) => (line.role === "bot" ? line : []));
  const stands = (words: string) =>
    known.some((line) => {
      const written = line.text.trim();
      const ofThisTurn = line.at !== undefined && line.at >= startedAt - earlyMs;
      return ofThisTurn ? written.startsWith(words) : written === words;
    });
  const all = new Set([...held, text].map(said));
  return [...all].filter((words) => words !== "" && !stands(words));
}
