import type { Host } from "../../../shared/channels.ts";
import { record, records, text } from "../../../shared/read.ts";

/**
 * The main Bot, as the person's other devices were told it; nothing where the cloud service gives no answer. The gateway
 * itself may not have heard of it yet.
 */
export async function askPrimary({ session }: Pick<Host, "session">): Promise<{ id?: string } | undefined> {
  const answer = await session("/session/bots").catch(() => undefined);
  if (answer === undefined) return undefined;
  const bots = records(Array.isArray(answer) ? answer : record(answer).bots);
  return { id: text(bots.find((bot) => bot.primary)?.id) || undefined };
}
