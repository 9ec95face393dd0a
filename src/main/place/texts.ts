import { dirname, join } from "node:path";
import type { Programs } from "../programs.ts";
import type { HostLayout } from "./layout.ts";

export const gatewayVersion = "2026.11.10";

const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

interface RunnerSetting {
  /** The runtime that runs the gateway. */
  runtime: string;
  /** The cloud service, which relays models and connectors. */
  origin: string;
  proxy: string | null;
  /** Added to the usual ports. */
  shift: number;
}

const exports = (variables: Record<string, string>) =>
  Object.entries(variables).map(([name, value]) => `export ${name}=${quoted(value)}\n`);

/** What a script of ours exports by that name, unless there is a quote in it. */
export const exported = (script: string, name: string): string | undefined =>
  new RegExp(`^export ${name}='([^']*)'$`, "m").exec(script)?.[1];

/** What changes with the place and the network in which this computer is. */
const local = /^export (?:USER_TIMEZONE|HTTPS_PROXY|HTTP_PROXY|NO_PROXY|NODE_USE_ENV_PROXY)=.*\n/gm;

/** The same script for where this computer is now. */
export function movedTo(proxy: string | null, script: string): string {
  const now = exports({
    USER_TIMEZONE: Intl.DateTimeFormat().resolvedOptions().timeZone || "Asia/Tokyo",
    ...(proxy && {
      HTTPS_PROXY: proxy,
      HTTP_PROXY: proxy,
      NO_PROXY: "localhost,127.0.0.1,::1",
      NODE_USE_ENV_PROXY: "1",
    }),
  });
  return script.replace(local, "").replace("\n", () => `\n${now.join("")}`);
}

/** Ends the gateway of an application that somebody has thrown away; one that was moved says where it is. */
const watch = ({ application, plist, label }: HostLayout, launchctl: string) => `
gone() { app=$(cat ${quoted(application)}) && [ -n "$app" ] && ! [ -e "$app" ]; }
while sleep 60 && kill -0 $$; do
  gone && sleep 60 && gone && rm -f ${quoted(plist)} && ${quoted(launchctl)} bootout "gui/$(id -u)/${label}"
done > /dev/null 2>&1 &
`;

/** The script that the background agent runs. */
export function runnerScript(
  host: HostLayout,
  { runtime, origin, proxy, shift }: RunnerSetting,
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
    ...(shift > 0 && { HALVEX_PORT_SHIFT: String(shift) }),
    ...(!host.demoBuild && {
      HALVEX_RELAY_ORIGIN: origin,
      HALVEX_CONNECTOR_RELAY: connectors,
      HALVEX_PUSH_RELAY: `${connectors}/push`,
      PUBLIC_URL: origin,
    }),
    NODE_USE_SYSTEM_CA: "1", // what the person's Mac trusts, as a company's own certificate
    VEZUZIDO_VERSION: gatewayVersion,
    LC_CTYPE: "UTF-8", // the system's agents get no language, and their programs would spoil Chinese
    PATH: [
      join(host.app, "bin"),
      dirname(host.command),
      dirname(runtime),
      ...["/usr/bin", "/bin", "/usr/sbin", "/sbin", "/opt/homebrew/bin"],
    ].join(":"),
  };
  const script = `#!/bin/bash
${exports(variables).join("")}cd ${quoted(host.folder)}
[ -e ${quoted(host.awake)} ] && ${tools.caffeinate} -i -w $$ &${watch(host, tools.launchctl)}exec ${quoted(runtime)} ${quoted(join(host.app, "boot.mjs"))}
`;
  return movedTo(proxy, script);
}

const escaped = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
const string = (text: string) => `<string>${escaped(text)}</string>`;

/** Tells the system to run the gateway from login on, and again whenever it ends. */
export function agentDescription({ label, owner, runner, log }: HostLayout): string {
  const entries = {
    Label: string(label),
    ProgramArguments: `<array>${string("/bin/bash")}${string(runner)}</array>`,
    RunAtLoad: "<true/>",
    KeepAlive: "<true/>",
    ThrottleInterval: "<integer>10</integer>",
    ProcessType: string("Interactive"),
    AssociatedBundleIdentifiers: string(owner), // by its name and icon the system announces the agent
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
