import type { Host } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { record, string } from "../../shared/read.ts";
import { messageOf } from "../../shared/scrub.ts";
import { type Config, changeConfig, gatewayReturns, readConfig } from "./configuration.ts";
import { ownServers, readServers } from "./connectors.ts";

interface Tools {
  host: Pick<Host, "call" | "session">;
  clock: Clock;
}

/** A server's name in the configuration, made of what the person typed. */
export const serverId = (name: string): string =>
  name
    .trim()
    .toLowerCase()
    .replace(/[^a-z\d_-]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .slice(0, 40);

export interface Server {
  id: string;
  url: string;
  /** The variable that holds the token on the Bots' computer. */
  env?: string;
}

/** The configuration, where it would stand, is read by the Bots. */
export const holdsPassword = (url: string): boolean =>
  URL.canParse(url) && new URL(url).username + new URL(url).password !== "";

export const passwordElsewhere = "地址里不要写用户名和密码，密钥填在「Bearer 令牌」里。";

const taken = (id: string) => new Error(`已经有一个叫「${id}」的服务器，换个名字`);

const serverIn = ({ mcp }: Config, id: string) => {
  const servers = record(record(mcp).servers);
  return Object.hasOwn(servers, id) ? record(servers[id]) : undefined;
};

/** The address of the server that stands in the configuration under an id. */
const addressIn = (config: Config, id: string): string | undefined => {
  const server = serverIn(config, id);
  return server && string(server.url);
};

/** Writes a server into the gateway's configuration; fails where another one has its id. */
export const writeServer = async (tools: Tools, { id, url, env }: Server): Promise<void> => {
  if (holdsPassword(url)) throw new Error(passwordElsewhere);
  await changeConfig(tools, `添加 MCP ${id}`, (config) => {
    if ((addressIn(config, id) ?? url) !== url) throw taken(id);
    return {
      mcp: {
        servers: {
          [id]: {
            url,
            transport: url.endsWith("/sse") ? "sse" : "streamable-http",
            ...(env && { headers: { Authorization: `Bearer \${${env}}` } }),
            // An earlier token of its own.
            ...(!env && serverIn(config, id)?.headers && { headers: null }),
          },
        },
      },
    };
  });
};

/** Where the cloud service keeps a secret. */
export const secretPath = (id: string) =>
  `/session/connectors/${encodeURIComponent(`secret-${id}`)}` as const;

/** Deletes what the cloud service keeps for something that is disconnected by now; fails when any of it may be left. */
export async function dropSecrets(host: Pick<Host, "session">, ids: readonly string[]): Promise<void> {
  const drops = await Promise.allSettled(ids.map((id) => host.session(secretPath(id), { method: "DELETE" })));
  const failed = drops.find((drop) => drop.status === "rejected");
  if (failed) throw new Error(`断开了，但存下的令牌可能还在云端：${messageOf(failed.reason)}`);
}

/** Adds a server that wants a fixed token, which the cloud service keeps; `stored` hears of it as soon as it does. */
export async function addWithToken(
  tools: Tools,
  { name, url, token }: Record<"name" | "url" | "token", string>,
  stored: (server: Required<Server>) => void = () => {},
): Promise<void> {
  if (holdsPassword(url)) throw new Error(passwordElsewhere);
  const id = serverId(name);
  const { config } = await readConfig(tools.host);
  const listed = readServers(await tools.host.session("/session/mcp"));
  const foreign = listed.some((one) => one.id === id) && !ownServers(listed).some((one) => one.id === id);
  if (foreign || (addressIn(config, id) ?? url) !== url) throw taken(id);
  const answer = record(
    await tools.host.session(secretPath(id), {
      method: "POST",
      body: { values: { token } },
    }),
  );
  const env = string(answer.env);
  if (!/^[A-Za-z_]\w*$/.test(env)) throw new Error("密钥没存上");
  stored({ id, url, env });
  if (answer.restarting === true && !(await gatewayReturns(tools)))
    throw new Error("密钥存好了，但 Bot 的电脑还没重启完。等它连回来后再点一次「添加」");
  await writeServer(tools, { id, url, env });
}

/** Takes a server of the configuration from the Bots, and its token from the cloud service. */
export async function removeServer(tools: Tools, id: string): Promise<void> {
  const { config } = await readConfig(tools.host);
  const known = record(record(config.mcp).servers)[id];
  if (!known) throw new Error(`「${id}」不是在这里添加的，在对话里让 Bot 移除它`);
  await changeConfig(tools, `移除 MCP ${id}`, { mcp: { servers: { [id]: null } } });
  if (string(record(record(known).headers).Authorization).startsWith("Bearer ${"))
    await dropSecrets(tools.host, [id]);
}
