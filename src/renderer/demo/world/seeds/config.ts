import { names } from "./names.ts";

/** The gateway's configuration, as far as clients look into it. */
export const seedConfig = {
  agents: { defaults: { model: { primary: "halvex/deepseek-v4.1-flash" }, userTimezone: "Asia/Tokyo" } },
  mcp: { servers: {} },
  channels: { slack: { accounts: { "halvex-main": { enabled: true, name: names.main, mode: "socket" } } } },
  bindings: [{ agentId: "main", match: { channel: "slack", accountId: "halvex-main" } }],
};

/** Somebody who wrote to a Bot from outside and waits to be let in. */
export const seedPairing = {
  requestId: "pr1",
  channel: "slack",
  accountId: "halvex-main",
  senderId: "U07ABC",
  senderLabel: "小周（Slack）",
};
