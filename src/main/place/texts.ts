import { dirname, join } from "node:path";
import type { Programs } from "../programs.ts";
import type { HostLayout } from "./layout.ts";

export const gatewayVersion = "2026.11.10";

const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

export interface RunnerSetting {
  /** The runtime that runs the gateway. */
  runtime: string;
  /** The cloud service, which relays models and connectors. */
  origin: string;
  proxy: string | null;
}

/** The script that the background agent runs. */
export function runnerScript(
  host: HostLayout,
  { runtime, origin, proxy }: RunnerSetting,
  tools: Programs["host"],
): string {
  const connectors = `${origin}/relay/connectors`;
  const variables: Record<string, string> = {
    HALVEX_HOST: "mac",
    VEZUZIDO_STATE_DIR: host.state,
    HALVEX_TOKEN_FILE: host.token,
    HALVEX_CREDENTIAL_FILE: host.credential,
    MODEL_RELAY: "1",
    HALVEX_MODEL_BASE: `${origin}/relay/models/openai/v1`,
    ...(host.demoBuild
      ? { HALVEX_PORT_SHIFT: String(host.portShift) }
      : {
          HALVEX_RELAY_ORIGIN: origin,
          HALVEX_CONNECTOR_RELAY: connectors,
          HALVEX_PUSH_RELAY: `${connectors}/push`,
          PUBLIC_URL: origin,
        }),
    VEZUZIDO_VERSION: gatewayVersion,
    LC_CTYPE: "UTF-8", // the system's agents get no language, and their programs would spoil Chinese
    USER_TIMEZONE: Intl.DateTimeFormat().resolvedOptions().timeZone || "Asia/Tokyo",
    PATH: [
      join(host.app, "bin"),
      dirname(host.command),
      dirname(runtime),
      ...["/usr/bin", "/bin", "/usr/sbin", "/sbin", "/opt/homebrew/bin"],
    ].join(":"),
    ...(proxy && {
      HTTPS_PROXY: proxy,
      HTTP_PROXY: proxy,
      NO_PROXY: "localhost,127.0.0.1,::1",
      NODE_USE_ENV_PROXY: "1",
    }),
  };
  return [
    "#!/bin/bash",
    ...Object.entries(variables).map(([name, value]) => `export ${name}=${quoted(value)}`),
    `cd ${quoted(host.folder)}`,
    `[ -e ${quoted(host.awake)} ] && ${tools.caffeinate} -i -w $$ &`,
    `exec ${quoted(runtime)} ${quoted(join(host.app, "boot.mjs"))}`,
    "",
  ].join("\n");
}

const escaped = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
const string = (text: string) => `<string>${escaped(text)}</string>`;

/** Tells the system to run the gateway from login on, and again whenever it ends. */
export function agentDescription({ label, owner, runner, log }: HostLayout): string {
  const entries = {
    Label: string(label),
    AssociatedBundleIdentifiers: string(owner), // by its name and icon the system announces the agent
    ProgramArguments: `<array>${string("/bin/bash")}${string(runner)}</array>`,
    RunAtLoad: "<true/>",
    KeepAlive: "<true/>",
    ThrottleInterval: "<integer>10</integer>",
    ProcessType: string("Interactive"),
    StandardOutPath: string(log),
    StandardErrorPath: string(log),
  };
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    '<plist version="1.0">',
    "<dict>",
    ...Object.entries(entries).map(([key, value]) => `  <key>${key}</key>${value}`),
    "</dict>",
    "</plist>",
    "",
  ].join("\n");
}
