import type { HistoryLimits } from "../../../shared/methods/chats.ts";
import { list, record, string } from "../../../shared/read.ts";
import type { Core } from "./core.ts";
import { chatOf } from "./keys.ts";

/** A page of a transcript. */
export interface Page {
  messages: readonly unknown[];
  /** There are older ones. */
  more: boolean;
}

/** Reads a session's transcript page by page, the newest first; fails where the gateway does. */
export async function* pagesOf(
  core: Core,
  sessionKey: string,
  limits: HistoryLimits,
): AsyncGenerator<Page, void> {
  let cursor: string | undefined;
  do {
    const answer = await core.host.call("chat.history", {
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
