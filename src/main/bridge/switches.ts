import { Failure } from "../../shared/calls.ts";
import type { CommandMeta } from "../../shared/commands.ts";
import { record } from "../../shared/read.ts";
import type { LocalSettings } from "../../shared/records.ts";
import { channelTitles, modeOf, permissionsLink, toolsLink } from "./tool-texts.ts";

/** The person switched the whole category off. */
export const isOff = ({ channels }: LocalSettings, category: string): boolean =>
  record(channels)[category] === false;

/** The person lets Bots run no command here, whatever it is. */
export const noCommands = (local: LocalSettings): boolean => {
  const mode = modeOf(local, "shell.run");
  return isOff(local, "shell") || mode === "never" || (!mode && local.execution === "never");
};

export function checkOn(local: LocalSettings, { category }: CommandMeta): void {
  if (!isOff(local, category)) return;
  const channel = channelTitles[category];
  throw new Failure(
    "CHANNEL_OFF",
    `用户在这台电脑的 Halvex Bot 里关掉了「${channel}」，所以没有执行。关着的时候不要重试，也不要让用户去开系统权限。这件事要用到它的话，告诉用户可以在 [设置 › 权限](${permissionsLink}) 里打开「${channel}」，或者把要做的事写给他、让他自己动手`,
  );
}

export function checkMode(local: LocalSettings, command: string, title: string): void {
  if (modeOf(local, command) !== "never") return;
  throw new Failure(
    "TOOL_OFF",
    `用户在这台电脑的 Halvex Bot 里把「${title}」设成了禁止，所以没有执行。不要重试；这件事要用到它的话，告诉用户可以在 [设置 › 权限](${toolsLink}) 里改，或者把要做的事写给他、让他自己动手`,
  );
}
