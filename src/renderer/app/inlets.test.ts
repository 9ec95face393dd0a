import { describe, expect, test } from "vitest";
import { merged } from "../../shared/merged.ts";
import { heldClock } from "../demo/world/held-clock.ts";
import {
  accountOf,
  connectInlet,
  disconnectInlet,
  inletKinds,
  describe as line,
  loadInlets,
  slackCreateUrl,
  slackManifest,
} from "./inlets.ts";

const [slack, telegram] = inletKinds as [(typeof inletKinds)[0], (typeof inletKinds)[0]];
const token = `12345:${"a".repeat(35)}`;

/** A gateway whose configuration changes by merge patches. */
function gateway(before: Record<string, unknown>, live: Record<string, unknown> = { telegram: [] }) {
  const kept = { config: before };
  const asked: string[] = [];
  const notes: string[] = [];
  let hash = 0;
  const host = {
    async call(method: string, params?: Record<string, string>) {
      if (method === "config.patch") {
        kept.config = merged(kept.config, JSON.parse(params!.raw!));
        notes.push(params!.note!);
        hash += 1;
      }
      if (method === "channels.status") return { channelAccounts: live };
      if (method === "channels.pairing.list")
        return {
          requests: [
            { requestId: "r1", channel: "telegram", accountId: "halvex-main", senderId: "7" },
            { requestId: "r2", channel: "telegram", accountId: "other" },
          ],
        };
      return { hash: String(hash), config: kept.config };
    },
    async session(path: string, init: { method: string }) {
      asked.push(`${init.method} ${path}`);
      if (init.method === "DELETE") throw new Error("云端没应答");
      return { state: "connected", env: "TOKEN" };
    },
    async hostAction(action: string) {
      asked.push(action);
    },
  };
  return { tools: { host: host as never, clock: heldClock(0) }, kept, asked, notes };
}

const foreign = { agentId: "x", match: { channel: "irc", accountId: "a" } };

test("a Bot is connected with references to its tokens, and goes without a trace", async () => {
  const { tools, kept, asked, notes } = gateway({ bindings: [foreign] });
  const main = { id: "main", name: "知夏" };
  expect(await connectInlet(tools, "local", main, telegram, { bot: ` ${token} ` })).toEqual({
    reloading: false,
  });
  expect(JSON.stringify(kept.config)).not.toContain(token);
  expect(kept.config).toMatchObject({
    channels: {
      telegram: { accounts: { "halvex-main": { botToken: { id: "TOKEN" }, dmPolicy: "pairing" } } },
    },
    bindings: [foreign, { agentId: "main" }],
  });
  const { status, requests } = await loadInlets(tools.host, "main");
  expect(status.telegram).toMatchObject({ enabled: true, loaded: true });
  expect(requests.map(({ id }) => id)).toEqual(["r1"]);

  await disconnectInlet(tools, "main", telegram);
  expect(kept.config).toEqual({ channels: {}, bindings: [foreign] });
  expect(asked.at(-1)).toBe("DELETE /session/connectors/secret-telegram-halvex-main-bot");
  expect(notes).toEqual(["Halvex：把 Telegram 接给 知夏", "Halvex：断开 Telegram"]);
});

test("two Bots whose ids look alike keep an account each", async () => {
  const { tools, kept } = gateway({});
  await connectInlet(tools, "cloud", { id: "Main Bot", name: "一" }, telegram, { bot: token });
  await connectInlet(tools, "cloud", { id: "main-bot", name: "二" }, telegram, { bot: token });
  const accounts = () =>
    Object.keys((kept.config as never as { channels: Channels }).channels.telegram.accounts);
  expect(accounts()).toEqual(["halvex-main-bot", "halvex-main-bot-2"]);
  await disconnectInlet(tools, "main-bot", telegram);
  expect(accounts()).toEqual(["halvex-main-bot"]);
});
type Channels = { telegram: { accounts: object } };

test("what others have set up at a channel stays when the last account goes", async () => {
  const { tools, kept } = gateway({ channels: { telegram: { proxy: "socks5://a.example" } } });
  await connectInlet(tools, "cloud", { id: "a", name: "一" }, telegram, { bot: token });
  await disconnectInlet(tools, "a", telegram);
  expect(kept.config).toMatchObject({ channels: { telegram: { proxy: "socks5://a.example" } } });
});

test("a gateway without this kind of channel starts anew", async () => {
  const { tools, asked } = gateway({}, {});
  const bot = { id: "a", name: "一" };
  expect(await connectInlet(tools, "local", bot, telegram, { bot: token })).toEqual({ reloading: true });
  expect(asked.at(-1)).toBe("restart");
  await connectInlet(tools, "cloud", bot, telegram, { bot: token });
  expect(asked.at(-1)).toBe("POST /session/restart?mode=update");
});

test("a token of the wrong form is stored nowhere", async () => {
  const { tools, asked } = gateway({});
  const values = { bot: "xoxb-12345678901234567890", app: "12345678901234567890" };
  await expect(connectInlet(tools, "cloud", { id: "a", name: "一" }, slack, values)).rejects.toThrow(
    "App-level token 的格式不对，应该以 xapp- 开头",
  );
  expect(asked).toEqual([]);
});

describe("words", () => {
  test("an account's name is short and plain", () => {
    expect(accountOf("Main Bot")).toBe("halvex-main-bot");
    expect(accountOf("x".repeat(40))).toHaveLength(28);
  });

  test("an app at Slack has a name that Slack takes", () => {
    expect(slackManifest("").display_information.name).toBe("Halvex Bot");
    expect(slackManifest("小满").features.bot_user.display_name).toBe("halvex");
    expect(new URL(slackCreateUrl("a&b")).searchParams.get("manifest_json")).toContain('"name":"a&b"');
  });

  test("a status says the first thing that matters", () => {
    const status = { enabled: true, running: true, error: "", loaded: true };
    const say = (more: object) => line(telegram, { ...status, ...more });
    expect(say({})).toBe("接上了 · 私信它，或者拉进群里 @ 它");
    expect(say({ connected: false })).toBe("正在连接…");
    expect(say({ error: "401: Unauthorized" })).toContain("不认这个 token");
    expect(say({ enabled: false, error: "x" })).toBe("停用了");
  });
});
