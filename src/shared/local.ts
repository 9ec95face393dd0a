import type { Category } from "./commands.ts";
import { defaultLocal } from "./defaults.ts";
import { isRecord, list, record, string, texts } from "./read.ts";
import type { LocalChange, LocalSettings, ToolMode } from "./records.ts";

/** How a local tool may be used, with the words for it. */
export const toolModeNames: Readonly<Record<ToolMode, string>> = {
  review: "自动审查",
  ask: "要批准",
  always: "总是允许",
  never: "禁止",
};

/** The kinds of things on this computer that the Bots can be let use. */
export const channelInfo = [
  { id: "calendar", name: "日历", note: "看日程、新建日程" },
  { id: "reminders", name: "提醒事项", note: "看和新建提醒" },
  { id: "notes", name: "备忘录", note: "找、读备忘录，新建一条" },
  { id: "obsidian", name: "Obsidian", note: "找、读你 Obsidian 库里的笔记（只读）" },
  { id: "location", name: "定位", note: "Bot 还用不到：查天气、找附近的地方" },
  { id: "messages", name: "信息", note: "Bot 还用不到：读对话，以你的身份发信息" },
  { id: "mail", name: "邮件", note: "Bot 还用不到：找信、读信、起草回复" },
  { id: "shell", name: "命令行", note: "在这台电脑上运行命令" },
  { id: "screen", name: "屏幕和 app", note: "看和操作你允许的 App，用之前先在对话里问你" },
  { id: "vault", name: "保险库", note: "填登录信息、卡号和地址" },
];

/** Whoever operates this application runs commands, also where 「命令行」 is off. */
export const isTerminal = ({ id, name }: { id: string; name: string }): boolean =>
  /terminal|终端|iterm|ghostty|wezterm|alacritty|kitty|warp\b/i.test(`${id} ${name}`);

interface LocalTool {
  id: string;
  category: string;
  title: string;
  /** It changes something. */
  write?: true;
  /** It asks every time, whatever the settings say; the person can only forbid it. */
  fixed?: true;
}

/** What the Bots can do on this computer, as the settings list it. */
export const localTools: readonly LocalTool[] = [
  { id: "calendar.events", category: "calendar", title: "看日历" },
  { id: "calendar.add", category: "calendar", title: "新建日程", write: true },
  { id: "reminders.list", category: "reminders", title: "看提醒事项" },
  { id: "reminders.add", category: "reminders", title: "新建提醒", write: true },
  { id: "notes.search", category: "notes", title: "找和看备忘录" },
  { id: "notes.add", category: "notes", title: "新建备忘录", write: true },
  { id: "obsidian.search", category: "obsidian", title: "找和看 Obsidian 笔记" },
  { id: "meeting.status", category: "meeting", title: "看会议记录" },
  { id: "meeting.start", category: "meeting", title: "开始记会议", write: true, fixed: true },
  { id: "shell.run", category: "shell", title: "运行命令", write: true },
  { id: "screen.snapshot", category: "screen", title: "截屏给 Bot 看", fixed: true },
  { id: "screen.control", category: "screen", title: "接管屏幕（动鼠标键盘）", write: true, fixed: true },
  { id: "vault.use", category: "vault", title: "用保险库里的信息", write: true, fixed: true },
];

/** The words by which a rule speaks of a category; no rule speaks of the screen. */
export const ruleWords: Readonly<Record<Category, readonly string[]>> = {
  shell: ["命令", "终端", "shell"],
  calendar: ["日历", "日程", "会议"],
  reminders: ["提醒"],
  notes: ["备忘录", "笔记"],
  obsidian: ["Obsidian", "obsidian"],
  meeting: ["会议记录", "记会议", "录音"],
  vault: ["保险库", "密码", "登录", "卡"],
  screen: [],
};

/** What a rule quotes has to stand in a call that it speaks of. */
export const quotes = /[「『“"]([^」』”"]+)[」』”"]/g;

/** What such a rule quotes is what it does not mean. */
export const excepts = /除了|除去|除「|以外|之外|不包括|不含/;

const speaks = (rule: string, categories: readonly Category[]): boolean =>
  categories.some((category) => ruleWords[category].some((word) => rule.includes(word)));

/** Any other rule is for what Bots do elsewhere. */
export const isOfThisComputer = (rule: string): boolean => speaks(rule, Object.keys(ruleWords) as Category[]);

/** Bots read all calendars, lists and folders at once: a rule that quotes one asks about new entries alone. */
export const missesReading = (rule: string): boolean =>
  rule.search(quotes) >= 0 && !excepts.test(rule) && speaks(rule, ["calendar", "reminders", "notes"]);

/** Commands whose mode is kept under another one's id. */
const aliases: Readonly<Record<string, string>> = {
  "screen.access": "screen.observe",
  "screen.find": "screen.observe",
  "screen.batch": "screen.act",
  "screen.ocr": "screen.observe",
  "screen.image": "screen.observe",
  "screen.apps": "screen.observe",
  "screen.permissions": "screen.observe",
  "screen.settings": "screen.observe",
  "screen.input": "screen.control",
  "notes.read": "notes.search",
  "obsidian.read": "obsidian.search",
  "meeting.lines": "meeting.status",
  "meeting.list": "meeting.status",
  "meeting.read": "meeting.status",
  "meeting.stop": "meeting.start",
};

/** The id under which the person's mode for a command is kept. */
export const toolOf = (command: string): string => aliases[command] ?? command;

/** What the person's mode for a command is about, in the words of the settings. */
export const toolName = (command: string): string => {
  const tool = toolOf(command);
  return localTools.find(({ id }) => id === tool)?.title ?? tool;
};

/** App grants decide about these now; a mode that was stored for them means nothing. */
const retiredTools = new Set(["screen.observe", "screen.act"]);

const switches = (value: unknown): [string, boolean][] =>
  Object.entries(record(value)).filter((entry): entry is [string, boolean] => typeof entry[1] === "boolean");

const isMode = (value: unknown): value is ToolMode =>
  typeof value === "string" && Object.hasOwn(toolModeNames, value);

const modes = (value: unknown): [string, ToolMode][] =>
  Object.entries(record(value))
    .filter(([, mode]) => mode)
    .map(([id, mode]) => [id, isMode(mode) ? mode : "ask"]);

/**
 * Reads settings that were stored or sent. Whatever is missing or of another kind is as at the start, a mode that
 * nobody knows means to ask, and members of other versions stay.
 */
function localFrom(value: unknown): LocalSettings {
  const given = record(value);
  const { execution, egress, review } = given;
  const rules = record(given.rules);
  return {
    ...given,
    execution: execution === "always" || execution === "never" ? execution : "ask",
    egress: typeof egress === "boolean" ? egress : defaultLocal.egress,
    review: typeof review === "boolean" ? review : defaultLocal.review,
    channels: { ...defaultLocal.channels, ...Object.fromEntries(switches(given.channels)) },
    rules: {
      ...rules,
      ask: texts(rules.ask),
      allow: texts(rules.allow),
      ...(rules.here !== undefined && { here: texts(rules.here) }),
    },
    tools: Object.fromEntries(modes(given.tools)),
    readApps: list(given.readApps)
      .filter(isRecord)
      .map(({ id, name }) => ({ id: string(id), name: string(name) }))
      .filter(({ id }) => id),
  };
}

export function storedLocal(value: unknown): LocalSettings {
  const settings = localFrom(value);
  const tools = Object.entries(settings.tools).filter(([id]) => !retiredTools.has(id));
  return { ...settings, tools: Object.fromEntries(tools) };
}

/** A stricter choice for commands takes back what their own mode allowed before: the later word counts. */
export function heeding(tools: LocalSettings["tools"], execution: unknown): LocalSettings["tools"] {
  const { "shell.run": mode, ...others } = tools;
  const stays = mode === "never" || (execution === "ask" ? mode === "ask" : execution !== "never");
  return stays ? tools : others;
}

/** Lays a change over the settings: switches, rules and modes one by one, everything else whole. */
export function withLocalChange(settings: LocalSettings, change: LocalChange): LocalSettings {
  const given = record(change);
  return localFrom({
    ...settings,
    ...given,
    channels: { ...settings.channels, ...record(given.channels) },
    rules: { ...settings.rules, ...record(given.rules) },
    tools: { ...heeding(settings.tools, given.execution), ...record(given.tools) },
  });
}
