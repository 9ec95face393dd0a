import { cut } from "../../../shared/read.ts";
import type { Look } from "./looks.ts";

// The text of a message that is not yet sent: plain, but for quotes and for the names of Bots and apps.

/** Who or what a draft can name with "@<name>". */
export type MentionTarget =
  | { kind: "bot"; id: string; name: string; look: Look }
  /**
   * An account of an `app`. The state is "connected", "needs_reauth" or another word of the connector directory; `who`
   * is signed in there.
   */
  | { kind: "app"; id: string; app: string; name: string; state: string; who?: string }
  | { kind: "all"; id: string; name: string };

interface DraftPart {
  kind: "text" | "quote";
  text: string;
}

export const isQuoteLine = (line: string): boolean => line === ">" || line.startsWith("> ");

/** What a run of quote lines quotes. */
export const unquoted = (lines: readonly string[]): string => lines.map((line) => line.slice(2)).join("\n");

/** The quotes of a draft and what stands between them; one blank line after a quote belongs to it. */
export function splitQuoted(text: string): DraftPart[] {
  const lines = text.split("\n");
  const parts: DraftPart[] = [];
  let from = 0;
  while (from < lines.length) {
    const quote = isQuoteLine(lines[from]!);
    let to = from + 1;
    while (to < lines.length && isQuoteLine(lines[to]!) === quote) to++;
    const run = lines.slice(from, to);
    parts.push(quote ? { kind: "quote", text: unquoted(run) } : { kind: "text", text: run.join("\n") });
    from = quote && lines[to]?.trim() === "" ? to + 1 : to;
  }
  return parts;
}

/** A text as the lines of a quote. */
export const quoteBlock = (text: string): string =>
  text
    .split("\n")
    .map((line) => (line.trim() ? `> ${line}` : ">"))
    .join("\n");

const longestLabel = 20;

/** A quote in a few words. */
export function quoteLabel(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  return `“${line.length > longestLabel ? `${cut(line, longestLabel).trimEnd()}…` : line}”`;
}

const longestQuote = 20_000;

/** What a person selected, as it is quoted; nothing when there is nothing to read in it. */
export function prepareQuote(selected: string): string | undefined {
  const text = selected.replace(/\r\n?/g, "\n").trim();
  if (text === "") return undefined;
  return text.length > longestQuote ? `${cut(text, longestQuote).trimEnd()}\n[quote truncated]` : text;
}

/** Answers what puts a target in place of each "@<name>" in a text; of two names that fit, the longer one. */
export function mentionFinder<T extends { name: string }>(
  targets: readonly T[],
): (text: string) => (string | T)[] {
  const byName = new Map(targets.toReversed().map((target) => [target.name, target]));
  byName.delete("");
  if (byName.size === 0) return (text) => (text ? [text] : []);
  const names = [...byName.keys()].sort((one, other) => other.length - one.length);
  const named = new RegExp(`@(${names.map(literal).join("|")})`);
  return (text) =>
    text.split(named).flatMap((piece, index) => (index % 2 === 1 ? byName.get(piece)! : piece || []));
}

const literal = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&");
