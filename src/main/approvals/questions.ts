import { type Clock, wait } from "../../shared/clock.ts";
import type { ExecQuestion, GatewayDecision, PluginQuestion } from "../../shared/methods/permissions.ts";
import { isRecord, list, number, type Outside, record, string } from "../../shared/read.ts";
import type { Approval, Decision } from "../../shared/records.ts";
import { wentUnheard } from "../../shared/unheard.ts";
import { oneLine, visible } from "../../shared/visible.ts";
import { isRisky } from "../exec/shell/risk.ts";

// What the gateway itself wants to know from the person, as cards.

const lasts = { exec: 30 * 60_000, plugin: 10 * 60_000 };

const riskNames: Readonly<Record<string, string>> = {
  low: "低",
  medium: "中",
  high: "高",
  unknown: "说不准",
};

const deferred = /^Exec auto-review deferred to human approval \(risk=(\w+)[^)]*\):\s*([\s\S]*)$/;

const known: readonly (readonly [words: string, pause: string])[] = [
  ["dispatch chain cannot be bound", "这条命令连着好几段，自动审查看不全，交给你来定"],
  ["login or interactive shell", "这条命令要启动登录用的 shell，自动审查不替你放行"],
  ["denied 3 consecutive", "自动审查连着拦了三条，这条交给你来定"],
];

/** Why the gateway stopped at a command, in words for people, and the reviewer's own. */
function execPause(text: string): { pause: string; remark?: string; high?: true } {
  const [, level = "", rest = ""] = deferred.exec(text) ?? [];
  if (level) {
    const risk = Object.hasOwn(riskNames, level) ? riskNames[level] : riskNames.unknown;
    return {
      pause: `自动审查觉得这条要你看一下（风险${risk}）`,
      ...(rest.trim() && { remark: rest.trim() }),
      ...(level === "high" && { high: true }),
    };
  }
  const pause = known.find(([words]) => text.includes(words))?.[1];
  if (pause) return { pause };
  return text
    ? { pause: "自动审查没放行，交给你来定", remark: text }
    : { pause: "Bot 在这台 Mac 上运行命令要你批准" };
}

const offersAlways = (decisions: unknown): boolean =>
  !Array.isArray(decisions) || decisions.includes("allow-always");

const sessionOf = (sessionKey: unknown) => (typeof sessionKey === "string" ? { sessionKey } : {});

/** A command that the gateway holds. */
export function execApproval(payload: Outside<ExecQuestion>, now: number): Approval | null {
  const { id, expiresAtMs, request } = record(payload);
  const { command, sessionKey, cwd, warningText, commandAnalysis, allowedDecisions } = record(request);
  if (!string(id) || !string(command)) return null;
  const { high, ...words } = execPause(string(warningText));
  const reason = list(record(commandAnalysis).warningLines).map(string).filter(Boolean).join("\n");
  return {
    id: `exec:${string(id)}`,
    ...sessionOf(sessionKey),
    command: "shell.run",
    category: "shell",
    title: "运行命令",
    ...(string(cwd) && { detail: visible(`在 ${string(cwd)}`) }),
    code: visible(string(command)),
    ...(reason && { reason: visible(reason) }),
    ...words,
    ...(words.remark && { remark: visible(words.remark) }),
    // What is risky is looked at each time: no answer covers the next one.
    mustAsk: high === true || isRisky(string(command)),
    expiresAt: number(expiresAtMs) ?? now + lasts.exec,
    exec: true,
    always: !high && offersAlways(allowedDecisions),
  };
}

/** A tool of a connected application that the gateway holds. */
export function pluginApproval(payload: Outside<PluginQuestion>, now: number): Approval | null {
  const { id, expiresAtMs, request } = record(payload);
  const { pluginId, toolName, title, description, sessionKey, allowedDecisions } = record(request);
  if (!string(id) || pluginId !== "halvex-tools") return null;
  const name = string(toolName);
  const cut = name.indexOf("__");
  const text = string(description);
  const line = text.indexOf("\n---\n");
  const pause = (line < 0 ? text : text.slice(0, line)).trim();
  const code = line < 0 ? "" : text.slice(line + 5).trim();
  return {
    id: `plugin:${string(id)}`,
    ...sessionOf(sessionKey),
    command: `connector:${name}`,
    category: "connector",
    title: typeof title === "string" ? oneLine(title.replace(/^让 Bot /, "")) : "用一个连接的应用",
    ...(code && code !== "{}" && { code: visible(code) }),
    ...(pause && { pause: visible(pause) }),
    mustAsk: false,
    expiresAt: number(expiresAtMs) ?? now + lasts.plugin,
    plugin: cut > 0 ? { server: name.slice(0, cut), tool: name.slice(cut + 2) } : { server: "", tool: name },
    always: offersAlways(allowedDecisions),
  };
}

const questions = { "exec.approval.requested": execApproval, "plugin.approval.requested": pluginApproval };

type Call = (method: string, params: Record<string, unknown>) => Promise<unknown>;

/** What the gateway asks by now, from the answer to a list of questions. */
export const questionsIn = (answer: unknown): readonly unknown[] =>
  list(isRecord(answer) ? answer.approvals : answer);

const isAsked = async (call: Call, kind: string, id: unknown): Promise<boolean> =>
  questionsIn(await call(`${kind}.approval.list`, {})).some((question) => record(question).id === id);

/**
 * Announces what the gateway asks just now. Where that seems to be over, this computer has slept meanwhile, or its clock
 * is ahead: the gateway knows.
 */
export function hearQuestion(
  call: Call,
  event: keyof typeof questions,
  payload: unknown,
  now: number,
  announce: (card: Approval) => void,
): void {
  const read = (question: unknown) => questions[event](question as never, now);
  const card = read(payload);
  if (!card) return;
  if (card.expiresAt > now) {
    announce(card);
    return;
  }
  const lasting = read({ ...record(payload), expiresAtMs: undefined });
  isAsked(call, event.slice(0, event.indexOf(".")), record(payload).id)
    .then((asked) => asked && lasting && announce(lasting))
    // The next link tells.
    .catch(() => {});
}

const lookFor = 30_000;
const lookEvery = 1000;

/**
 * Hands an answer to the gateway; false when the card is none of its own. Where the link broke before anybody heard what
 * came of it, the gateway knows: what it no longer asks was answered.
 */
export async function decideAtGateway(
  call: Call,
  card: string,
  { decision }: Pick<Decision, "decision">,
  clock: Clock,
): Promise<boolean> {
  const [, kind, id] = /^(exec|plugin):(.*)$/s.exec(card) ?? [];
  if (!kind) return false;
  const allows = decision === "once" || decision === "turn";
  const answer: GatewayDecision = decision === "always" ? "allow-always" : allows ? "allow-once" : "deny";
  const resolve = (decision: GatewayDecision) => call(`${kind}.approval.resolve`, { id, decision });
  const hand = () =>
    resolve(answer).catch((error: Error) => {
      const once = kind === "exec" && answer === "allow-always";
      if (once && error.message.includes("allow-always is unavailable")) return resolve("allow-once");
      throw error;
    });
  const end = clock.now() + lookFor;
  for (let unheard: unknown; ; ) {
    try {
      if (unheard && !(await isAsked(call, kind, id))) return true;
      await hand();
      return true;
    } catch (error) {
      if (wentUnheard(error)) unheard = error;
      else if (!unheard) throw error;
      if (clock.now() >= end) throw unheard;
      await wait(clock, lookEvery);
    }
  }
}
