import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { type Raw, record, records, string, text } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { greeting, type Look, lookToAvatar } from "../model/looks.ts";
import { keyOf } from "../model/session-keys.ts";
import { removeRoutines } from "../routines.ts";
import { makeOnce, type OnceOnly, unlessDone } from "../see-through.ts";
import { ask } from "./ask.ts";

/** The gateway makes an id of its own from such a name. */
const givesId = (name: string): boolean => /^[\w -]*$/.test(name) && /[a-z\d]/i.test(name);

interface Maker {
  host: Host;
  clock: Clock;
  uuid(): string;
  refresh(): Promise<void>;
}

/** Gives a new Bot its chat, and its first words there unless something was said already. */
export async function greet(
  maker: Pick<Maker, "host" | "clock">,
  agentId: string,
  name: string,
  again = false,
): Promise<void> {
  const { host } = maker;
  const sessionKey = keyOf(agentId);
  const hasBegun = async () => {
    const { messages } = record(await host.call("chat.history", { sessionKey, agentId, limit: 1 }));
    return records(messages).length > 0 || undefined;
  };
  if (again && (await hasBegun().catch(() => undefined))) return;
  await host.call("sessions.create", { key: sessionKey, agentId });
  const say = ({ call }: OnceOnly) => call("chat.inject", { sessionKey, message: greeting(name) });
  await makeOnce<unknown>(maker, say, hasBegun);
}

/** Deletes a Bot and its files, once it neither does anything by itself nor can be reached elsewhere. */
export async function deleteBot(tools: Pick<Maker, "host" | "clock">, agentId: string): Promise<void> {
  const { host } = tools;
  const { disconnectInlet, inletKinds } = await import("../inlets.ts");
  const isGone = async () =>
    !records(record(await host.call("agents.list")).agents).some(({ id }) => id === agentId);
  /** Lost also where the Bot stays. */
  const ended: string[] = [];
  try {
    await removeRoutines(tools, agentId, (name) => ended.push(`例行任务「${name}」`));
    for (const kind of inletKinds)
      if (await disconnectInlet(tools, agentId, kind)) ended.push(`${kind.name} 的连接`);
    await unlessDone(() => host.call("agents.delete", { agentId, deleteFiles: true }), isGone);
  } catch (error) {
    if (ended.length === 0) throw error;
    throw new Error(`${messageOf(error)}。已经先删掉了：${ended.join("、")}`);
  }
}

/** Makes a Bot that has greeted the person, and answers its id. */
export async function makeBot(
  maker: Maker,
  name: string,
  look: Look,
  { nameless = "没拿到新 Bot 的编号", removable = "在左边右键可以删掉它" } = {},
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
  const made = async () => {
    const listed = records(record(await host.call("agents.list")).agents).find(isNew);
    return listed && { agentId: listed.id };
  };
  const make = ({ call }: OnceOnly) => call("agents.create", params);
  const answer: Raw = record(await makeOnce<unknown>(maker, make, chosen || before ? made : undefined));
  const agentId = text(answer.agentId) || text(answer.id);
  if (!agentId) throw new Error(nameless);
  await host
    .session(`/session/provision?agent=${encodeURIComponent(agentId)}`, { method: "POST" })
    .catch(() => {});
  try {
    await greet(maker, agentId, name);
  } catch (error) {
    throw new Error(`「${name}」没建完（${messageOf(error)}），${removable}`);
  } finally {
    await refresh();
  }
  return agentId;
}
