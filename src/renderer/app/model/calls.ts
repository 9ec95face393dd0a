import { isRecord, jsonRecord, type Raw, record } from "../../../shared/read.ts";
import { textOf } from "./text.ts";

const nothing: Raw = {};

/** The input of a tool call, which may come as JSON text. */
export const args = (value: unknown): Raw => (isRecord(value) ? value : (jsonRecord(value) ?? nothing));

/** The tool that a call means: the dispatcher's calls stand for those of the tool that they name. */
export function unwrap(name: string, input: Raw): { name: string; input: Raw } {
  if (name !== "dispatch_action" || typeof input.id !== "string") return { name, input };
  return { name: input.id.slice(input.id.lastIndexOf(":") + 1), input: args(input.args) };
}

export const isReactCall = (name: string, input: Raw): boolean =>
  name === "message" && input.action === "react";

const fetched = "<<<EXTERNAL_UNTRUSTED_CONTENT";
const fetchedEnd = "\n<<<END_EXTERNAL_UNTRUSTED_CONTENT";

/** What a tool answered, taken out of the wrapper that marks fetched content. */
export function resultText(message: Raw): string {
  const text = textOf(message);
  const start = text.indexOf(fetched);
  const head = start < 0 ? -1 : text.indexOf("\n---\n", start);
  const end = head < 0 ? -1 : text.indexOf(fetchedEnd, head + 5);
  if (end < 0) return text;
  const body = text.slice(head + 5, end);
  return textOf(record(jsonRecord(body)?.result)) || body;
}

/** Whether a tool's result says that its card belongs after the Bot's written answer. */
export function answerPlaced(result: string): boolean {
  const told = jsonRecord(result);
  if (!told) return false;
  if (told.placement !== undefined) return told.placement === "answer";
  return told.shown !== false && (told.weather !== undefined || told.listing !== undefined);
}
