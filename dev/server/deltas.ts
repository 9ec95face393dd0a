import type { GatewayEvent } from "../../src/shared/records.ts";

interface Sent {
  number: number;
  text: string;
}

/**
 * The world tells the whole reply so far; the wire carries only what is new, under the id of its message. One for
 * each client, so that one who comes in the middle of a reply gets its beginning too.
 */
export function createDeltas(): (event: GatewayEvent) => GatewayEvent {
  const sent = new Map<string, Sent>();
  return (event) => {
    const payload = event.payload as Record<string, unknown> | undefined;
    if (event.event !== "chat" || typeof payload?.runId !== "string") return event;
    const { runId, state } = payload;
    if (state !== "delta") {
      sent.delete(runId);
      return event;
    }
    const message = payload.message as { role?: string; content?: unknown } | undefined;
    if (typeof message?.content !== "string") return event;
    const { content } = message;
    const last = sent.get(runId);
    const goesOn = last !== undefined && content.startsWith(last.text);
    const number = goesOn ? last.number : (last?.number ?? 0) + 1;
    sent.set(runId, { number, text: content });
    return {
      event: "chat",
      payload: {
        ...payload,
        message: {
          ...message,
          id: `${runId}-${number}`,
          content: goesOn ? content.slice(last.text.length) : content,
        },
      },
    };
  };
}
