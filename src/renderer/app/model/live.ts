import { cut, isRecord, list, number, type Raw, record, worded } from "../../../shared/read.ts";
import { args, isReactCall, unwrap } from "./calls.ts";
import { makeStep, note, type Step, type Verb } from "./steps.ts";
import { grow, type Streamed } from "./stream.ts";
import { pass, said, textOf } from "./text.ts";

type Stage = "queued" | "preparing" | "memory" | "waiting" | "retrying" | "compacting" | "model";

/** What a Bot is doing for a session right now. */
export interface LiveTurn {
  /** The message being written, cleaned. */
  text: string;
  /** The latest, in the order they started. */
  steps: Step[];
  startedAt: number;
  /** From 0 up to 1: picks the generic words, the same all day. */
  seed: number;
  /** The gateway run that the turn follows; never replaced. */
  runId?: string;
  stage?: Stage;
  stageAt?: number;
  /** The Bot's own word for what it does. */
  status?: string;
  statusAt?: number;
  /** When the text last grew. */
  typedAt?: number;
  /** Earlier texts of this turn, until the transcript holds them; oldest first. */
  held?: string[];
  /** The members of a room at work. */
  workers?: string[];
  /** Where `text` comes from, so that the next words cost no more than themselves. */
  stream?: Streamed;
}

/** The one line that says what a Bot is doing. */
export interface Face {
  text: string;
  mood: "thinking" | "searching" | "reading" | "writing" | "working" | "typing" | "waiting";
  kind: "workers" | "approval" | "typing" | "stage" | "status" | "step" | "generic";
  /** From when the face counts its time. */
  since: number;
}

export interface FaceContext {
  now: number;
  /** Display names. */
  workers?: readonly string[];
  /** An approval card of this Bot waits for the person. */
  approving?: boolean;
}

export function newTurn(key: string, now: number, more: Partial<LiveTurn> = {}): LiveTurn {
  return { text: "", steps: [], startedAt: now, seed: seedOf(key, now), ...more };
}

/** The same all day for a session, by UTC. */
export function seedOf(key: string, now: number): number {
  let hash = 2166136261;
  for (const byte of new TextEncoder().encode(`${key}:${Math.floor(now / 86_400_000)}`)) {
    hash = Math.imul(hash ^ byte, 16777619);
  }
  return (hash >>> 0) / 4294967296;
}

/** Folds an event of the gateway into a session's turn; the very same turn when nothing changes. */
export function reduce(
  key: string,
  turn: LiveTurn | undefined,
  event: string,
  data: Raw,
  now: number,
): LiveTurn | undefined {
  const info = record(data.data);
  if (event === "session.tool" || (event === "agent" && data.stream === "tool")) {
    if (!turn && info.phase !== "start") return undefined;
    const base = turn ?? newTurn(key, now);
    const next = toolStep(base, info, now);
    return next === base ? turn : claimed(next, data);
  }
  if (event === "agent") {
    if (!turn || typeof data.stream !== "string" || typeof info.phase !== "string") return turn;
    const next = progress(turn, data.stream, info.phase, now);
    return next === turn ? turn : claimed(next, data);
  }
  if (event !== "chat" || data.state !== "delta") return turn;
  const { message } = data;
  if (isRecord(message) && "vezuzidoDeliveryMirror" in message) return turn;
  const stream = grow(typeof message === "string" ? message : textOf(message), turn?.stream);
  if (turn && stream.text === turn.text) return turn;
  return claimed(write(turn ?? newTurn(key, now), stream, now), data);
}

function write(turn: LiveTurn, stream: Streamed, now: number): LiveTurn {
  const { text, continued } = stream;
  const replaced = !continued && !text.startsWith(turn.text) && said(turn.text) !== "";
  const next: LiveTurn = { ...turn, text, stream };
  if (replaced) next.held = [...(turn.held ?? []), said(turn.text)].slice(-4);
  return text === "" ? next : { ...moved(next, "model", now), typedAt: now };
}

const moved = (turn: LiveTurn, stage: Stage | undefined, now: number): LiveTurn =>
  stage === undefined || stage === turn.stage ? turn : { ...turn, stage, stageAt: now };

/** Lets the turn follow the event's run, unless it follows one. */
const claimed = (turn: LiveTurn, { runId }: Raw): LiveTurn =>
  turn.runId === undefined && typeof runId === "string" ? { ...turn, runId } : turn;

const runStages = new Map<string, Stage>([
  ["waiting_for_state", "preparing"],
  ["preparing_workspace", "preparing"],
  ["naming_worktree", "preparing"],
  ["preparing_worktree_base", "preparing"],
  ["creating_worktree", "preparing"],
  ["running_setup", "preparing"],
  ["provisioning_environment", "preparing"],
  ["preparing_context", "preparing"],
  ["memory_flushing", "memory"],
  ["starting_model", "waiting"],
  ["waiting_for_model", "waiting"],
  ["retrying", "retrying"],
]);

export function progress(turn: LiveTurn, stream: string, phase: string, now: number): LiveTurn {
  if (stream === "run_status") return moved(turn, runStages.get(phase), now);
  if (stream === "lifecycle" && phase === "model") return moved(turn, "model", now);
  if (stream !== "compaction") return turn;
  if (phase === "start") return moved(turn, "compacting", now);
  return phase === "end" && turn.stage === "compacting" ? moved(turn, "waiting", now) : turn;
}

/** Tools whose calls show as questions, cards or reactions. */
const shownOtherwise = new Set([
  "ui__ask",
  "ui__card",
  "ui__connect_mcp",
  "ui__secure_form",
  "ui__secret",
  "ui__buy_permission",
  "ui__listing",
  "dispatch_action",
]);

/** So many steps tell what a Bot is doing; one that goes on for ever must not get slower with each. */
const mostSteps = 200;

/** Folds a tool event's data into the turn. */
function toolStep(turn: LiveTurn, info: Raw, now: number): LiveTurn {
  const { toolCallId: id, phase } = info;
  if (typeof id !== "string") return turn;
  const name = worded(info.name);
  const input = args(info.args);
  const called = unwrap(name, input);
  if (called.name === "ui__status") {
    const status = phase === "start" ? statusOf(called.input) : "";
    return status === "" || status === turn.status
      ? turn
      : { ...moved(turn, "model", now), status, statusAt: now };
  }
  if (shownOtherwise.has(name) || isReactCall(name, input)) return turn;

  const known = turn.steps.findLastIndex((step) => step.id === id);
  if (phase === "start" && known < 0) {
    const step: Step = { ...makeStep(id, name, input), running: true, at: now };
    return { ...moved(turn, "model", now), steps: [...turn.steps.slice(1 - mostSteps), step] };
  }
  const step = turn.steps[known];
  if (phase !== "result" || !step?.running) return turn;
  const reason = note(JSON.stringify(info.result ?? "") + worded(record(info.toolErrorSummary).error));
  const done: Step = {
    ...step,
    running: false,
    failed: info.isError === true,
    ...(reason !== undefined && { note: reason }),
  };
  return { ...turn, steps: turn.steps.with(known, done) };
}

const statusOf = ({ text }: Raw): string =>
  cut(
    worded(text)
      .replace(/\s+/g, " ")
      .trim()
      .replace(/[。.!！…]+$/, ""),
    28,
  );

/** The turn of a run that was under way when the chat was opened; nothing without a run. */
export function resumed(
  key: string,
  current: LiveTurn | undefined,
  run: unknown,
  now: number,
): LiveTurn | undefined {
  const { runId, startedAt, text, events } = record(run);
  if (typeof runId !== "string") return undefined;
  const same = current && (current.runId === undefined || current.runId === runId);
  let turn = same ? { ...current, runId } : newTurn(key, number(startedAt) ?? now, { runId });
  const stream = typeof text === "string" ? grow(text) : undefined;
  // An answer that is older than what was heard since has less to say.
  if (stream && stream.text !== turn.text && stream.text.startsWith(turn.text)) {
    turn = { ...turn, text: stream.text, stream, typedAt: now };
  }
  for (const event of list(events)) {
    if (!isRecord(event)) continue;
    turn = reduce(key, turn, "agent", event, number(event.ts) ?? turn.startedAt) ?? turn;
  }
  return turn;
}

/** Whether the turn goes on after the run `ended`, for it belongs to another one that is still active. */
export const outlives = (
  turn: LiveTurn | undefined,
  ended: string | undefined,
  active: readonly string[] | undefined,
): boolean =>
  turn !== undefined &&
  ended !== undefined &&
  ended !== turn.runId &&
  (active ?? []).some((run) => run !== ended);

const thinkingPool = ["正在仔细思考", "正在琢磨", "正在整理思路"];
export const workingPool = ["正在完成", "正在推进", "正在处理", "正在搞定", "正在一点点推进"];

/** Preparing and queueing are told only when they take this long. */
const slowStageMs = 2000;

/** What a turn looks like at this moment. */
export function face(turn: LiveTurn, { now, workers = [], approving = false }: FaceContext): Face {
  const { stage, startedAt, steps, status } = turn;
  const stageAt = turn.stageAt ?? startedAt;
  const staged = (text: string): Face => ({ text, mood: "thinking", kind: "stage", since: stageAt });
  const labelled = steps.filter(({ label }) => label !== "");
  const running = labelled.findLast((step) => step.running);
  const step = running ?? labelled.at(-1);

  if (workers.length > 0) {
    return { text: `${together(workers)} 正在工作`, mood: "working", kind: "workers", since: startedAt };
  }
  if (approving) return { text: "正在等你批准", mood: "waiting", kind: "approval", since: startedAt };
  if (typing(turn)) {
    return { text: "正在输入…", mood: "typing", kind: "typing", since: turn.typedAt ?? startedAt };
  }
  if (stage === "compacting") return staged("正在整理前面的对话");
  if (stage === "retrying") return staged("模型有点忙，正在重试");
  if (status) {
    const mood = running ? moodOf(running.verb) : "working";
    return { text: doing(status), mood, kind: "status", since: turn.statusAt ?? startedAt };
  }
  if (step) {
    return { text: step.label, mood: moodOf(step.verb), kind: "step", since: step.at ?? startedAt };
  }
  if (stage === "memory") return staged("正在整理记忆");
  if (now - stageAt >= slowStageMs) {
    if (stage === "preparing") return staged("正在连接工具");
    if (stage === "queued") return staged("正在排队");
  }
  return steps.length > 0
    ? { text: wordOf(workingPool, turn), mood: "working", kind: "generic", since: startedAt }
    : { text: wordOf(thinkingPool, turn), mood: "thinking", kind: "generic", since: startedAt };
}

const together = (names: readonly string[]): string =>
  names.length > 1 ? `${names.slice(0, -1).join("、")} 和 ${names.at(-1)}` : names.join("");

/** Words came after the last step began, and no step runs. */
function typing({ text, steps, typedAt = 0 }: LiveTurn): boolean {
  const words = text.trim();
  return words !== "" && words !== pass && steps.every(({ running, at = 0 }) => !running && at <= typedAt);
}

/** What a turn's face is made of, beside the typing. */
const features = ["startedAt", "seed", "steps", "stage", "stageAt", "status", "statusAt", "workers"] as const;

/** Whether both look the same whenever one looks: while a Bot types, more words change nothing. */
export const sameFace = (one: LiveTurn, other: LiveTurn): boolean =>
  features.every((name) => one[name] === other[name]) && typing(one) === typing(other);

function doing(status: string): string {
  const words = status.trim();
  if (words.startsWith("正在")) return words;
  return (words.startsWith("在") ? "正" : "正在") + words;
}

const moodOf = (verb: Verb): Face["mood"] =>
  verb === "thinking" || verb === "searching" || verb === "reading" || verb === "writing" ? verb : "working";

const wordOf = (pool: readonly string[], { seed = 0 }: LiveTurn): string =>
  pool[Math.min(pool.length - 1, Math.max(0, Math.floor(seed * pool.length)))]!;

/** How long it has been going on, in words; from the first full minute on. */
export function elapsed({ kind, since }: Face, now: number): string {
  const minutes = Math.floor((now - since) / 60_000);
  if (kind === "typing" || minutes < 1) return "";
  if (minutes < 60) return `${minutes} 分钟`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} 小时${rest > 0 ? ` ${rest} 分钟` : ""}`;
}

/** When the face changes by time alone. */
export function nextChange(turn: LiveTurn, now: number): number | undefined {
  const { stage, stageAt, startedAt, status, steps } = turn;
  if ((stage !== "preparing" && stage !== "queued") || status || steps.some(({ label }) => label !== "")) {
    return undefined;
  }
  const time = (stageAt ?? startedAt) + slowStageMs;
  return time > now ? time : undefined;
}
