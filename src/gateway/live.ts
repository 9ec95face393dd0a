import type { GatewayEvent } from "../shared/records.ts";
import { mergeChatStreamMessage, type StreamedMessage } from "./stream.ts";

const most = 64;
/** A message longer than this is told again only once it has grown by an eighth: each time all of it goes out. */
const long = 200_000;

const isDue = ({ id, content }: StreamedMessage, told?: StreamedMessage): boolean =>
  content.length <= long || !told || told.id !== id || content.length >= told.content.length * 1.125;

/** Turns streamed deltas into events that carry the whole message so far; null for one that need not be told. */
export function liveText(): (event: GatewayEvent) => GatewayEvent | null {
  /** The messages so far by run, the one that grew last at the end. */
  const runs = new Map<string, { message: StreamedMessage; told?: StreamedMessage }>();
  return ({ event, payload }) => {
    const chat = event === "chat" && typeof payload === "object" && payload !== null;
    const { runId, sessionKey = "", agentId = "", state } = (chat ? payload : {}) as Record<string, unknown>;
    if (typeof runId !== "string") return { event, payload };
    const key = `${runId}|${sessionKey}|${agentId}`;
    if (state === "final" || state === "aborted" || state === "error") runs.delete(key);
    if (state !== "delta") return { event, payload };

    const before = runs.get(key);
    const message = mergeChatStreamMessage(before?.message, payload);
    if (!message) return null;
    const due = isDue(message, before?.told);
    runs.delete(key);
    runs.set(key, { message, told: due ? message : before?.told });
    if (runs.size > most) runs.delete(runs.keys().next().value ?? "");
    if (!due) return null;
    return { event, payload: { ...(payload as object), message } };
  };
}
