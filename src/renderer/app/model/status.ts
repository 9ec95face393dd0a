import { cut } from "../../../shared/read.ts";
import type { Approval } from "../../../shared/records.ts";
import { type ChatLine, keyOfLine } from "./lines.ts";
import { countsAsUnread, waitsFor } from "./roles.ts";
import { plain } from "./text.ts";

const counts = new WeakMap<readonly ChatLine[], { seen: string; count: number }>();

/** How many lines the Bot added since the one that was last seen; "start" when none was. */
export function unread(lines: readonly ChatLine[] | undefined, seen: string | undefined): number {
  if (!lines?.length || !seen) return 0;
  const known = counts.get(lines);
  if (known?.seen === seen) return known.count;
  const last = seen === "start" ? -1 : lines.findLastIndex(({ id }) => id === seen);
  const counted = seen === "start" || last >= 0;
  const count = counted ? lines.slice(last + 1).filter(countsAsUnread).length : 0;
  counts.set(lines, { seen, count });
  return count;
}

const left = new WeakMap<readonly ChatLine[], { hidden: readonly string[]; lines: readonly ChatLine[] }>();

/** The lines that the person has not deleted; the same list as long as nothing of this changes. */
export function undeleted(
  lines: readonly ChatLine[] = [],
  hidden: readonly string[] = [],
): readonly ChatLine[] {
  if (hidden.length === 0) return lines;
  const known = left.get(lines);
  if (known?.hidden === hidden) return known.lines;
  const away = new Set(hidden);
  const rest = lines.filter(({ id }) => !away.has(id));
  left.set(lines, { hidden, lines: rest });
  return rest;
}

/** A thread's lines are marked among those of its Bot's chat, in which no line is called so. */
export const markInThread = (thread: string, line: ChatLine): string => `${thread} ${keyOfLine(line)}`;

/** The same of a thread; `hidden` are the marks of its Bot's chat. */
export function undeletedIn(
  thread: string,
  lines: readonly ChatLine[],
  hidden: readonly string[] = [],
): readonly ChatLine[] {
  const away = new Set(hidden.filter((mark) => mark.startsWith(thread)));
  return away.size === 0 ? lines : lines.filter((line) => !away.has(markInThread(thread, line)));
}

/** When a line was written, or the nearest one before it that tells. */
export function lineAt(lines: readonly ChatLine[], id: string): number | undefined {
  let place = lines.findLastIndex((line) => line.id === id);
  while (place >= 0 && lines[place]?.at === undefined) place--;
  return lines[place]?.at;
}

/** The last line that was written by then, or "start". */
export function seenLine(lines: readonly ChatLine[], time: number): string {
  let seen = "start";
  for (const { id, at } of lines) {
    if (at === undefined) continue;
    if (at > time) break;
    seen = id;
  }
  return seen;
}

/** What the Bot waits for the person to do. */
export function awaiting(
  lines: readonly ChatLine[] | undefined,
  approvals: readonly Approval[] = [],
): string | undefined {
  if (approvals[0]) return approvals[0].title;
  const last = lines?.at(-1);
  return last && waitsFor(last);
}

/** The sentence that tells best what a long text is about. */
export function summaryOf(text: string): string | undefined {
  const paragraphs = text
    .replace(/```[\s\S]*?```/g, "\n")
    .replace(/^[^\S\n]*\|.*$/gm, "")
    .split(/\n\s*\n/)
    .map(plain)
    .filter((paragraph) => paragraph !== "");
  const sentence = paragraphs.find((one) => one.length >= 20 && /[，。；！？,.;!?]./.test(one));
  const best = sentence ?? paragraphs.find((one) => one.length >= 25) ?? paragraphs[0];
  return best && cut(best, 140);
}
