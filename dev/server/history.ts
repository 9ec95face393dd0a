type Message = Record<string, unknown> & { id: string };

interface Told {
  text: string;
  version: number;
}

/** What clients have been told of one chat, so that a later question can be answered with the changes alone. */
interface Log {
  epoch: number;
  version: number;
  told: Map<string, Told>;
}

export interface HistoryQuestion {
  limit?: unknown;
  cursor?: unknown;
  maxChars?: unknown;
  toolResultMaxChars?: unknown;
}

const older = "older:";

/** Pages and changes of the chats, whose whole transcripts the world keeps. */
export function createHistory() {
  const logs = new Map<string, Log>();

  /** A message that is gone makes every earlier cursor void. */
  function follow(key: string, messages: Message[]): Log {
    let log = logs.get(key);
    const ids = new Set(messages.map((message) => message.id));
    if (!log || [...log.told.keys()].some((id) => !ids.has(id)))
      log = { epoch: (log?.epoch ?? 0) + 1, version: 0, told: new Map() };
    logs.set(key, log);
    for (const message of messages) {
      const text = JSON.stringify(message);
      if (log.told.get(message.id)?.text === text) continue;
      log.version += 1;
      log.told.set(message.id, { text, version: log.version });
    }
    return log;
  }

  return (key: string, messages: Message[], question: HistoryQuestion) => {
    const log = follow(key, messages);
    const deltaCursor = `${log.epoch}.${log.version}`;
    const cursor = typeof question.cursor === "string" ? question.cursor : "";
    const shorten = (message: Message) => shortened(message, question);

    const [epoch, version] = cursor.split(".").map(Number);
    if (epoch === log.epoch && version !== undefined) {
      const changed = messages.filter((message) => (log.told.get(message.id)?.version ?? 0) > version);
      return { kind: "delta", messages: changed.map(shorten), hasMore: false, deltaCursor };
    }

    const limit = typeof question.limit === "number" ? Math.max(1, question.limit) : 200;
    const end = cursor.startsWith(older)
      ? Math.max(
          0,
          messages.findIndex((message) => message.id === cursor.slice(older.length)),
        )
      : messages.length;
    const page = messages.slice(Math.max(0, end - limit), end);
    const hasMore = end > limit;
    return {
      messages: page.map(shorten),
      hasMore,
      ...(hasMore && { olderCursor: `${older}${page[0]?.id}` }),
      deltaCursor,
    };
  };
}

function shortened(message: Message, { maxChars, toolResultMaxChars }: HistoryQuestion): Message {
  const most = message.role === "toolResult" ? toolResultMaxChars : maxChars;
  if (typeof most !== "number") return message;
  const cut = (text: string) => (text.length > most ? `${text.slice(0, most)}…` : text);
  const { content } = message;
  if (typeof content === "string") return { ...message, content: cut(content) };
  if (!Array.isArray(content)) return message;
  return {
    ...message,
    content: content.map((part) =>
      typeof part?.text === "string" ? { ...part, text: cut(part.text) } : part,
    ),
  };
}
