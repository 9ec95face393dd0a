// What the gateway tells unasked.

import type { ContentPart, Reaction } from "./methods/chats.ts";
import type { ExecQuestion, GatewayDecision, PluginQuestion } from "./methods/permissions.ts";

interface Activity {
  hasActiveRun?: boolean;
  activeRunIds?: readonly string[];
}

/** A step of a run; which members `data` has depends on the stream. */
interface RunStep {
  sessionKey: string;
  agentId?: string;
  runId: string;
  stream: "tool" | "run_status" | "lifecycle" | "compaction" | (string & {});
  data: {
    phase?: string;
    toolCallId?: string;
    name?: string;
    args?: unknown;
    result?: unknown;
    isError?: boolean;
    toolErrorSummary?: { error: string };
    model?: string;
  };
}

export interface GatewayEvents {
  /** A reply's text as it grows, and how the run ended. */
  chat: {
    sessionKey: string;
    agentId?: string;
    runId: string;
    state: "delta" | "final" | "aborted" | "error";
    message?: { id?: string; role: "assistant"; content: string | readonly ContentPart[] };
    errorMessage?: string;
  };
  agent: RunStep;
  "session.tool": RunStep;
  "session.message": { sessionKey: string } & Activity;
  /** The phase "message" is a new message. */
  "sessions.changed": { sessionKey: string; agentId?: string; phase?: string; reason?: string } & Activity;
  /** The message's new list. */
  "session.reaction": { sessionKey: string; messageId: string; reactions: readonly Reaction[] };
  "agent.identity.changed": { agentId?: string };
  "exec.approval.requested": ExecQuestion;
  "exec.approval.resolved": { id: string; decision: GatewayDecision };
  "plugin.approval.requested": PluginQuestion;
  "plugin.approval.resolved": { id: string; decision: GatewayDecision };
  /** A call of this Mac as a device. */
  "node.invoke.request": {
    id: string;
    nodeId: string;
    command: string;
    paramsJSON: string;
    timeoutMs: number;
    sessionKey?: string;
  };
  "connect.challenge": { nonce: string; timestamp: number };
  /** The cloud computer goes to rest. */
  "halvex.sleep": undefined;
  /** The application's own: a card of this Mac was answered elsewhere. */
  "host.approval.settled": { id: string; lapsed?: true };
  /** The application's own: the link that comes next was opened outside, perhaps by nobody here. */
  "host.unasked": undefined;
  /** The application's own: the main window became a small panel while this Bot holds the screen, or was put back. */
  "host.compact": { on: boolean; agentId: string };
}
