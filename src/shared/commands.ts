import { cut, list, numeric, type Raw, record, string } from "./read.ts";
import { host } from "./site.ts";
import { timeWords } from "./times.ts";

export type Category =
  "shell" | "calendar" | "reminders" | "notes" | "obsidian" | "meeting" | "screen" | "vault";

export interface CommandMeta {
  category: Category;
  /** It changes something; only such calls leave a trail. */
  write?: true;
  /** It only reads, and yet never quietly. */
  ask?: true;
  /** What a call does, in one short sentence. */
  title(params: Raw): string;
  detail?(params: Raw): string | undefined;
}

const timeIn = (value: unknown, wholeDay?: true): string => timeWords(string(value).trim(), wholeDay);

const joined = (...parts: string[]): string | undefined => parts.filter(Boolean).join(" · ") || undefined;

/** The last word of an application's identifier. */
const appName = (app: string): string => app.split(".").at(-1) || app;

const quoted = (value: unknown, before: string, otherwise: string): string =>
  string(value) ? `${before}「${string(value)}」` : otherwise;

const inApp = (app: unknown): string => (string(app) ? `在「${appName(string(app))}」里` : "");

const actNames: Readonly<Record<string, string>> = {
  press: "点",
  setValue: "填写",
  focus: "选中",
  showMenu: "打开菜单",
  pick: "选择",
  open: "打开",
  confirm: "确认",
  cancel: "取消",
  raise: "切到前面",
  increment: "调大",
  decrement: "调小",
  scrollIntoView: "滚到",
};

const inputNames: Readonly<Record<string, string>> = {
  move: "移动鼠标",
  click: "点击屏幕",
  drag: "拖动",
  scroll: "滚动屏幕",
  type: "打字",
  key: "按键",
  wait: "等一下",
};

const named = (names: Readonly<Record<string, string>>, action: unknown, otherwise: string): string =>
  Object.hasOwn(names, string(action)) ? names[string(action)]! : otherwise;

function actTitle({ app, action, ref, value }: Raw): string {
  const element = string(ref) && !string(value) ? "一个元素" : "";
  const typed = string(value) ? `：${cut(string(value), 60)}` : "";
  return `${inApp(app)}${named(actNames, action, "操作")}${element}${typed}`;
}

function batchTitle({ app, actions }: Raw): string {
  const steps = list(actions);
  const typed = steps.map((step) => string(record(step).value)).filter(Boolean);
  const preview = typed.length > 0 ? `，填入：${cut(typed.join("、"), 60)}` : "";
  return `${inApp(app)}连做 ${steps.length} 步${preview}`;
}

function inputTitle({ action, text, key }: Raw): string {
  if (action === "type" && string(text)) return `打字：${cut(string(text), 40)}`;
  if (action === "key" && string(key)) return `按 ${string(key)}`;
  return named(inputNames, action, "操作屏幕");
}

/** How far back a conversation is read. */
const untilWords = (until: unknown): string =>
  (Array.isArray(until) ? until.map(String).filter(Boolean).join("」或「") : string(until)) || "前一天";

const windowText = () => "读的是窗口里的文字和按钮，不截图";
const purpose = (params: Raw) => string(params.purpose) || undefined;

/** What this computer offers the Bots, in the order in which it tells the gateway. */
const table = {
  "shell.run": {
    category: "shell",
    write: true,
    title: () => "在你的电脑上运行命令",
    detail: ({ command }) => string(command) || undefined,
  },
  "shell.wait": { category: "shell", title: () => "看命令的输出" },
  "shell.cancel": { category: "shell", title: () => "停掉命令" },
  "calendar.events": { category: "calendar", title: () => "看你的日历" },
  "calendar.add": {
    category: "calendar",
    write: true,
    title: ({ title }) => `在日历里新建「${string(title)}」`,
    detail: ({ startISO, endISO, isAllDay, location, calendarTitle }) => {
      const [start, end] = [startISO, endISO].map((time) => timeIn(time, isAllDay === true || undefined));
      // What ends on the same day needs no second one.
      const days = end && end.split(" ")[0] !== start?.split(" ")[0] ? `${start} 到 ${end}` : start;
      return joined(days ?? "", string(location), string(calendarTitle));
    },
  },
  "reminders.list": { category: "reminders", title: () => "看你的提醒事项" },
  "reminders.add": {
    category: "reminders",
    write: true,
    title: ({ title }) => `新建提醒「${string(title)}」`,
    detail: ({ dueISO, listName }) => joined(timeIn(dueISO), string(listName)),
  },
  "notes.search": { category: "notes", title: ({ query }) => quoted(query, "在备忘录里找", "看你的备忘录") },
  "notes.read": { category: "notes", title: () => "读一条备忘录" },
  "notes.add": {
    category: "notes",
    write: true,
    title: ({ title }) => `新建备忘录「${string(title)}」`,
    detail: ({ folder, body }) => joined(string(folder), cut(string(body), 120)),
  },
  "obsidian.search": {
    category: "obsidian",
    title: ({ query }) => quoted(query, "在 Obsidian 里找", "看你的 Obsidian 笔记"),
  },
  "obsidian.read": { category: "obsidian", title: () => "读一篇 Obsidian 笔记" },
  "meeting.status": { category: "meeting", title: () => "看会议记录的状态" },
  "meeting.lines": { category: "meeting", title: () => "读正在记的会议" },
  "meeting.list": { category: "meeting", title: () => "看记过的会议" },
  "meeting.read": { category: "meeting", title: () => "读一次会议的记录" },
  "meeting.start": {
    category: "meeting",
    write: true,
    title: ({ title }) => quoted(title, "开始记会议", "开始记会议"),
    detail: () => "会录下麦克风和电脑里播放的声音，转成文字给 Bot。录音会录到会上所有人，需要时请先征得同意",
  },
  "meeting.stop": { category: "meeting", title: () => "停止记会议" },
  "screen.access": {
    category: "screen",
    title: ({ apps }) =>
      `使用${list(apps)
        .map((app) => `「${String(app)}」`)
        .join("")}`,
  },
  "screen.permissions": { category: "screen", title: () => "查 Halvex Bot Computer Use 的系统权限" },
  "screen.settings": {
    category: "screen",
    title: ({ pane }) =>
      `打开系统设置的「${pane === "screenRecording" ? "录屏与系统录音" : "设备控制和数据访问"}」`,
  },
  "screen.apps": { category: "screen", title: () => "看你开着哪些 App" },
  "screen.observe": {
    category: "screen",
    ask: true,
    title: ({ app }) => `读「${string(app) || "最前面的 App"}」的窗口内容`,
    detail: windowText,
  },
  "screen.find": {
    category: "screen",
    ask: true,
    title: ({ app, text }) =>
      `在「${string(app) || "最前面的 App"}」的窗口里找${quoted(cut(string(text), 40), "", "元素")}`,
    detail: windowText,
  },
  "screen.ocr": {
    category: "screen",
    ask: true,
    title: ({ app }) => `认「${string(app) || "这个 App"}」窗口里一张图上的字`,
    detail: () => "只在这台 Mac 上用系统的文字识别读，图片不上传",
  },
  "screen.act": { category: "screen", write: true, title: actTitle },
  "screen.batch": { category: "screen", write: true, title: batchTitle },
  "screen.control": {
    category: "screen",
    write: true,
    title: ({ action, minutes }) =>
      action === "start" ? `接管你的屏幕 ${numeric(minutes) || 10} 分钟` : "交还屏幕",
    detail: purpose,
  },
  "screen.input": { category: "screen", write: true, title: inputTitle },
  "screen.image": {
    category: "screen",
    ask: true,
    title: ({ app }) => `把「${appName(string(app)) || "这个 App"}」窗口里的一张图给 Bot 看`,
    detail: () => "这张图会发给模型看，不会存进对话",
  },
  "screen.history": {
    category: "screen",
    write: true,
    title: ({ app }) => `读「${appName(string(app)) || "这个 App"}」里的聊天记录`,
    detail: ({ until }) =>
      `先在后台读；不够的话接管屏幕几秒，把别的窗口收起来、往上翻到「${untilWords(until)}」，读完放回原样`,
  },
  "screen.snapshot": {
    category: "screen",
    ask: true,
    title: () => "截一张你屏幕的图给 Bot 看",
    detail: () => "这张图会发给云端的模型看，不会存进对话",
  },
  "vault.use": {
    category: "vault",
    write: true,
    title: ({ action, site }) =>
      action === "list"
        ? `看保险库里有没有 ${host(string(site)) || "网页"} 的信息`
        : action === "save"
          ? `把 ${host(string(site))} 的登录存进保险库`
          : `把保险库里的信息填进 ${host(string(site)) || "网页"}`,
    detail: purpose,
  },
} as const satisfies Record<string, CommandMeta>;

export type Command = keyof typeof table;

/** Where a call says which calendar, list or folder a new entry goes into. */
export const destinationParameters = {
  "calendar.add": "calendarTitle",
  "reminders.add": "listName",
  "notes.add": "folder",
} as const satisfies Partial<Record<Command, string>>;

const meta: Readonly<Record<string, CommandMeta>> = table;

export const bridgeCommands = Object.keys(table) as readonly Command[];

/** The row of a command that this computer knows. */
export const metaOf = (command: string): CommandMeta | undefined =>
  Object.hasOwn(table, command) ? meta[command] : undefined;
