/*
 * Builds the entries of the palette from Bots, actions, settings and found messages. Each entry
 * carries its own run function, so the palette can show and start it without knowing its kind.
 * Fixed entries come in two lists and are filtered by their text with matching, while messages
 * come from the gateway's hits or from loaded lines and have no such text. Both kinds of message
 * are checked against the roster and the hidden lines, so that what is gone doesn't turn up.
 */
import type { Bot, Roster } from "../../app/model/bots.ts";
import type { Panel } from "../../app/panel.ts";
import type { Store } from "../../app/store/ops.ts";
import type { StoreState } from "../../app/store/state.ts";
import type { IconName } from "../kit/Icon.tsx";
import type { SearchHit } from "./hits.ts";
import type { LoadedHit } from "./loaded.ts";
import { ago, fold } from "./text.ts";

/**
 * The palette compares these words literally, to place its notes on messages and to tell whether a
 * chat was opened.
 */
export type Group = "Bot" | "操作" | "设置" | "消息";

export interface PaletteItem {
  /**
   * Must be unique over all groups, as the palette remembers the choice by it. The prefixes see to
   * that: the page about permissions is page-permissions, a section set-, a theme theme-.
   */
  key: string;
  group: Group;
  /** A breadcrumb has several parts; a message is shown from its first word that was found. */
  title: string | readonly string[] | { message: string };
  /** What the search text is looked for in. */
  text?: string;
  sub?: string;
  icon?: IconName;
  bot?: Bot;
  checked?: boolean;
  /** Runs once the palette has closed. */
  run(): void;
}

const pages: readonly (readonly [id: string, label: string, icon: IconName])[] = [
  ["general", "通用", "gear"],
  ["computer-page", "电脑", "monitor"],
  ["permissions", "权限", "shield"],
  ["vault", "保险库", "lock"],
  ["usage", "用量与账单", "chart"],
  ["about", "关于", "info"],
];

const themes = [
  ["system", "系统", "monitor"],
  ["light", "浅色", "sun"],
  ["dark", "深色", "moon"],
] as const;

/** Sections that no page is named after. */
const sections: readonly (readonly [id: string, page: string, label: string])[] = [
  ["account", "通用", "账户"],
  ["appearance", "通用", "外观"],
  ["notify", "通用", "通知"],
  ["bot", "通用", "Bot"],
  ["place", "电脑", "Bot 在哪里运行"],
  ["this-mac", "电脑", "你的电脑"],
  ["devices", "电脑", "管理设备"],
  ["computer", "电脑", "Bot 的运行状态"],
  ["backups", "电脑", "备份"],
];

type Shown = Pick<StoreState, "bots"> & {
  /**
   * Until this holds, creating Bots and group chats and connecting apps are not offered.
   */
  ready: boolean;
  /**
   * Takes away both ways to create something, and the section on backups.
   */
  guest: boolean;
  theme: StoreState["prefs"]["theme"];
};

/** All that can be chosen whatever is typed, with what is offered only to a search at the end. */
export function fixedItems(
  { bots, ready, guest, theme }: Shown,
  store: Store,
  onPanel: (panel: Panel) => void,
): { always: PaletteItem[]; searched: PaletteItem[] } {
  // Gives back a function, so the panel opens when the entry is run and not while the list is
  // being built.
  const settings = (focus: string) => () => onPanel({ kind: "settings", focus });
  // An action that is not available now leaves false in its place, which is filtered out below. A
  // group chat takes at least two Bots that are not rooms themselves: with one there is nothing to
  // offer.
  const actions: (PaletteItem | false)[] = [
    ready &&
      !guest && {
        key: "new",
        group: "操作",
        title: "新建 Bot",
        text: "新建 Bot",
        icon: "plus",
        run: () => onPanel({ kind: "new" }),
      },
    ready &&
      !guest &&
      bots.filter(({ room }) => !room).length > 1 && {
        key: "room",
        group: "操作",
        title: "新建群聊",
        text: "新建群聊 创建群聊",
        icon: "people",
        run: () => onPanel({ kind: "room" }),
      },
    {
      key: "keys",
      group: "操作",
      title: "键盘快捷键",
      text: "键盘快捷键 帮助",
      sub: "帮助",
      icon: "keyboard",
      run: () => onPanel({ kind: "keys" }),
    },
    {
      key: "update",
      group: "操作",
      title: "检查更新",
      text: "检查更新 升级 新版本 update",
      sub: "设置 › 关于",
      icon: "refresh",
      run() {
        // The panel is opened before the check starts, without waiting for its outcome.
        onPanel({ kind: "settings", focus: "updates" });
        // The page that opens shows how it went.
        store.host.checkUpdate().catch(() => {});
      },
    },
    ready && {
      key: "apps",
      group: "操作",
      title: "连接应用",
      text: "连接应用 应用 技能",
      sub: "在应用和技能中搜索",
      icon: "plug",
      run: () => onPanel({ kind: "apps" }),
    },
  ];
  return {
    always: [
      ...bots.map(
        (bot): PaletteItem => ({
          key: `bot-${bot.id}`,
          group: "Bot",
          title: bot.name,
          text: bot.name,
          bot,
          run: () => store.select(bot.id),
        }),
      ),
      ...actions.filter((item) => item !== false),
      ...pages.map(
        ([id, label, icon]): PaletteItem => ({
          key: `page-${id}`,
          group: "设置",
          title: ["设置", label],
          text: `设置 ${label}`,
          icon,
          run: settings(id),
        }),
      ),
      ...themes.map(
        ([id, label, icon]): PaletteItem => ({
          key: `theme-${id}`,
          group: "设置",
          title: ["设置", "外观", `主题：${label}`],
          text: `设置 外观 主题 ${label}`,
          icon,
          checked: theme === id,
          run: () => store.setPrefs({ theme: id }),
        }),
      ),
    ],
    searched: sections
      .filter(([id]) => !guest || id !== "backups")
      .map(
        ([id, page, label]): PaletteItem => ({
          key: `set-${id}`,
          group: "设置",
          title: ["设置", page, label],
          text: `${page} › ${label}`,
          icon: "gear",
          run: settings(id),
        }),
      ),
  };
}

/**
 * Looks for the search as one run of text, so the order of words counts. A blank search matches
 * everything; any other leaves out items without a text.
 */
export function matching(items: readonly PaletteItem[], search: string): PaletteItem[] {
  // Both sides go through the same fold, or differences that it removes would prevent a match.
  const needle = fold(search.trim());
  return items.filter(({ text = "" }) => fold(text).includes(needle));
}

/**
 * The separator comes with the time, so a message without one gets no dangling dot.
 */
const told = (at: number | undefined): string => {
  const words = ago(at);
  return words && ` · ${words}`;
};

/** The gateway's finds; those of chats and Bots that are gone are left out, and so are deleted messages. */
export function hitItems(
  hits: readonly SearchHit[],
  roster: Roster,
  { threads, hiddenLines }: Pick<StoreState, "threads" | "hiddenLines">,
  store: Store,
): PaletteItem[] {
  return hits.flatMap(({ chat: id, from, thread, line, role, at, snippet }): PaletteItem[] => {
    const chat = roster.get(id);
    // A Bot may have left the roster while its room is still there; the room then stands in as the
    // speaker.
    const speaker = roster.get(from) ?? chat;
    if (!chat || !speaker) return [];
    // A member's session has its own line for a room's message. The room's line is needed for both
    // the hidden check and the jump; in a thread the line is used as it is.
    const shown = chat.room && !thread ? store.roomLine(id, from, line) : line;
    // Hidden lines are kept by chat, and a thread's message is not checked against them.
    if (!thread && hiddenLines[id]?.includes(shown)) return [];
    const user = role === "user";
    // A thread without a title is simply not mentioned in the second line.
    const title = thread && threads[thread]?.title;
    return [
      {
        key: `hit-${id}-${line}`,
        group: "消息",
        title: { message: snippet },
        sub: `${user ? `你发给 ${chat.name}` : `${speaker.name} 发给你`}${title ? ` · 线程「${title}」` : ""}${told(at)}`,
        bot: user ? chat : speaker,
        // The thread goes along, so that a hit in one is revealed there and not in the chat's main
        // course.
        run: () => store.reveal(id, shown, thread),
      },
    ];
  });
}

export function loadedItems(hits: readonly LoadedHit[], roster: Roster, store: Store): PaletteItem[] {
  // Read from the store at the time of the call, while hitItems is handed its state.
  const { hiddenLines } = store.snapshot();
  return hits.flatMap(({ chat: id, line }): PaletteItem[] => {
    const chat = roster.get(id);
    if (!chat || hiddenLines[id]?.includes(line.id)) return [];
    // Only a Bot's line can name another speaker, as in a room. A person's line, or a speaker no
    // longer in the roster, falls back to the chat, whose face is then shown.
    const speaker = (line.role === "bot" && line.speaker && roster.get(line.speaker)) || chat;
    const whose = line.role === "user" ? `你发给 ${chat.name}` : `${speaker.name} 发给你`;
    return [
      {
        key: `line-${id}-${line.id}`,
        group: "消息",
        title: { message: line.text },
        sub: whose + told(line.at),
        bot: speaker,
        run: () => store.reveal(id, line.id),
      },
    ];
  });
}
