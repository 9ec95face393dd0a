/*
 * Cuts a session's transcript into what a reader asked for: the messages added since a delta
 * cursor, or a page that ends at an older position or at the newest message. Every answer carries
 * a fresh delta cursor, so a reader can load a page once and then follow the changes. Texts are
 * shortened on the way out.
 */
import type { HistoryPage } from "../../../shared/methods/chats.ts";
import { numeric } from "../../../shared/read.ts";
import type { Message, Stored } from "./message.ts";
import type { Params } from "./realm.ts";
import { activity, type Session } from "./sessions.ts";

const olderMark = "older:";

/**
 * A page of a transcript. Within one epoch messages are only added, so a cursor is a position: the changes since a
 * delta cursor are what stands behind it.
 */
export function pageOf(session: Session, params: Params): HistoryPage {
  const { messages, epoch, runs } = session;
  const cursor = typeof params.cursor === "string" ? params.cursor : "";
  const shorten = (message: Stored) => shortened(message, params);
  const common = {
    deltaCursor: `${epoch}.${messages.length}`,
    sessionInfo: { hasActiveRun: activity(session).hasActiveRun },
  };

  // "3.12" reads as epoch 3, position 12. An empty cursor has no position and "older:40" gives no
  // number, so both go on to the paging below, as does a cursor from another epoch.
  const [told, position] = cursor.split(".").map(Number);
  if (told === epoch && position !== undefined)
    return { ...common, kind: "delta", messages: messages.slice(position).map(shorten), hasMore: false };

  const end = cursor.startsWith(olderMark)
    ? Math.min(numeric(cursor.slice(olderMark.length)) ?? 0, messages.length)
    : messages.length;
  // With 100 messages and a limit of 30 the page starts at 70 and hands out "older:70", which
  // leads to 40 through 69. The inner maximum keeps a limit of 0 from giving an empty page that
  // never moves on.
  const start = Math.max(0, end - Math.max(1, numeric(params.limit) ?? messages.length));
  const run = runs[0];
  return {
    ...common,
    messages: messages.slice(start, end).map(shorten),
    hasMore: start > 0,
    ...(start > 0 && { olderCursor: `${olderMark}${start}` }),
    ...(run && {
      inFlightRun: { runId: run.id, startedAt: run.startedAt, text: run.text, events: run.events },
    }),
  };
}

function shortened(message: Stored, { maxChars, toolResultMaxChars }: Params): Stored {
  const most = numeric(message.role === "toolResult" ? toolResultMaxChars : maxChars);
  if (most === undefined) return message;
  // The mark is added after the cut, so a shortened text is one character longer than the limit.
  const short = (text: string) => (text.length > most ? `${text.slice(0, most)}…` : text);
  const content: Message["content"] =
    typeof message.content === "string"
      ? short(message.content)
      : message.content.map((part) => (part.type === "text" ? { ...part, text: short(part.text) } : part));
  // A copy, so the transcript keeps its full text.
  return { ...message, content };
}
