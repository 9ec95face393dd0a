import type { Category } from "../../shared/commands.ts";
import type { Raw } from "../../shared/read.ts";

/** The words by which a rule speaks of a category; no rule speaks of the screen. */
const keywords: Readonly<Record<Category, readonly string[]>> = {
  shell: ["命令", "终端", "shell"],
  calendar: ["日历", "日程", "会议"],
  reminders: ["提醒"],
  notes: ["备忘录", "笔记"],
  obsidian: ["Obsidian", "obsidian"],
  meeting: ["会议记录", "记会议", "录音"],
  vault: ["保险库", "密码", "登录", "卡"],
  screen: [],
};

/** Taking down a meeting is nothing in the calendar. */
const heard = (rule: string, category: Category): string =>
  category === "calendar" ? rule.replace(/会议记录|记会议/g, " ") : rule;

/** A rule in the person's own words speaks of this call. What it quotes must then stand in the parameters. */
export function mentions(rule: string, category: Category, params: Raw): boolean {
  const text = heard(rule, category);
  if (!keywords[category].some((word) => text.includes(word))) return false;
  const targets = [...rule.matchAll(/[「『“"]([^」』”"]+)[」』”"]/g)].map(([, target = ""]) => target);
  const content = JSON.stringify(params);
  return targets.length === 0 || targets.some((target) => content.includes(target));
}
