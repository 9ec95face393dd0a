/*
 * Turns a call down when the person's settings forbid it, and words the refusal so that the Bot
 * neither retries nor works around it. `refusalOf` goes from the widest switch to the narrowest:
 * category, single tool, then running commands at all. `planOf` has no branch for `never`, so that
 * setting takes effect here.
 */
import { Failure } from "../../shared/calls.ts";
import type { Category } from "../../shared/commands.ts";
import { record } from "../../shared/read.ts";
import type { LocalSettings } from "../../shared/records.ts";
import { channelTitles, modeOf, permissionsLink, toolsLink } from "./tool-texts.ts";

/** The person switched the whole category off. */
export const isOff = ({ channels }: LocalSettings, category: string): boolean =>
  record(channels)[category] === false;

interface Asked {
  command: string;
  category: string;
  title: string;
}

/** Why the settings let no call of this kind through; nothing while they do. */
export function refusalOf(local: LocalSettings, { command, category, title }: Asked): Failure | undefined {
  if (isOff(local, category)) return categoryOff(channelTitles[category as Category]);
  const mode = modeOf(local, command);
  if (mode === "never") return toolOff(title);
  // A mode set for `shell.run` itself outranks the general setting: with `always` on the tool and
  // `never` for execution, nothing is refused.
  if (command !== "shell.run" || mode || local.execution !== "never") return undefined;
  return new Failure(
    "NEVER",
    "用户设置了不在这台电脑上运行命令。请用户自己去设置里改，或者让用户自己在终端里跑",
  );
}

const categoryOff = (channel: string) =>
  new Failure(
    "CHANNEL_OFF",
    `用户在这台电脑的 Halvex Bot 里关掉了「${channel}」，所以没有执行。关着的时候不要重试，也不要让用户去开系统权限。这件事要用到它的话，告诉用户可以在 [设置 › 权限](${permissionsLink}) 里打开「${channel}」，或者把要做的事写给他、让他自己动手`,
  );

const toolOff = (title: string) =>
  new Failure(
    "TOOL_OFF",
    `用户在这台电脑的 Halvex Bot 里把「${title}」设成了禁止，所以没有执行。不要重试；这件事要用到它的话，告诉用户可以在 [设置 › 权限](${toolsLink}) 里改，或者把要做的事写给他、让他自己动手`,
  );
