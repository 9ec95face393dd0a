import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { BotLine, ChatLine, UserLine } from "../../../src/renderer/app/model/lines.ts";
import { plain } from "../../../src/renderer/app/model/text.ts";
import type { State } from "../../store/state.ts";

/** Something that the person can go to or do. */
export interface Entry {
  key: string;
  group: "Bot" | "聊天" | "操作" | "设置";
  label: string;
  hint?: string;
  bot?: Bot;
  run(): void;
}

export const settings: readonly (readonly [section: string, label: string])[] = [
  ["appearance", "通用 › 外观"],
  ["bot", "通用 › Bot 的大脑和时区"],
  ["this-mac", "电脑 › 你的电脑"],
  ["devices", "电脑 › 你的设备"],
  ["computer", "电脑 › Bot 的电脑"],
  ["backups", "电脑 › 回到以前的样子"],
  ["permissions", "权限"],
  ["vault", "保险库"],
  ["usage", "用量"],
  ["about", "关于"],
];

const mostHits = 6;
const around = { before: 12, after: 28 };

/** A line's words, read once. */
const words = new WeakMap<ChatLine, string>();

function wordsOf(line: UserLine | BotLine): string {
  const text = words.get(line) ?? plain(line.text);
  words.set(line, text);
  return text;
}

/** What was said in the chats that holds the words, the newest first. */
export function said(
  { bots, lines }: Pick<State, "bots" | "lines">,
  query: string,
  open: (chat: string) => void,
): Entry[] {
  const found: Entry[] = [];
  if (query.length < 2) return found;
  for (const bot of bots) {
    for (const line of (lines[bot.id] ?? []).toReversed()) {
      if (line.role !== "user" && line.role !== "bot") continue;
      const text = wordsOf(line);
      const at = text.toLowerCase().indexOf(query);
      if (at < 0) continue;
      const start = Math.max(0, at - around.before);
      found.push({
        key: `${bot.id} ${line.id}`,
        group: "聊天",
        label: `${start > 0 ? "…" : ""}${text.slice(start, at + query.length + around.after)}`,
        hint: bot.name,
        bot,
        run: () => open(bot.id),
      });
      if (found.length === mostHits) return found;
    }
  }
  return found;
}
