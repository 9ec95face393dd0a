import { defaultLocal } from "../../shared/defaults.ts";
import { heeding, storedLocal } from "../../shared/local.ts";
import { record } from "../../shared/read.ts";
import type { LocalChange, LocalSettings, ToolMode } from "../../shared/records.ts";

/**
 * What is stored beside the settings: whose Bots have the allowances that hold now, and what the person allows the Bots
 * of other accounts. Whatever is forbidden, and asked about by a rule, is so for all of them.
 */
interface Accounts {
  account?: string;
  others?: Record<string, unknown>;
}

type Stored = LocalSettings & Accounts;

const allowancesOf = ({ execution, egress, channels, tools, readApps, rules }: LocalSettings) => ({
  execution,
  egress,
  channels,
  tools,
  readApps,
  rules: { allow: rules.allow, ask: rules.ask.filter((rule) => !rules.here?.includes(rule)) },
});

type Allowances = ReturnType<typeof allowancesOf>;

const nevers = (tools: Record<string, unknown> | undefined): Record<string, ToolMode> =>
  Object.fromEntries(
    Object.entries(tools ?? {}).flatMap(([id, mode]) => (mode === "never" ? [[id, "never" as const]] : [])),
  );

const switchedOff = (channels: Record<string, boolean> | undefined): Record<string, boolean> =>
  Object.fromEntries(Object.entries(channels ?? {}).filter(([, on]) => on === false));

/** With what a change forbids. */
const without = (allowed: Allowances, { execution, channels, tools }: LocalChange): Allowances => ({
  ...allowed,
  execution: execution === "never" ? execution : allowed.execution,
  channels: { ...allowed.channels, ...switchedOff(channels) },
  tools: { ...(execution === "never" ? heeding(allowed.tools, execution) : allowed.tools), ...nevers(tools) },
});

/** The settings for the Bots of this account. Those of one that is new here may do what any may at first. */
export function forAccount(settings: Stored, account: string): Stored {
  const { account: before, others = {} } = settings;
  if (before === account) return settings;
  if (before === undefined) return { ...settings, account };
  const { [account]: known, ...rest } = record(others);
  const { ask } = settings.rules;
  const { rules, ...allowed } = known
    ? allowancesOf(storedLocal(known))
    : without(allowancesOf(defaultLocal), settings);
  return {
    ...settings,
    ...allowed,
    rules: { ...settings.rules, allow: rules.allow, here: ask.filter((rule) => !rules.ask.includes(rule)) },
    account,
    others: { ...rest, [before]: allowancesOf(settings) },
  };
}

/** What a change forbids, the Bots of no other account may do either once they are here again. */
export function forbidden(settings: Stored, change: LocalChange): Stored {
  const { others } = settings;
  if (!others) return settings;
  const changed = Object.entries(record(others)).map(([account, known]) => [
    account,
    without(allowancesOf(storedLocal(known)), change),
  ]);
  return { ...settings, others: Object.fromEntries(changed) };
}
