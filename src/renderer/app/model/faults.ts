import { type Raw, text } from "../../../shared/read.ts";
import { unvendor } from "../../../shared/scrub.ts";

export type FaultAction = "retry" | "rewrite" | "fresh" | "usage" | "model";

export type FaultKind =
  | "quota"
  | "too_long"
  | "blocked"
  | "broken"
  | "partial"
  | "busy"
  | "timeout"
  | "network"
  | "model"
  | "empty"
  | "other";

/** Why a run ended without a reply, and what the person can do about it. */
interface Fault {
  kind: FaultKind;
  /** A finished sentence. */
  text: string;
  /** The first is the main one. */
  actions: readonly FaultAction[];
  /** The cleaned error text. */
  raw: string;
}

export const faultLabels: Record<FaultAction, string> = {
  retry: "重试",
  rewrite: "改写这条",
  fresh: "重新开始对话",
  usage: "看用量",
  model: "换回默认模型",
};

interface Rule {
  kind: FaultKind;
  signs: RegExp;
  text: string;
  actions: readonly FaultAction[];
}

/** The first that matches an error text counts. */
const rules: readonly Rule[] = [
  {
    kind: "quota",
    signs: /halvex_quota|insufficient_quota|billing|credit balance|用量用完|积分用完|额度/i,
    text: "这周的积分用完了。",
    actions: ["usage"],
  },
  {
    kind: "too_long",
    signs:
      /context overflow|prompt too large|context.{0,12}(length|window)|maximum context|too many tokens|token limit/is,
    text: "这段对话太长了，它一次装不下。重新开始对话就好：聊天记录会清空，记忆还在。",
    actions: ["fresh"],
  },
  {
    kind: "blocked",
    signs:
      /content.?(filter|policy|management|moderation)|safety|data_inspection_failed|inappropriate|sensitive content|provider_content_blocked|refused to (answer|respond)/is,
    text: "这条消息被模型服务拦下了，换个说法再发试试。",
    actions: ["rewrite", "fresh"],
  },
  {
    kind: "broken",
    signs:
      /\bhistory (looks )?corrupt|replay state is invalid|ordering conflict|tool call input missing|item_conflict|invalid streaming|malformed/i,
    text: "这段对话的记录出了点问题，重试一次，不行就重新开始对话。",
    actions: ["retry", "fresh"],
  },
  {
    kind: "partial",
    signs: /couldn't finish|some actions may have completed|incomplete_tool_call/i,
    text: "这一轮没做完，有些步骤可能已经做了，看看上面的结果再决定要不要重试。",
    actions: ["retry"],
  },
  {
    kind: "busy",
    signs:
      /rate.?limit|\b(429|502|503|504)\b|short break|too many requests|overloaded|is busy|capacity|server_error|having trouble/is,
    text: "模型那边现在太忙了，等一会儿再试。",
    actions: ["retry"],
  },
  {
    kind: "timeout",
    signs: /timed? ?out|took too long|deadline/i,
    text: "等了太久没有回应。它可能已经做了一部分，看看上面的结果再决定要不要重试。",
    actions: ["retry"],
  },
  {
    kind: "network",
    signs:
      /connection error|network|econn|fetch failed|socket|enotfound|unreachable|transport error|disconnected/i,
    text: "没连上模型服务，重试一次看看。",
    actions: ["retry"],
  },
  {
    kind: "model",
    signs: /isn't included|model not found|unknown model|model_not_found|no such model/i,
    text: "这个对话用的模型现在用不了，换回默认的再试。",
    actions: ["model", "retry"],
  },
  {
    kind: "empty",
    signs: /empty (reply|response)/i,
    text: "它这次什么都没回，重试一次看看。",
    actions: ["retry"],
  },
];

/** What the gateway's own reason codes mean. */
const reasons = new Map<string, FaultKind>([
  ["rate_limit", "busy"],
  ["overloaded", "busy"],
  ["server_error", "busy"],
  ["route_unavailable", "busy"],
  ["billing", "quota"],
  ["timeout", "timeout"],
  ["context_overflow", "too_long"],
  ["empty_response", "empty"],
  ["session_expired", "broken"],
  ["model_not_found", "model"],
]);

/** Tells from an error text, and the gateway's reason where there is one, what went wrong. */
export function classifyFault(error: string, reason?: string): Fault {
  const raw = error
    .replace(/^\u26a0\ufe0f\s*/, "")
    .replace(/\\([\\`*_{}[\]()#+\-.!'"<>|~])/g, "$1")
    .trim();
  const said = rules.find(({ signs }) => signs.test(raw));
  const known = reasons.get(reason ?? "");
  // A used-up quota and a blocked message need the person, whatever the gateway made of them.
  const certain = said?.kind === "quota" || said?.kind === "blocked";
  const rule = certain ? said : (rules.find(({ kind }) => kind === known) ?? said);
  if (!rule) return { kind: "other", text: `没做完：${raw || "出错了"}`, actions: ["retry"], raw };
  const { kind, text, actions } = rule;
  return { kind, text, actions, raw };
}

/** Why a reply is over of whose end nobody told, as when the gateway was started anew meanwhile. */
export const brokenOff = "回到一半断了";

/** Why something was not done, for a place that says so already. */
export function reasonOf(error: string, reason?: string): string {
  const { kind, text, raw } = classifyFault(error, reason);
  return (kind === "other" && refusalOf(raw)) || text.replace(/^没做完：/, "");
}

/** Why the gateway didn't take a message, where that can be said in words for people; else empty. */
export const refusalOf = (error: string): string =>
  /\p{Script=Han}/u.test(error)
    ? error
    : /forbidden|unauthori[sz]ed|denied|not allowed/i.test(error)
      ? "没有权限"
      : "";

/** What an event of state "error" says went wrong. */
export const faultOf = ({ errorMessage }: Raw): string =>
  unvendor(text(errorMessage, 2000) || "出错了，请稍后再试");

/** Says who of a room did not answer, and why; often it is the same with those whom the words `before` name. */
export function silenceOf(who: string, why: string, before = ""): string {
  const end = `没有回答。${why}`;
  const others = before.endsWith(end) ? before.slice(0, -end.length).split("、") : [];
  return [...new Set([...others, who])].join("、") + end;
}
