import { args } from "../../src/renderer/app/model/calls.ts";
import { type LiveTurn, newTurn, reduce } from "../../src/renderer/app/model/live.ts";
import { isRecord, list, number, type Raw, record, worded } from "../../src/shared/read.ts";

/** A reply in progress; in a room that of the member who speaks. */
export interface Turn extends LiveTurn {
  speaker?: string;
}

const deeds = new Map(
  Object.entries({
    查资料: "web_search",
    看网页: "web_fetch",
    读资料: "read pdf memory_search memory_get skill sessions_history agents_list",
    写文件: "write edit patch apply_patch",
    在它的电脑上做事: "exec bash shell process",
    在你的电脑上做事: "nodes",
    生成内容: "image_generate video_generate music_generate tts image",
    "交给另一个 Bot": "sessions_send",
  }).flatMap(([deed, tools]) => tools.split(" ").map((tool) => [tool, deed] as const)),
);
const looking = new Set(["navigate", "open", "snapshot", "text", "tabs", "screenshot"]);

/** What a Bot does with a tool, in words. */
function toolLabel(tool: string, input: Raw): string {
  const name = tool.toLowerCase();
  if (name === "browser") return looking.has(worded(input.action)) ? "看网页" : "在浏览器里操作";
  if (name.startsWith("tasks__")) return "记任务";
  if (name.startsWith("review__")) return "提一份改动";
  return deeds.get(name) ?? "做事";
}

/** Folds an event of the gateway into a turn; the very same turn when nothing changes. */
export function follow(
  key: string,
  turn: Turn | undefined,
  event: string,
  data: Raw,
  now: number,
): Turn | undefined {
  const next = reduce(key, turn, event, data, now);
  const { toolCallId, name, args: input } = record(data.data);
  if (!next || next.steps.length === (turn?.steps.length ?? 0)) return next;
  const label = toolLabel(worded(name), args(input));
  return { ...next, steps: next.steps.map((step) => (step.id === toolCallId ? { ...step, label } : step)) };
}

/** The turn of a run that was under way when the chat was read; nothing without a run. */
export function resumed(key: string, turn: Turn | undefined, run: unknown, now: number): Turn | undefined {
  const { runId, startedAt, text, events } = record(run);
  if (typeof runId !== "string") return undefined;
  const known = turn && (turn.runId ?? runId) === runId;
  let next: Turn = known ? turn : newTurn(key, number(startedAt) ?? now, { runId });
  for (const event of list(events))
    if (isRecord(event)) next = follow(key, next, "agent", event, number(event.ts) ?? now) ?? next;
  const older = typeof text !== "string" || text.length <= (next.stream?.raw.length ?? 0);
  return older ? next : follow(key, next, "chat", { state: "delta", message: text, runId }, now);
}

/** Nothing is written yet, or a step still runs. */
export const isWorking = ({ text, steps }: Turn): boolean =>
  text === "" || steps.some(({ running }) => running);

export function doing({ steps, runId }: Turn): string {
  const step = steps.findLast(({ running }) => running) ?? steps.at(-1);
  if (step) return `在${step.label.replace(/^在/, "")}…`;
  // Photos may be on their way for a minute.
  return runId === undefined ? "正在发送…" : "在想…";
}
