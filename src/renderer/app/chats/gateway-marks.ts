import { type ChatLine, isUnsent } from "../model/lines.ts";

// A gateway says nothing by which it could be told from others, but no two have had the same conversations.

/** So many messages of each chat are enough. */
const ofChat = 20;

export const marksIn = (lines: readonly ChatLine[]): string[] =>
  lines.flatMap((line) => (line.at === undefined || isUnsent(line) ? [] : `${line.at} ${line.id}`));

/** What tells the gateway of these chats, by their ids, from others. */
export const marksOf = (chats: Readonly<Record<string, readonly ChatLine[]>>): string[] =>
  Object.values(chats).flatMap((lines) => marksIn(lines.slice(-ofChat)));
