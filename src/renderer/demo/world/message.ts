interface TextPart {
  type: "text";
  text: string;
}

interface ToolCallPart {
  type: "toolCall";
  id: string;
  name: string;
  arguments: Record<string, unknown>;
}

interface FilePart {
  type: "attachment";
  attachment: {
    label: string;
    artifactId: string;
    sizeBytes?: number;
    mimeType?: string;
    width?: number;
    height?: number;
  };
}

export type Part = TextPart | ToolCallPart | FilePart;

/** A file that came in with a person's message. */
export interface Media {
  url: string;
  fileName: string;
  kind?: "image";
  contentType: string;
  width?: number;
  height?: number;
}

/** A message as the gateway's transcripts hold it. */
export interface Message {
  role: "user" | "assistant" | "toolResult" | "custom";
  content: string | Part[];
  timestamp?: number;
  /** On a tool result: the call that it answers. */
  toolCallId?: string;
  isError?: boolean;
  stopReason?: "error" | "aborted";
  errorMessage?: string;
  idempotencyKey?: string;
  model?: string;
  provenance?: { kind: "internal_system"; sourceTool: string; sourcePromptPrefix?: string };
  vezuzidoAutomation?: { kind: "cron"; jobId: string; runId: string };
  vezuzidoDeliveryMirror?: { kind: string; type: string; data: unknown };
  __vezuzido?: { id?: string; media?: Media[] };
}

/** A message with its place in a transcript; its id never changes and is never used again. */
export type Stored = Message & { id: string };

export const textPart = (text: string): TextPart => ({ type: "text", text });

export const toolCall = (id: string, name: string, args: Record<string, unknown>): ToolCallPart => ({
  type: "toolCall",
  id,
  name,
  arguments: args,
});

export const toolResult = (toolCallId: string, result: unknown): Message => ({
  role: "toolResult",
  toolCallId,
  content: typeof result === "string" ? result : JSON.stringify(result),
});

/** The texts of a message, joined without anything between them. */
export function textOfDemo(message: Message | undefined): string {
  if (!message) return "";
  if (typeof message.content === "string") return message.content;
  return message.content.map((part) => (part.type === "text" ? part.text : "")).join("");
}
