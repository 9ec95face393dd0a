import { type Message, type Part, textPart, toolCall, toolResult } from "../message.ts";

type Args = Record<string, unknown>;

export const person = (at: number, text: string, more?: Partial<Message>): Message => ({
  role: "user",
  content: text,
  timestamp: at,
  ...more,
});

export const bot = (at: number, content: string | Part[], more?: Partial<Message>): Message => ({
  role: "assistant",
  content,
  timestamp: at,
  ...more,
});

/** A Bot's words and the card that it shows under them. */
export const card = (id: string, at: number, text: string, args: Args, name = "ui__card"): Message[] => [
  bot(at, [textPart(text), toolCall(id, name, args)]),
  toolResult(id, { shown: true }),
];

/** An announcement, then the answer with the card under it. */
export const answered = (
  id: string,
  at: number,
  before: string,
  args: Args,
  after: string,
  name = "ui__card",
): Message[] => [
  bot(at, [textPart(before), toolCall(id, name, args)]),
  toolResult(id, { shown: true, placement: "answer" }),
  bot(at + 2000, [textPart(after)]),
];

/** A fenced block that the chat shows as a form, a board or a note. */
export const fence = (kind: "form" | "sessions" | "turn", body: Args): string =>
  `\`\`\`halvex-${kind}\n${JSON.stringify(body, null, 2)}\n\`\`\``;

export const file = (
  label: string,
  artifactId: string,
  more?: { sizeBytes?: number; mimeType?: string; width?: number; height?: number },
): Part => ({ type: "attachment", attachment: { label, artifactId, ...more } });
