import { record } from "../../../shared/read.ts";
import { type ReactionSummary, summariesOf } from "../surroundings/reactions.ts";
import { ask } from "./ask.ts";

/** The emojis that the gateway keeps for the messages of a session, by their ids; nothing when they can't be read. */
export async function askReactions(
  page: Parameters<typeof ask>[0],
  sessionKey: string,
  agentId: string,
): Promise<Record<string, ReactionSummary[]> | undefined> {
  const { reactions } = record(await ask(page, "session.reactions.list", { sessionKey, agentId }));
  if (!reactions) return undefined;
  return Object.fromEntries(
    Object.entries(record(reactions)).map(([message, summaries]) => [message, summariesOf(summaries)]),
  );
}
