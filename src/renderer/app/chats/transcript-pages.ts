import type { Host } from "../../../shared/channels.ts";
import type { HistoryLimits, HistoryPage, TranscriptMessage } from "../../../shared/methods/chats.ts";
import { type Fields, list, type Outside, record, string } from "../../../shared/read.ts";
import { chatOf } from "../model/session-keys.ts";

interface From {
  host: Pick<Host, "call">;
}

/** What the gateway says of a transcript; no messages when it says nothing. */
export type HistoryAnswer = Fields<HistoryPage> & { messages?: readonly Outside<TranscriptMessage>[] };

/** Asks for the newest messages, or for those before or since a cursor. */
export async function askHistory(
  { host }: From,
  sessionKey: string,
  wanted: HistoryLimits & { cursor?: string },
): Promise<HistoryAnswer> {
  try {
    const answer = record(await host.call("chat.history", { ...chatOf(sessionKey), ...wanted }));
    return { ...answer, messages: Array.isArray(answer.messages) ? list(answer.messages) : undefined };
  } catch {
    return {};
  }
}

export const isIdle = ({ sessionInfo }: HistoryAnswer): boolean => record(sessionInfo).hasActiveRun === false;

/** A page of a transcript. */
export interface TranscriptPage {
  messages: readonly unknown[];
  /** There are older ones. */
  more: boolean;
}

/** Reads a session's transcript page by page, the newest first; fails where the gateway does. */
export async function* pagesOf(
  { host }: From,
  sessionKey: string,
  limits: HistoryLimits,
): AsyncGenerator<TranscriptPage, void> {
  let cursor: string | undefined;
  do {
    const answer = await host.call("chat.history", {
      ...chatOf(sessionKey),
      ...limits,
      ...(cursor && { cursor }),
    });
    const { messages, hasMore, olderCursor } = record(answer);
    const page = list(messages);
    cursor = page.length > 0 && hasMore !== false ? string(olderCursor) : "";
    yield { messages: page, more: cursor !== "" };
  } while (cursor);
}
