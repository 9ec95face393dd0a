import type { InvokeRequest, InvokeResult } from "../../shared/calls.ts";
import { jsonRecord, number, record, string } from "../../shared/read.ts";
import { annotate } from "../escalation/escalation.ts";

const limits = { usual: 30_000, most: 60 * 60_000 };

/**
 * Reads the Bots' calls as one gateway sends them. Where it never says whose they are, the parameters may; but once it
 * has, nobody else's word counts: a Bot could name another one's session, and use what that one was allowed.
 */
export function invokeReader(): (payload: unknown) => { nodeId: string; request: InvokeRequest } {
  let vouches = false;
  return (payload) => {
    const { id, nodeId, command, paramsJSON, timeoutMs, sessionKey } = record(payload);
    const params = jsonRecord(paramsJSON) ?? {};
    vouches ||= string(sessionKey) !== "";
    const session = string(vouches ? sessionKey : params.sessionKey);
    const limit = number(timeoutMs) ?? 0;
    return {
      nodeId: string(nodeId),
      request: {
        id: string(id),
        command: string(command),
        params,
        timeoutMs: limit > 0 ? Math.min(limit, limits.most) : limits.usual,
        ...((vouches || session) && { sessionKey: session }),
      },
    };
  };
}

/** The answer as the gateway wants it; a failure says what the Bot had better do next. */
export function writeResult(id: string, nodeId: string, result: InvokeResult): Record<string, unknown> {
  if (result.ok) return { id, nodeId, ok: true, payloadJSON: JSON.stringify(result.payload ?? {}) };
  const { code, message } = result;
  return { id, nodeId, ok: false, error: { code, message: annotate(code, `${code}：${message}`) } };
}
