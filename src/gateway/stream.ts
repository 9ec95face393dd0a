/** The reply so far, as windows get it. */
export interface StreamedMessage {
  id?: string;
  role: string;
  content: string;
}

/**
 * Adds a "chat" delta, given as the event's payload, to what was merged before: text with the same message id
 * is appended, another id starts anew. Null when the delta holds no message.
 */
export function mergeChatStreamMessage(
  previous: StreamedMessage | null | undefined,
  delta: unknown,
): StreamedMessage | null {
  const message = (delta as { message?: unknown } | null)?.message;
  if (typeof message !== "object" || message === null) return null;
  const { id, role, content } = message as Record<string, unknown>;
  const added = textOf(content);
  const next = {
    ...(typeof id === "string" && { id }),
    role: typeof role === "string" ? role : (previous?.role ?? "assistant"),
  };
  return previous && previous.id === next.id
    ? { ...next, content: previous.content + added }
    : { ...next, content: added };
}

function textOf(content: unknown): string {
  if (typeof content === "string") return content;
  if (!Array.isArray(content)) return "";
  return content.map((part) => (typeof part?.text === "string" ? part.text : "")).join("");
}
