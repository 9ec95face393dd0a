import type { ChatLine } from "../../app/model/lines.ts";
import type { LiveTurn } from "../../app/model/live.ts";
import { isDrawn } from "../../app/model/roles.ts";
import { said } from "../../app/model/text.ts";

const lately = 12;
const earlyMs = 5000;

/** What a running reply has said that no line of the chat holds yet. */
export function wordsOf({ held = [], text, startedAt }: LiveTurn, lines: readonly ChatLine[]): string[] {
  const known = latest(lines);
  const asked = known.findLastIndex(({ role }) => role === "user");
  const stands = (words: string) =>
    known.some((line, index) => {
      if (line.role !== "bot") return false;
      const written = line.text.trim();
      const ofThisTurn = line.at !== undefined && line.at >= startedAt - earlyMs;
      // The gateway's clock may be another; but an earlier answer in the same words is not this one.
      return ofThisTurn ? written.startsWith(words) : index > asked && written === words;
    });
  const all = new Set([...held, text].map(said));
  return [...all].filter((words) => words !== "" && !stands(words));
}

/** The last lines that are drawn. */
function latest(lines: readonly ChatLine[]): ChatLine[] {
  const found: ChatLine[] = [];
  for (let index = lines.length - 1; index >= 0 && found.length < lately; index--) {
    if (isDrawn(lines[index]!)) found.unshift(lines[index]!);
  }
  return found;
}
