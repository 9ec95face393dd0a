import { isOwnTalk } from "../../../shared/calls.ts";
import type { Approval, Decision, TrailEntry } from "../../../shared/records.ts";
import { quotable } from "../../../shared/visible.ts";
import { turnable } from "../../app/model/approvals.ts";
import { commandKind } from "../../app/model/turn-scope.ts";

const heads: Record<string, string> = {
  shell: "电脑",
  calendar: "日历",
  reminders: "提醒事项",
  vault: "保险库",
  connector: "连接的应用",
};

/** What kind of thing the card is about. */
export const headOf = (category: string): string =>
  Object.hasOwn(heads, category) ? heads[category]! : "这台电脑";

export function questionOf({ form, command, title }: Approval): string {
  if (form) return title;
  return command === "shell.run" ? "允许 Bot 在这台电脑上运行命令吗？" : `允许 Bot ${title}吗？`;
}

/** Where the person sets what the Bots may do with the app whose tool waits; nowhere for a tool of no known server. */
export const rightsLink = ({ plugin }: Approval): string | undefined =>
  plugin?.server
    ? `halvexbot://apps?id=${encodeURIComponent(plugin.server.replace(/^google-[a-z]+/, "google"))}`
    : undefined;

/** A no needs no reading. */
export const refuses = ({ decision }: Decision): boolean => decision === "deny" || decision === "never";

/** One press allows the app for the rest of the turn. */
export const wholeApp = (card: Approval): boolean =>
  card.category === "screen" && card.app !== undefined && card.sessionKey !== undefined && turnable(card);

/** What else passes once the card is allowed for the rest of the turn. */
export function turnHint({ command, exec, code = "" }: Approval): string {
  const kind = commandKind(code);
  const covered = !exec
    ? command === "shell.run"
      ? "只读的命令"
      : "同类操作"
    : kind
      ? `在这个文件夹用「${quotable(kind)}」做同类的事`
      : "同一条命令";
  return `这一轮里${covered}不再问，这一轮结束就失效`;
}

export function leftText(ms: number): string {
  if (ms <= 0) return "已经过期了";
  return ms > 120_000 ? `${Math.ceil(ms / 60_000)} 分钟内有效` : `${Math.ceil(ms / 1000)} 秒内有效`;
}

/**
 * The button for good, where the card has one. What is asked elsewhere decides nothing for the person's own chats, and a
 * guest nothing for the owner's apps.
 */
export function lastingOf(
  card: Approval,
  guest = false,
): { decision: Decision["decision"]; label: string } | undefined {
  if (!isOwnTalk(card.sessionKey)) return undefined;
  if (card.exec || card.plugin) {
    if (card.always === false || guest) return undefined;
    return { decision: "always", label: card.plugin ? "以后都允许" : "这条以后都允许" };
  }
  return card.form ? undefined : { decision: "never", label: "从不" };
}

/** What was allowed or refused, as a line between the messages. */
export function trailText(outcome: TrailEntry["outcome"], title: string): string {
  switch (outcome) {
    case "allowed":
      return `Bot 本次可以${title}`;
    case "auto":
      return `Bot ${title}（按你的规则，没有问）`;
    case "turn":
      return `Bot ${title}（这一轮都允许）`;
    case "lease":
      return `Bot ${title}（接管屏幕期间，没有再问）`;
    case "denied":
      return `Bot 未获准${title}`;
    case "never":
      return `Bot 不能再${title}`;
    case "missed":
      return `没等到你批准，Bot 没有${title}`;
    default:
      return title;
  }
}
