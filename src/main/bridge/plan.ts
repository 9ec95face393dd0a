/*
 * Decides whether a call may run at once or has to wait for the person's approval. `isQuiet` picks
 * out the calls that need no plan; `planOf` takes a call through a chain of checks in which the
 * first match returns, so their order is itself the rule. Fixed commands come first, then calls
 * from other conversations, the person's ask rules and the shell's risk, and only then the looser
 * settings and the review.
 */
import { type InvokeRequest, isOwnTalk, type Plan, type ShellRules } from "../../shared/calls.ts";
import type { CommandMeta } from "../../shared/commands.ts";
import { toolName } from "../../shared/local.ts";
import { type Raw, record, string } from "../../shared/read.ts";
import type { LocalSettings } from "../../shared/records.ts";
import { visible } from "../../shared/visible.ts";
import { allows, asksFor } from "./rules.ts";
import { modeOf } from "./tool-texts.ts";

/** Asks the cloud service for a second opinion. */
export type Review = (body: {
  tool: string;
  command: string;
  title: string;
  access: "write";
  params: string;
  rules: readonly string[];
}) => Promise<unknown>;

export interface Call {
  request: InvokeRequest;
  info: CommandMeta;
  title: string;
  local: LocalSettings;
}

/** As much of a call as the review gets to see. */
const reviewed = 4000;

type Asking = Omit<Extract<Plan, { kind: "ask" }>, "kind" | "mustAsk">;

const ask = (more: Asking): Plan => ({ kind: "ask", mustAsk: false, ...more });
const mustAsk = (more: Asking): Plan => ({ kind: "ask", mustAsk: true, ...more });

/** They go on with what was allowed before, or end it. */
const followUps: ReadonlySet<string> = new Set(["shell.wait", "shell.cancel", "meeting.stop"]);

/** They tell of what was allowed to the same conversation, or end it. */
const ownCommands: ReadonlySet<string> = new Set(["shell.wait", "shell.cancel"]);

/**
 * Gives the text of the first ask rule that matches, so that the card can quote it. `more` is laid
 * over the parameters, which lets a rule match what the shell judgement found as well.
 */
const askedBy = ({ request, info, local }: Call, more: Raw = {}): string | undefined => {
  if (followUps.has(request.command)) return undefined;
  const params = { ...request.params, ...more };
  return local.rules.ask.find((rule) => asksFor(rule, info.category, params));
};

/** The call only reads, and nothing of the person's says that this needs asking. */
export function isQuiet(call: Call, isSoAlready = false): boolean {
  const { request, info, local } = call;
  // From another conversation neither `isSoAlready` nor the settings count: waiting and cancelling
  // are quiet, the rest is not.
  if (!isOwnTalk(request.sessionKey)) return ownCommands.has(request.command);
  const reads =
    isSoAlready ||
    (request.command === "vault.use" ? request.params.action === "list" : !info.write && !info.ask);
  // `isSoAlready` stands in for the reading test alone; a tool set to `ask` or a matching ask rule
  // still makes the call loud.
  return reads && modeOf(local, request.command) !== "ask" && askedBy(call) === undefined;
}

/** Whoever records may lose the rest for good. */
export const endsOthersMeeting = mustAsk({ pause: "这段会议记录不是这个 Bot 开始的，停掉之前要你点一下" });

/** What the person's settings make of a call that is not quiet. */
export async function planOf(
  call: Call,
  shell: Pick<ShellRules, "shellRisk">,
  review: Review,
): Promise<Plan> {
  const { request, info, title, local } = call;
  const { command, params } = request;
  const mode = modeOf(local, command);
  const inShell = command === "shell.run";

  // Stands before the mode is looked at, so a tool set to `always` is asked about here too.
  if (command === "vault.use" || command === "screen.snapshot")
    return mustAsk({ pause: "这类操作每次都要你点一下" });
  if (command === "meeting.start") return mustAsk({ pause: "开始录音每次都要你点一下" });
  if (command === "screen.history" && isOwnTalk(request.sessionKey))
    return ask({
      pause:
        "同意后这一轮里 Bot 读这个 App 的窗口、看图、往上翻都不再问；往上翻时会先把别的窗口收起来，点一下或按任意键就停",
    });
  if (command === "screen.control")
    return params.action === "start"
      ? mustAsk({ pause: "接管屏幕每次都要你点一下；接管期间按 Esc、动鼠标或打字就能收回" })
      : { kind: "auto", quiet: true };
  // No question for each click: `ScreenRunner` runs this only under a lease, and starting one was
  // asked about above.
  if (command === "screen.input") return { kind: "auto", lease: true };

  const code = inShell ? { code: visible(string(params.command)) } : {};
  // Judged before the conversation is checked, so that a card for a call from elsewhere can show
  // the risk too.
  const judged: { reason?: string; plain?: string } = inShell
    ? await shell.shellRisk(string(params.command), string(params.cwd))
    : {};
  const risk = judged.reason;
  const risky = risk ? { reason: risk } : {};
  if (!isOwnTalk(request.sessionKey)) {
    // Nothing has shown the person yet what would be typed or pressed.
    const deed = info.category === "screen" &&
      info.write && { code: visible(JSON.stringify(params, null, 2)) };
    return mustAsk({ pause: "你允许过的只管你自己的对话，别处的每次都要问", ...code, ...deed, ...risky });
  }
  const rule = askedBy(call, judged);
  if (rule !== undefined)
    return mustAsk({ pause: `你的规则「${rule}」要求先问`, settings: "rules-ask", ...code, ...risky });
  // Has to stay above the `always` branch, or that setting would let a risky command run unasked.
  if (risk) return mustAsk({ pause: "这条命令可能改动或删掉东西，每次都要问", ...code, ...risky });
  if (mode === "ask")
    return ask({
      pause: `你把「${toolName(command)}」设成了每次都要批准`,
      settings: "tools",
      ...code,
    });
  if (mode === "always") return { kind: "auto" };
  if (!mode && inShell && local.execution === "ask")
    return ask({ pause: "「在这台电脑上执行」设的是每次询问", settings: "this-mac", ...code });
  // A matching allow rule does not run the call yet, it only lets it go on to the review. A tool
  // set to `review` gets there without one.
  if (!mode && !inShell && !local.rules.allow.some((one) => allows(one, command, info.category, params)))
    return ask({
      pause: "这类操作默认先问你，可以加一条「直接允许」的规则，或者在「每个工具」里改成自动审查",
      settings: "rules-allow",
    });

  const settings = "review";
  if (!local.review) return ask({ pause: "自动审核关着，所以每次都问", settings, ...code });
  const text = JSON.stringify(params);
  // The review gets the whole text or nothing: 4000 characters of JSON still go out, 4001 ask the
  // person.
  if (text.length > reviewed)
    return ask({ pause: "内容太长，自动审核看不全，所以问一下", settings, ...code });
  const answer = await review({
    tool: command,
    command,
    title,
    access: "write",
    params: text,
    rules: local.rules.allow,
  }).catch(() => null);
  // A failed review arrives here as null. It asks only where the tool itself is set to `review`; a
  // call that came by an allow rule or the execution setting runs.
  if (!answer)
    return mode === "review"
      ? ask({ pause: "自动审核这次没有结果，所以问一下", settings, ...code })
      : { kind: "auto" };
  const { verdict, reason } = record(answer);
  // Any verdict but exactly `allow` ends in a question.
  if (verdict === "allow") return { kind: "auto" };
  return ask({
    pause: "自动审核觉得这次要问一下",
    settings,
    ...code,
    ...(string(reason) && { reason: visible(string(reason)) }),
  });
}
