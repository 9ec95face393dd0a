/*
 * Tells which mode the settings give a command's tool and which macOS permissions the command
 * needs, and words what the person or the Bot reads when some are missing. The lists from
 * permissionsOf have the same type that the sentence builders take, so a caller can cut one down
 * to what is missing and pass it on. Nothing here asks macOS or keeps state.
 */
import type { Category } from "../../shared/commands.ts";
import { toolOf } from "../../shared/local.ts";
import type { LocalSettings, Permission, ToolMode } from "../../shared/records.ts";
import { quotable } from "../../shared/visible.ts";

/**
 * Undefined means that the settings hold no mode for this tool. The own-property test keeps an
 * inherited name such as "toString" from passing for a mode.
 */
export const modeOf = ({ tools }: LocalSettings, command: string): ToolMode | undefined => {
  const tool = toolOf(command);
  return Object.hasOwn(tools, tool) ? tools[tool] : undefined;
};

/**
 * Typed over Category, so a new category doesn't compile until it has a title here.
 */
export const channelTitles: Readonly<Record<Category, string>> = {
  meeting: "会议记录",
  shell: "命令行",
  calendar: "日历",
  reminders: "提醒事项",
  notes: "备忘录",
  obsidian: "Obsidian",
  vault: "保险库",
  screen: "屏幕",
};

export const permissionsLink = "halvexbot://settings?id=permissions";
export const toolsLink = "halvexbot://settings?id=tools";

/** Commands that read or operate an application: it has to be allowed first. */
export const gated: ReadonlySet<string> = new Set([
  "screen.access",
  "screen.observe",
  "screen.find",
  "screen.ocr",
  "screen.image",
  "screen.act",
  "screen.batch",
  "screen.history",
]);

const reading: readonly Permission[] = ["accessibility"];
const both: readonly Permission[] = ["accessibility", "screenRecording"];

/** What macOS must allow the screen helper for a command. */
const permissionOf: Readonly<Record<string, readonly Permission[]>> = {
  "screen.access": both,
  "screen.observe": reading,
  "screen.find": reading,
  "screen.act": reading,
  "screen.batch": reading,
  "screen.snapshot": ["screenRecording"],
  "screen.ocr": both,
  "screen.history": reading,
  "screen.image": both,
};

/**
 * A command without an entry needs nothing from macOS: "screen.find" gives accessibility alone,
 * "screen.ocr" gives both, an unlisted one an empty list.
 */
export const permissionsOf = (command: string): readonly Permission[] => permissionOf[command] ?? [];

const systemNames: Readonly<Record<Permission, string>> = {
  accessibility: "辅助功能",
  screenRecording: "屏幕录制",
};

/**
 * Both missing gives 「辅助功能」和「屏幕录制」. An empty list gives an empty string and leaves a gap in the
 * sentence around it, so call these builders only when something is missing.
 */
const named = (missing: readonly Permission[]): string =>
  missing.map((permission) => `「${systemNames[permission]}」`).join("和");

/** Why a card came up that only lacks the system's permissions. */
export const systemPause = (missing: readonly Permission[]): string =>
  `macOS 还没给「Halvex Bot Computer Use」开${named(missing)}`;

export const unattendedText = (missing: readonly Permission[]): string =>
  `这台 Mac 上的「Halvex Bot Computer Use」还没有 macOS 的${named(missing)}权限。现在是例行在自动运行，没人能点授权，所以没有执行，重试也是一样的结果。不要用截屏、screencapture、AppleScript 绕过；在结果里告诉用户：在 Halvex Bot 里让你再做一次，按对话里弹出的授权卡开好权限，之后例行就能用`;

export const stillText = (missing: readonly Permission[]): string =>
  `用户看到了授权卡，但 macOS 的${named(missing)}权限还没开（要开在「Halvex Bot Computer Use」上，不是 Halvex Bot）。这一轮别再调 screen 工具，也不要用截屏、screencapture、AppleScript 绕过；告诉用户还差哪一项，等他说开好了再继续`;

/**
 * The names follow each other without a separator, each in its own brackets; no apps give an empty
 * string.
 */
export const appList = (apps: readonly { name: string }[]): string =>
  apps.map(({ name }) => `「${quotable(name)}」`).join("");

/** A routine's or a hook's own run: nobody is there to answer a card. */
export const unattended = (sessionKey = ""): boolean => /:(cron|hook):/.test(sessionKey);
