import { list, type Raw, record } from "../../../shared/read.ts";
import type { Core } from "./core.ts";
import { idOf } from "./keys.ts";

/** A page of a transcript. */
export interface Page {
  messages: readonly unknown[];
  /** There are older ones. */
  more: boolean;
}

/** Reads a session's transcript page by page, the newest first; fails where the gateway does. */
export async function* pagesOf(core: Core, sessionKey: string, limits: Raw): AsyncGenerator<Page, void> {
  let cursor: unknown;
  do {
    const answer = await core.host.call("chat.history", {
      sessionKey,
      agentId: idOf(sessionKey),
      ...limits,
      ...(cursor ? { cursor } : {}),
    });
    const { messages, hasMore, olderCursor } = record(answer);
    const page = list(messages);
    cursor = page.length > 0 && hasMore !== false && typeof olderCursor === "string" && olderCursor;
    yield { messages: page, more: Boolean(cursor) };
  } while (cursor);
}
