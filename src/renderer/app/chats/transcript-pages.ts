import type { Host } from "../../../shared/channels.ts";
import type { HistoryLimits, HistoryPage, TranscriptMessage } from "../../../shared/methods/chats.ts";
import { type Fields, list, type Outside, record, string } from "../../../shared/read.ts";
import { chatOf } from "../model/session-keys.ts";
import { textOf } from "../model/text.ts";

interface From {
  host: Pick<Host, "call">;
}

/** What the gateway says of a transcript; no messages when it says nothing. */
export type HistoryAnswer = Fields<HistoryPage> & { messages?: readonly Outside<TranscriptMessage>[] };

type Wanted = HistoryLimits & { cursor?: string };

/** Whoever asks for less wants no more than that of each message. */
const excerpt = 20_000;
const longest = 4_000_000;

const isCutOff = (entry: unknown, most: number): boolean => {
  const { message = entry } = record(entry);
  return record(message).role !== "toolResult" && textOf(message).length >= most;
};

/** Pages are asked for with a limit, and once more where a message is longer: nothing that was said is cut off. */
async function ask({ host }: From, sessionKey: string, wanted: Wanted): Promise<Fields<HistoryPage>> {
  const read = async (limits: Wanted) =>
    record(await host.call("chat.history", { ...chatOf(sessionKey), ...limits }));
  const { maxChars = 0, toolResultMaxChars = maxChars } = wanted;
  const answer = await read(wanted);
  const whole = maxChars < excerpt || !list(answer.messages).some((entry) => isCutOff(entry, maxChars));
  return whole ? answer : read({ ...wanted, maxChars: longest, toolResultMaxChars });
}

/** Asks for the newest messages, or for those before or since a cursor. */
export async function askHistory(from: From, sessionKey: string, wanted: Wanted): Promise<HistoryAnswer> {
  try {
    const answer = await ask(from, sessionKey, wanted);
    return { ...answer, messages: Array.isArray(answer.messages) ? list(answer.messages) : undefined };
  } catch {
    return {};
  }
}

export const isIdle = ({ sessionInfo }: HistoryAnswer): boolean => record(sessionInfo).hasActiveRun === false;

/** A page of a transcript. */
interface TranscriptPage {
  messages: readonly unknown[];
  /** There are older ones. */
  more: boolean;
}

/** Reads a session's transcript page by page, the newest first; fails where the gateway does. */
export async function* pagesOf(
  from: From,
  sessionKey: string,
  limits: HistoryLimits,
): AsyncGenerator<TranscriptPage, void> {
  let cursor: string | undefined;
  do {
    const answer = await ask(from, sessionKey, { ...limits, ...(cursor && { cursor }) });
    const { messages, hasMore, olderCursor } = answer;
    const page = list(messages);
    cursor = page.length > 0 && hasMore !== false ? string(olderCursor) : "";
    yield { messages: page, more: cursor !== "" };
  } while (cursor);
}
