import type { Host } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { discordPortal, slackApi } from "../../shared/defaults.ts";
import type { Binding, ChannelSettings, SecretRef } from "../../shared/methods/settings.ts";
import { cut, list, type Raw, record, records, string } from "../../shared/read.ts";
import type { Place } from "../../shared/records.ts";
import { withoutKeys } from "../../shared/scrub.ts";
import { type Config, changeConfig, gatewayReturns, readConfig } from "./configuration.ts";
import { dropSecrets, secretPath } from "./servers.ts";

/** A secret that a chat service gives to whoever made an app there. */
interface InletField {
  key: string;
  label: string;
  /** Every such secret begins so. */
  prefix?: string;
  form: RegExp;
  /** Where it is found. */
  where: string;
}

/** A chat service from which people reach a Bot. */
export interface InletKind {
  id: "slack" | "telegram" | "discord";
  name: string;
  fields: readonly InletField[];
  steps: readonly string[];
  reach: string;
}

export interface InletStatus {
  enabled: boolean;
  running: boolean;
  connected?: boolean;
  error: string;
  /** The gateway runs this kind of channel. */
  loaded: boolean;
}

/** Somebody who wants to write to the Bot privately. */
export interface InletRequest {
  id: string;
  channel: string;
  accountId: string;
  sender: string;
  name: string;
}

interface Inlets {
  status: Partial<Record<InletKind["id"], InletStatus>>;
  requests: InletRequest[];
}

export const inletKinds: readonly InletKind[] = [
  {
    id: "slack",
    name: "Slack",
    fields: [
      {
        key: "bot",
        label: "Bot token",
        prefix: "xoxb-",
        form: /^xoxb-[A-Za-z\d-]{20,}$/,
        where: "Slack App 页面的「OAuth & Permissions」，装进工作区之后出现",
      },
      {
        key: "app",
        label: "App-level token",
        prefix: "xapp-",
        form: /^xapp-[A-Za-z\d-]{20,}$/,
        where: "「Basic Information › App-Level Tokens」里点「Generate」，勾 connections:write",
      },
    ],
    steps: [
      "点「在 Slack 里创建」，Slack 会打开一个已经填好的 App（名字、权限、Socket Mode 都配好了），选你的工作区，点「Create」",
      "左边「Install App」，装进工作区",
      "把下面两个 token 贴进来",
    ],
    reach: "在频道里 @ 它，或者直接私信它",
  },
  {
    id: "telegram",
    name: "Telegram",
    fields: [
      {
        key: "bot",
        label: "Bot token",
        form: /^\d{5,}:[\w-]{30,}$/,
        where: "@BotFather 回复里的那一串",
      },
    ],
    steps: ["在 Telegram 里找 @BotFather，发 /newbot，按提示起名字", "把它给的 token 贴进来"],
    reach: "私信它，或者拉进群里 @ 它",
  },
  {
    id: "discord",
    name: "Discord",
    fields: [
      {
        key: "bot",
        label: "Bot token",
        form: /^[\w.-]{50,}$/,
        where: "开发者后台「Bot」页的「Reset Token」",
      },
    ],
    steps: [
      `在 ${discordPortal} 建一个 Application，在「Bot」页打开 Message Content Intent`,
      "用「OAuth2 › URL Generator」勾 bot 生成链接，邀请进你的服务器",
      "把 Bot token 贴进来",
    ],
    reach: "在频道里 @ 它，或者私信它",
  },
];

const inletName = (kind: string): string => inletKinds.find(({ id }) => id === kind)?.name ?? kind;

/** The Bot's account at every chat service, unless a binding names another. */
export function accountOf(bot: string): string {
  const plain = bot
    .toLowerCase()
    .replace(/[^a-z\d_-]+/g, "-")
    .replace(/^-+|-+$/g, "");
  return `halvex-${plain}`.slice(0, 28);
}

const secretOf = (kind: string, account: string, field: string): string => `${kind}-${account}-${field}`;

const accountsIn = (config: Config, kind: string): Raw =>
  record(record(record(config.channels)[kind]).accounts);

function readBinding(rule: unknown): Binding["match"] & Pick<Binding, "agentId"> {
  const { agentId, match } = record(rule);
  const { channel, accountId } = record(match);
  return { agentId: string(agentId), channel: string(channel), accountId: string(accountId) };
}

/** The Bot's own account of a kind: the one that its rule names, else the one of its name if no other Bot has it. */
function accountIn(config: Config, bot: string, kind: string): string | undefined {
  const accounts = accountsIn(config, kind);
  const rules = list(config.bindings)
    .map(readBinding)
    .filter(({ channel, accountId }) => channel === kind && Object.hasOwn(accounts, accountId));
  const bound = rules.find(({ agentId }) => agentId === bot);
  if (bound) return bound.accountId;
  const named = accountOf(bot);
  const taken = rules.some(({ accountId }) => accountId === named);
  return !taken && accounts[named] ? named : undefined;
}

/** A name for a new account that no other Bot's account has, also not one whose id only looks the same. */
function freeAccount(config: Config, bot: string, kind: string): string {
  const own = accountIn(config, bot, kind);
  if (own) return own;
  const wanted = accountOf(bot);
  const taken = accountsIn(config, kind);
  for (let number = 1; ; number++) {
    const end = number > 1 ? `-${number}` : "";
    const name = wanted.slice(0, 28 - end.length) + end;
    if (!taken[name]) return name;
  }
}

type Caller = Pick<Host, "call">;

interface Tools {
  host: Pick<Host, "call" | "session" | "hostAction">;
  clock: Clock;
}

const channelsOf = async ({ call }: Caller): Promise<Raw | undefined> =>
  call("channels.status", { probe: false }).then(
    (answer) => record(record(answer).channelAccounts) as Raw,
    () => undefined,
  );

export async function loadInlets(host: Caller, bot: string): Promise<Inlets> {
  const { config } = await readConfig(host);
  const live = await channelsOf(host);
  const status: Inlets["status"] = {};
  const own = new Map<string, string>();
  for (const { id } of inletKinds) {
    const account = accountIn(config, bot, id);
    if (account === undefined) continue;
    own.set(id, account);
    const shown = records(live?.[id]).find(({ accountId }) => accountId === account) ?? {};
    status[id] = {
      enabled: record(accountsIn(config, id)[account]).enabled !== false,
      running: shown.running === true,
      ...(typeof shown.connected === "boolean" && { connected: shown.connected }),
      error: string(shown.lastError),
      loaded: live !== undefined && Object.hasOwn(live, id),
    };
  }
  const waiting = await host.call("channels.pairing.list").catch(() => undefined);
  const requests = records(record(waiting).requests as unknown)
    .map((one) => ({
      id: string(one.requestId) || string(one.id),
      channel: string(one.channel),
      accountId: string(one.accountId),
      sender: string(one.senderId),
      name: string(one.senderLabel) || string(record(one.metadata).name),
    }))
    .filter(({ id, channel, accountId }) => id && accountId && own.get(channel) === accountId);
  return { status, requests };
}

export interface InletBot {
  id: string;
  name: string;
}

/** Which account a Bot gets at a chat service, and by its fields the variables that hold its tokens. */
interface Inlet {
  bot: InletBot;
  kind: InletKind["id"];
  account: string;
  tokens: Readonly<Record<string, string>>;
}

/** Keeps the tokens with the cloud service; answers whether the gateway starts anew to learn them. */
async function storeTokens(
  tools: Tools,
  bot: InletBot,
  kind: InletKind,
  values: Readonly<Record<string, string>>,
): Promise<{ inlet: Inlet; restarting: boolean }> {
  for (const { key, label, prefix, form } of kind.fields)
    if (!form.test(values[key]?.trim() ?? ""))
      throw new Error(`${label} 的格式不对${prefix ? `，应该以 ${prefix} 开头` : ""}`);

  const account = freeAccount((await readConfig(tools.host)).config, bot.id, kind.id);
  const tokens: Record<string, string> = {};
  let restarting = false;
  for (const { key, label } of kind.fields) {
    const path = secretPath(secretOf(kind.id, account, key));
    const body = { values: { token: values[key]!.trim() } };
    const answer = record(await tools.host.session(path, { method: "POST", body }));
    const [env, reason] = [string(answer.env), string(answer.reason)];
    if (answer.state !== "connected" || !env) throw new Error(`${label} 没存上${reason && `：${reason}`}`);
    tokens[key] = env;
    restarting ||= answer.restarting === true;
  }
  return { inlet: { bot, kind: kind.id, account, tokens }, restarting };
}

/** Lets people reach the Bot at a chat service; `stored` hears of its tokens as soon as these are kept. */
export async function connectInlet(
  tools: Tools,
  place: Place | undefined,
  bot: InletBot,
  kind: InletKind,
  values: Readonly<Record<string, string>>,
  stored: (inlet: Inlet) => void = () => {},
): Promise<{ reloading: boolean }> {
  const { inlet, restarting } = await storeTokens(tools, bot, kind, values);
  stored(inlet);
  if (restarting && !(await gatewayReturns(tools)))
    throw new Error("令牌存好了，但 Bot 引擎 90 秒内没重启完。等它连回来后再点一次「接入」");
  return openInlet(tools, place, inlet);
}

/** Has the gateway listen there, with tokens that it knows; true when it starts anew to load that. */
export async function openInlet(
  tools: Tools,
  place: Place | undefined,
  { bot, kind, account, tokens }: Inlet,
): Promise<{ reloading: boolean }> {
  const { host } = tools;
  const token = (field: string): SecretRef => ({ source: "env", provider: "default", id: tokens[field]! });
  const named: Record<InletKind["id"], () => ChannelSettings> = {
    slack: () => ({ mode: "socket", botToken: token("bot"), appToken: token("app") }),
    telegram: () => ({ botToken: token("bot") }),
    discord: () => ({ token: token("bot") }),
  };
  const entry: ChannelSettings = {
    enabled: true,
    name: bot.name,
    dmPolicy: "pairing",
    groupPolicy: "open",
    ...named[kind](),
  };
  const name = inletName(kind);
  const rule: Binding = {
    agentId: bot.id,
    match: { channel: kind, accountId: account },
    comment: `Halvex：${name} 账号给「${bot.name}」`,
  };
  await changeConfig(tools, `把 ${name} 接给 ${bot.name}`, (config) => ({
    channels: { [kind]: { enabled: true, accounts: { [account]: entry } } },
    bindings: [...otherRules(config, kind, account), rule],
  }));

  const live = await channelsOf(host);
  if (live && Object.hasOwn(live, kind)) return { reloading: false };
  if (place === "local") await host.hostAction("restart");
  else await host.session("/session/restart?mode=update", { method: "POST" });
  return { reloading: true };
}

/** The rules of everybody else, as they stand. */
const otherRules = (config: Config, kind: string, account: string) =>
  list(config.bindings).filter((rule) => {
    const { channel, accountId } = readBinding(rule);
    return channel !== kind || accountId !== account;
  }) as Binding[];

/** Answers whether the Bot was there. */
export async function disconnectInlet(tools: Tools, bot: string, kind: InletKind): Promise<boolean> {
  const { config } = await readConfig(tools.host);
  const account = accountIn(config, bot, kind.id);
  if (account === undefined) return false;
  // Whoever set it up by hand may have written the tokens themselves.
  const stored = Object.values(record(accountsIn(config, kind.id)[account])).some(
    (value) => record(value).source === "env",
  );
  await changeConfig(
    tools,
    `断开 ${kind.name}`,
    (config) => {
      const channel = record(record(config.channels)[kind.id]) as Raw;
      // Others may have set up the channel, too: only what was written here goes.
      const last = Object.keys(record(channel.accounts)).every((one) => one === account);
      const whole = last && Object.keys(channel).every((key) => key === "enabled" || key === "accounts");
      return {
        channels: { [kind.id]: whole ? null : { accounts: { [account]: null } } },
        bindings: otherRules(config, kind.id, account),
      };
    },
    ["bindings"],
  );
  if (stored)
    await dropSecrets(
      tools.host,
      kind.fields.map(({ key }) => secretOf(kind.id, account, key)),
    ).catch(() => {});
  return true;
}

export async function setInletEnabled(
  tools: Tools,
  bot: string,
  kind: InletKind,
  enabled: boolean,
): Promise<void> {
  const account = accountIn((await readConfig(tools.host)).config, bot, kind.id);
  if (account === undefined) throw new Error(`${kind.name} 已经断开了`);
  await changeConfig(tools, `${enabled ? "启用" : "停用"} ${kind.name}`, {
    channels: { [kind.id]: { accounts: { [account]: { enabled } } } },
  });
}

export async function decideInlet(
  { call }: Caller,
  { channel, accountId, id }: InletRequest,
  approve: boolean,
): Promise<void> {
  await call(approve ? "channels.pairing.approve" : "channels.pairing.dismiss", {
    channel,
    accountId,
    requestId: id,
  });
}

const scopes =
  "app_mentions:read channels:history channels:read chat:write emoji:read files:read files:write groups:history groups:read im:history im:read im:write mpim:history mpim:read mpim:write pins:read reactions:read reactions:write users:read".split(
    " ",
  );

const events =
  "app_mention member_joined_channel message.channels message.groups message.im message.mpim reaction_added reaction_removed".split(
    " ",
  );

/** An app at Slack that needs no more than a press on "Create". */
export function slackManifest(bot: string) {
  const name = cut(bot, 35) || "Halvex Bot";
  return {
    display_information: { name, description: "Halvex Bot", background_color: "#141414" },
    features: {
      bot_user: {
        display_name: name.replace(/[^\w.-]+/g, "").slice(0, 80) || "halvex",
        always_online: true,
      },
      app_home: {
        home_tab_enabled: false,
        messages_tab_enabled: true,
        messages_tab_read_only_enabled: false,
      },
    },
    oauth_config: { scopes: { bot: scopes } },
    settings: {
      socket_mode_enabled: true,
      org_deploy_enabled: false,
      token_rotation_enabled: false,
      event_subscriptions: { bot_events: events },
    },
  };
}

export const slackCreateUrl = (bot: string): string =>
  `${slackApi}/apps?new_app=1&manifest_json=${encodeURIComponent(JSON.stringify(slackManifest(bot)))}`;

/** What a chat service says of its failure, in plain words. */
function plainError({ name }: Pick<InletKind, "name">, error: string): string {
  if (/invalid_auth|not_authed|token_revoked|unauthorized|401/i.test(error))
    return `${name} 不认这个 token，可能复制错了或者已经失效，断开后重新接入`;
  if (/account_inactive/i.test(error)) return `${name} 那边的 App 被停用或删掉了`;
  if (/missing_scope/i.test(error)) return "Slack App 少了权限，用「在 Slack 里创建」重新建一个";
  if (/intent/i.test(error)) return "Discord 开发者后台里没打开 Message Content Intent";
  return `连不上：${withoutKeys(error)}`;
}

export function describe(
  kind: Pick<InletKind, "name" | "reach">,
  { enabled, loaded, error, connected, running }: InletStatus,
): string {
  if (!enabled) return "停用了";
  if (!loaded) return "等 Bot 引擎重启后接上";
  if (error) return plainError(kind, error);
  return connected !== false && (running || connected) ? `接上了 · ${kind.reach}` : "正在连接…";
}
