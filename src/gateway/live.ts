import type { GatewayEvent } from "../shared/records.ts";
import { mergeChatStreamMessage, type StreamedMessage } from "./stream.ts";

const most = 64;

/** Turns streamed deltas into events that carry the whole message so far; null for a delta that says nothing. */
export function liveText(
  merge: typeof mergeChatStreamMessage = mergeChatStreamMessage,
): (event: GatewayEvent) => GatewayEvent | null {
  /** The messages so far by run, the one that grew last at the end. */
  const runs = new Map<string, StreamedMessage>();
  return ({ event, payload }) => {
    const chat = event === "chat" && typeof payload === "object" && payload !== null;
    const { runId, sessionKey = "", agentId = "", state } = (chat ? payload : {}) as Record<string, unknown>;
    if (typeof runId !== "string") return { event, payload };
    const key = `${runId}|${sessionKey}|${agentId}`;
    if (state === "final" || state === "aborted" || state === "error") runs.delete(key);
    if (state !== "delta") return { event, payload };

    const message = merge(runs.get(key), payload);
    if (!message) return null;
    runs.delete(key);
    runs.set(key, message);
    if (runs.size > most) runs.delete(runs.keys().next().value ?? "");
    return { event, payload: { ...(payload as object), message } };
  };
}
