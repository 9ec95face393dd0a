import { isRecord, list, type Raw, record } from "../../../shared/read.ts";
import { keepLines, linesOf, newChat, take } from "./chat.ts";
import type { ChatLine, RunFailure } from "./lines.ts";
import { type MessageReading, ownId, readMessage } from "./message-reading.ts";
import { sameList } from "./same.ts";

/** The lines of a transcript that is read once. `open` while a run of the session is in progress. */
export const parseHistory = (
  botId: string,
  messages: readonly unknown[],
  open = false,
  now = Date.now(),
): ChatLine[] => historyOf(botId)(messages, open, now);

export type HistoryReader = (messages: readonly unknown[], open?: boolean, now?: number) => ChatLine[];

/**
 * Reads a transcript again and again: keep one reader per chat and hand it the whole transcript each time, whether
 * messages were added at the end or in front, replaced or loaded anew. Messages are known by their identity, so
 * hand in the same records for what has not changed: then new messages alone cost time. Lines keep their identity
 * while they say the same, and so does the list.
 */
export function historyOf(botId: string): HistoryReader {
  let day = 0;
  let seen: unknown[] = [];
  let readings: MessageReading[] = [];
  let chat = newChat(botId);
  let lines: ChatLine[] = [];

  return (messages, open = false, now = Date.now()) => {
    const today = new Date(now).setHours(0, 0, 0, 0);
    const grown = today === day && seen.every((message, index) => message === messages[index]);
    const known = new Map<unknown, MessageReading>();
    if (!grown) {
      for (const [index, message] of today === day ? seen.entries() : []) {
        if (ownId(message) !== undefined) known.set(message, readings[index]!);
      }
      day = today;
      seen = [];
      readings = [];
      chat = newChat(botId);
    }
    for (const message of messages.slice(seen.length)) {
      const reading =
        known.get(message) ?? readMessage(message, ownId(message) ?? `${botId}-${seen.length}`, now);
      seen.push(message);
      readings.push(reading);
      take(chat, reading);
    }
    if (!grown) keepLines(chat, lines);
    lines = sameList(lines, linesOf(chat, open));
    return lines;
  };
}

const nameless = "出错了。";

const written = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

/** How the last run failed before it could reply; nothing when it did reply or was stopped. */
export function failureOf(messages: readonly unknown[]): RunFailure | undefined | "keep" {
  for (let index = messages.length - 1; index >= 0; index--) {
    const message = record(messages[index]);
    if (message.role === "user") return "keep";
    if (message.role === "custom" && message.customType === "run-failed-before-reply") {
      return reported(message);
    }
    if (message.role !== "assistant") continue;
    if (message.stopReason === "error") {
      return { raw: written(message.errorMessage) ? message.errorMessage : nameless };
    }
    if (message.stopReason === "aborted" || replied(message)) return undefined;
  }
  return "keep";
}

function reported({ vezuzidoRunError, content }: Raw): RunFailure {
  const { summary, cause } = record(vezuzidoRunError);
  const reason = record(cause).failoverReason;
  const raw = written(summary) ? summary : written(content) ? content : nameless;
  return typeof reason === "string" ? { raw, reason } : { raw };
}

const replied = ({ content }: Raw): boolean =>
  written(content) ||
  list(content).some(
    (part) =>
      isRecord(part) &&
      ((part.type === "text" && written(part.text)) ||
        part.type === "toolCall" ||
        part.type === "tool_use" ||
        part.type === "toolUse"),
  );
