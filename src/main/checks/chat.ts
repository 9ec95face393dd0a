import { randomUUID } from "node:crypto";
import { parseHistory } from "../../renderer/app/model/history.ts";
import type { BotLine, ChatLine } from "../../renderer/app/model/lines.ts";
import { list, record } from "../../shared/read.ts";
import { messageOf } from "../net/error-texts.ts";
import { ownLabel } from "./leftovers.ts";
import { defaultBot, logger, type Tools } from "./tools.ts";

interface Turn {
  messages: readonly unknown[];
  lines: ChatLine[];
}

interface Question {
  sessionKey: string;
  agentId: string;
  message: string;
  /** How long the Bot may take, and how many messages are read then. */
  most?: number;
  limit?: number;
}

/** Sends a message and reads the chat once its run is over. */
export async function askBot(
  tools: Tools,
  { sessionKey, agentId, message, most = 120_000, limit = 30 }: Question,
): Promise<Turn> {
  const end = tools.ended(sessionKey, most);
  await tools.call("chat.send", { sessionKey, agentId, message, idempotencyKey: randomUUID() });
  await end;
  return readChat(tools, { sessionKey, agentId, limit });
}

export async function readChat(
  { call }: Pick<Tools, "call">,
  chat: { sessionKey: string; agentId: string; limit: number },
): Promise<Turn> {
  const messages = list(record(await call("chat.history", chat)).messages);
  return { messages, lines: parseHistory(chat.agentId, messages) };
}

/** What the Bot said last to what it was asked last. */
export const lastAnswer = (lines: readonly ChatLine[]): BotLine | undefined =>
  lines.slice(lines.findLastIndex(({ role }) => role === "user") + 1).findLast((line) => line.role === "bot");

type Say = ReturnType<typeof logger>;

/** Gives the work a chat with the first Bot, which goes when the work is over. */
export async function withOwnChat(
  tools: Tools,
  area: string,
  mark: string,
  work: (ask: (message: string) => Promise<Turn>, say: Say) => Promise<void>,
): Promise<void> {
  const { call, clock, log } = tools;
  const say = logger(log, area);
  const agentId = await defaultBot(call);
  const key = `agent:${agentId}:group-${mark}${clock.now().toString(36)}`;
  await cleaned(tools, say, [key], async () => {
    await call("sessions.create", { key, agentId, label: ownLabel, displayName: "自检" });
    await work((message) => askBot(tools, { sessionKey: key, agentId, message }), say);
  });
}

/** Tells why the work failed, and removes its chats however it ended. */
export async function cleaned(
  { call }: Tools,
  say: Say,
  keys: readonly string[],
  work: () => Promise<void>,
): Promise<void> {
  await work().catch((error) => say("failed", messageOf(error)));
  for (const key of keys) await call("sessions.delete", { key, deleteTranscript: true }).catch(() => {});
  say("cleaned");
}
