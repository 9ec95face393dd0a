import { cut, isRecord, jsonRecord, list, type Raw, text, worded } from "../../../shared/read.ts";
import { timeWords } from "../../../shared/times.ts";

export type Verb =
  | "thinking"
  | "searching"
  | "reading"
  | "writing"
  | "running"
  | "computing"
  | "controlling"
  | "sending"
  | "working";

/** One tool call of a Bot's turn. */
export interface Step {
  id: string;
  /** What the Bot is doing, in words; empty for a tool that says nothing. */
  label: string;
  verb: Verb;
  detail?: string;
  running: boolean;
  failed: boolean;
  /** A plain reason for a known failure. */
  note?: string;
  /** When the live turn saw the call start. */
  at?: number;
}

/** A command that a Bot gave to one of the person's devices. */
export interface DeviceUse {
  command: string;
  node: string;
  params: Raw;
  state: "running" | "ok" | "denied" | "failed";
  note?: string;
}

type Outcome = { state: "ok" } | { state: "denied" | "failed"; note: string };

interface Ability {
  prefix: string;
  title: string;
  icon:
    | "check"
    | "clock"
    | "keyboard"
    | "lock"
    | "monitor"
    | "note"
    | "people"
    | "pin"
    | "plug"
    | "screen"
    | "send";
}

type Wording = Pick<Step, "label" | "verb">;

const silent: Wording = { label: "", verb: "working" };

const wordings = new Map<string, Wording>(
  (
    [
      [
        "ui__status ui__ask ui__card ui__connect_mcp ui__listing ui__secure_form ui__secret ui__buy_permission " +
          "ui__routines ui__proactive message session_status",
        "",
        "working",
      ],
      ["web_search deep_research", "正在四处查找", "searching"],
      ["web_fetch", "正在阅读资料", "reading"],
      ["sessions_search sessions_history", "正在翻以前的对话", "searching"],
      [
        "read pdf image view_image skill skills_read memory_search memory_get agents_list",
        "正在读取文件",
        "reading",
      ],
      ["write edit patch apply_patch", "正在记下来", "writing"],
      ["exec bash shell", "正在运行几条命令", "running"],
      ["process", "正在等待结果", "running"],
      ["computer canvas", "正在四处点击", "computing"],
      ["image_generate video_generate music_generate tts", "正在生成内容", "working"],
      ["sessions_send sessions_spawn subagents", "正在询问另一个 Bot", "sending"],
      ["cron automations", "正在安排定时任务", "working"],
      ["ui__group", "正在拉群", "sending"],
      ["ui__usage", "正在查看用量", "reading"],
      ["ui__rules", "正在看审批规则", "reading"],
      ["ui__transcribe", "正在听录音", "reading"],
      ["ui__page", "正在发布网页", "working"],
      ["ui__image", "正在处理图片", "working"],
      ["ui__inbox", "正在看收件箱", "reading"],
      ["ui__webhooks", "正在设置例行", "working"],
    ] satisfies [string, string, Verb][]
  ).flatMap(([tools, label, verb]) => tools.split(" ").map((tool) => [tool, { label, verb }] as const)),
);

const browsing = new Set(
  "navigate open snapshot text tabs screenshot console requests errors status profiles".split(" "),
);

/** Tools whose words depend on what they were asked. */
const asked = new Map<string, (input: Raw) => Wording>([
  [
    "set_effort",
    ({ level }) =>
      level === "high" || level === "max" ? { label: "正在仔细思考", verb: "thinking" } : silent,
  ],
  [
    "ui__weather",
    ({ display }) => (display === true ? silent : { label: "正在四处查找", verb: "searching" }),
  ],
  [
    "browser",
    ({ action }) =>
      browsing.has(worded(action))
        ? { label: "正在逐页浏览", verb: "reading" }
        : { label: "正在四处点击", verb: "computing" },
  ],
  ["nodes", (input) => ({ label: doing(nodeStep(input)) || "正在你的设备上工作", verb: "controlling" })],
  ["api__request", ({ app }) => ({ label: serviceLabel(worded(app)), verb: "working" })],
]);

const screenTool = /^screen_[a-z]+$/;

export function label(tool: string, input: Raw): Wording {
  const name = tool.toLowerCase();
  const known = wordings.get(name) ?? asked.get(name)?.(input);
  if (known) return known;
  if (name.startsWith("tasks__") || name.startsWith("review__")) return silent;
  if (screenTool.test(name)) {
    const step = text(input.step, 60) || screenStep(name, input);
    return { label: doing(step) || "正在你的电脑上工作", verb: "controlling" };
  }
  if (name.startsWith("vault__")) return { label: "正在填表", verb: "computing" };
  const server = tool.indexOf("__");
  return server > 0 ? { label: serviceLabel(tool.slice(0, server)), verb: "working" } : silent;
}

function doing(step = ""): string {
  if (step === "" || step.startsWith("正在")) return step;
  return (step.startsWith("在") ? "正" : "正在") + step;
}

const nodeStep = ({ invokeParamsJson: params }: Raw): string =>
  text((isRecord(params) ? params : jsonRecord(params))?.step, 60);

/** The wording of a screen tool that came without words of its own. */
function screenStep(tool: string, input: Raw): string | undefined {
  const app = typeof input.app === "string" ? input.app.slice(input.app.lastIndexOf(".") + 1) : "";
  const place = app && `「${app}」`;
  switch (tool) {
    case "screen_observe":
      return `看${place || "窗口"}`;
    case "screen_find": {
      const sought = typeof input.text === "string" && cut(input.text, 20);
      return `在${place}里找${sought ? `「${sought}」` : "东西"}`;
    }
    case "screen_history":
      return `读${place}的聊天记录`;
    case "screen_batch":
      return `在${place || "App"}里连做 ${list(input.actions).length} 步`;
    case "screen_access":
      return "请求使用 App";
  }
}

const services = new Map(
  "GitHub Google Gmail Notion Linear Cloudflare Vercel Figma X Stripe Supabase Slack"
    .split(" ")
    .map((service) => [service.toLowerCase(), service]),
);

function serviceOf(server: string): string | undefined {
  const name = server.startsWith("mcp-") ? server.slice(4) : server;
  const known = services.get(name.split(/[-_]/, 1)[0]!.toLowerCase());
  return known ?? (name === server ? undefined : name);
}

function serviceLabel(server: string): string {
  const service = serviceOf(server);
  return service ? `正在 ${service} 中工作` : "正在已连接的应用中工作";
}

/** What the call works on. */
export function detail(tool: string, input: Raw): string | undefined {
  const subject = [input.query, input.url, input.title, input.path, input.file_path].find(
    (value) => typeof value === "string",
  );
  if (subject) return subject.length > 80 ? `${cut(subject, 79)}…` : subject;
  if (tool === "nodes") return nodeStep(input) || firstText(input.invokeCommand);
  if (screenTool.test(tool)) return firstText(input.step, input.app);
}

/** The first text that is not blank, as it stands. */
const firstText = (...values: unknown[]): string | undefined =>
  values.find((value): value is string => typeof value === "string" && value.trim() !== "");

export function makeStep(id: string, tool: string, input: Raw): Step {
  const about = detail(tool, input);
  const step: Step = { id, ...label(tool, input), running: false, failed: false };
  return about === undefined ? step : { ...step, detail: about };
}

/** The plain reason for a failure that people meet often. */
export function note(result: string): string | undefined {
  if (result.includes("browser navigation blocked by policy") || result.includes("Blocked hostname")) {
    return "这个网站不让访问";
  }
  return result.includes("user_has_control") ? "你正在操作这个页面" : undefined;
}

export function deviceCallOf(tool: string, input: Raw): DeviceUse | undefined {
  if (tool === "nodes") return deviceUseOf(input);
  if (!screenTool.test(tool)) return undefined;
  return { command: tool.replace("_", "."), node: "你的 Mac", params: input, state: "running" };
}

function deviceUseOf(input: Raw): DeviceUse | undefined {
  const command = firstText(input.invokeCommand, input.command);
  if (!command || (input.action !== undefined && input.action !== "invoke")) return undefined;
  const params = input.invokeParamsJson ?? input.params ?? input.paramsJSON;
  return {
    command,
    node: firstText(input.node, input.nodeId) ?? "你的设备",
    params: (isRecord(params) ? params : jsonRecord(params)) ?? {},
    state: "running",
  };
}

const denial = /NOT_ALLOWED|CHANNEL_OFF|没有允许|没有同意|拒绝|declined|denied|没在看手机|需要授权/i;

export function outcomeOf(result: string, isError: boolean): Outcome {
  if (!isError) return { state: "ok" };
  const plain = result.split("\n下一步：", 1)[0]!.replace(/\s+/g, " ").trim();
  return { state: denial.test(plain) ? "denied" : "failed", note: cut(plain, 160) };
}

const abilities: Ability[] = [
  { prefix: "alarm.", title: "闹钟", icon: "clock" },
  { prefix: "timer.", title: "计时器", icon: "clock" },
  { prefix: "calendar.", title: "日历", icon: "note" },
  { prefix: "reminders.", title: "提醒事项", icon: "check" },
  { prefix: "notes.", title: "备忘录", icon: "note" },
  { prefix: "obsidian.", title: "Obsidian", icon: "note" },
  { prefix: "meeting.", title: "会议记录", icon: "clock" },
  { prefix: "location.", title: "位置", icon: "pin" },
  { prefix: "contacts.", title: "通讯录", icon: "people" },
  { prefix: "home.", title: "家庭", icon: "plug" },
  { prefix: "shell.", title: "命令行", icon: "keyboard" },
  { prefix: "system.run", title: "命令行", icon: "keyboard" },
  { prefix: "messages.", title: "信息", icon: "send" },
  { prefix: "mail.", title: "邮件", icon: "send" },
  { prefix: "screen.", title: "屏幕与 App", icon: "screen" },
  { prefix: "vault.", title: "保险库", icon: "lock" },
];

export const abilityOf = (command: string): Ability =>
  abilities.find(({ prefix }) => command.startsWith(prefix)) ?? {
    prefix: "",
    title: command,
    icon: "monitor",
  };

const memberLabels = new Map([
  ["label", "名字"],
  ["title", "标题"],
  ["timeISO", "时间"],
  ["startISO", "开始"],
  ["endISO", "结束"],
  ["dueISO", "到期"],
  ["hour", "时"],
  ["minute", "分"],
  ["seconds", "秒数"],
  ["query", "查找"],
  ["command", "命令"],
  ["to", "发给"],
  ["subject", "主题"],
  ["location", "地点"],
  ["device", "设备"],
  ["scene", "场景"],
]);

/** Up to five members of a command's parameters, a line each. */
export const paramLines = (params: Raw): string[] =>
  Object.entries(params)
    .filter(([name, value]) => name !== "step" && worded(value) !== "")
    .slice(0, 5)
    .map(([name, value]) => {
      const time = name.endsWith("ISO") && timeWords(worded(value));
      return `${memberLabels.get(name) ?? name}：${time || cut(worded(value), 80)}`;
    });
