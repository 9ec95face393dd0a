import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { BotLine, ChatLine, UserLine } from "../../../src/renderer/app/model/lines.ts";
import { plain } from "../../../src/renderer/app/model/text.ts";
import type { State } from "../../store/state.ts";
import type { Store } from "../../store/store.ts";
import type { OnChat, OnPanel } from "../app/panel.ts";
import { isForComputers } from "../settings/sections.ts";

/** Something that the person can go to or do. */
export interface Entry {
  key: string;
  group: "Bot" | "聊天" | "操作" | "设置";
  label: string;
  hint?: string;
  bot?: Bot;
  run(): void;
}

const settings: readonly (readonly [section: string, label: string])[] = [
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
function said({ bots, lines }: Pick<State, "bots" | "lines">, query: string, open: OnChat): Entry[] {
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
        run: () => open(bot.id, { words: query, line: line.id }),
      });
      if (found.length === mostHits) return found;
    }
  }
  return found;
}

interface Shown extends Pick<State, "bots" | "lines" | "selection" | "defaultId" | "prefs"> {
  ready: boolean;
  member: boolean;
}

interface Ways {
  store: Store;
  onPanel: OnPanel;
  onChat: OnChat;
}

/** All that holds the words, group by group. */
export function entriesOf(shown: Shown, query: string, { store, onPanel, onChat }: Ways): Entry[] {
  const { bots, selection, defaultId, prefs, ready, member } = shown;
  const phone = store.host.kind === "mobile";
  const touch = matchMedia("(pointer: coarse)").matches;
  const act = (label: string, run: () => void, keys?: string): Entry => ({
    key: label,
    group: "操作",
    label,
    hint: touch ? undefined : keys,
    run,
  });
  const dark = () =>
    prefs.theme === "dark" ||
    (prefs.theme === "system" && matchMedia("(prefers-color-scheme: dark)").matches);
  const fits = ({ label }: Entry) => label.toLowerCase().includes(query);
  const actions = [
    ready && !member && act("新建 Bot", () => onPanel({ kind: "new" }), "⌘N"),
    ready &&
      !member &&
      bots.filter(({ room }) => !room).length > 1 &&
      act("新建群聊", () => onPanel({ kind: "room" })),
    selection !== undefined && act("看这个 Bot 的详情", () => onPanel({ kind: "profile", id: selection })),
    ready && act("连接应用", () => onPanel({ kind: "apps" })),
    !touch &&
      act(prefs.compact ? "展开侧栏" : "收起侧栏", () => store.setPrefs({ compact: !prefs.compact }), "⌘\\"),
    act("切换浅色 / 深色", () => store.setPrefs({ theme: dark() ? "light" : "dark" })),
  ].filter((one) => one !== false);
  return [
    ...bots
      .map(
        (bot): Entry => ({
          key: bot.id,
          group: "Bot",
          label: bot.name,
          hint: bot.id === defaultId ? "主 Bot" : undefined,
          bot,
          run: () => onChat(bot.id),
        }),
      )
      .filter(fits),
    ...said(shown, query, onChat),
    ...actions.filter(fits),
    ...settings
      .filter(([section]) => !(member && section === "backups") && !(phone && isForComputers(section)))
      .map(
        ([section, label]): Entry => ({
          key: section,
          group: "设置",
          label: `设置 › ${label}`,
          run: () => onPanel({ kind: "settings", focus: section }),
        }),
      )
      .filter(fits),
  ];
}
