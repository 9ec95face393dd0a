import type { Host } from "../../../shared/channels.ts";
import { type Clock, wait } from "../../../shared/clock.ts";
import { type Raw, record, records, string, text } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { greeting, type Look, lookToAvatar } from "../model/looks.ts";
import { keyOf } from "../model/session-keys.ts";
import { seeThrough } from "../see-through.ts";
import { ask } from "./ask.ts";

const mostLooks = 10;
const looksEvery = 1000;

/** The gateway makes an id of its own from such a name. */
const givesId = (name: string): boolean => /^[\w -]*$/.test(name) && /[a-z\d]/i.test(name);

interface Maker {
  host: Host;
  clock: Clock;
  uuid(): string;
  refresh(): Promise<void>;
}

/** The gateway's Bots; where the link has gone, it gets some time to come back. */
async function listed({ host, clock }: Maker): Promise<readonly Raw[]> {
  for (let left = mostLooks; left > 0; left--) {
    const answer = await ask({ host }, "agents.list");
    if (answer !== undefined) return records(record(answer).agents);
    await wait(clock, looksEvery);
  }
  return [];
}

/** Makes a Bot that has greeted the person, and answers its id. */
export async function makeBot(
  maker: Maker,
  name: string,
  look: Look,
  nameless = "没拿到新 Bot 的编号",
): Promise<string> {
  const { host, uuid, refresh } = maker;
  const chosen = givesId(name) ? undefined : `bot-${uuid().slice(0, 6)}`;
  const params = { name, avatar: lookToAvatar(look), ...(chosen && { agentId: chosen }) };
  const before = chosen ? undefined : await ask(maker, "agents.list");
  const known = new Set(records(record(before).agents).map((agent) => string(agent.id)));
  const isNew = (agent: Raw) =>
    chosen
      ? agent.id === chosen
      : !known.has(string(agent.id)) && [agent.name, record(agent.identity).name].includes(name);
  const answer = record(
    await host.call("agents.create", params).catch(async (error) => {
      // Only the answer may have been lost: a second attempt would make a second Bot.
      const made = (chosen || before) && (await listed(maker)).find(isNew);
      if (made) return { agentId: made.id };
      throw error;
    }),
  );
  const agentId = text(answer.agentId) || text(answer.id);
  if (!agentId) throw new Error(nameless);
  await host
    .session(`/session/provision?agent=${encodeURIComponent(agentId)}`, { method: "POST" })
    .catch(() => {});
  try {
    const sessionKey = keyOf(agentId);
    await seeThrough(maker, () => host.call("sessions.create", { key: sessionKey, agentId }));
    const greet = () => host.call("chat.inject", { sessionKey, message: greeting(name) });
    await seeThrough<unknown>(maker, greet, async () => {
      const { messages } = record(await host.call("chat.history", { sessionKey, agentId, limit: 1 }));
      return records(messages).length > 0 || greet();
    });
  } catch (error) {
    throw new Error(`「${name}」没建完（${messageOf(error)}），在左边右键可以删掉它`);
  } finally {
    await refresh();
  }
  return agentId;
}
