import { cut } from "../../../shared/read.ts";
import type { Message } from "./message.ts";
import type { Realm } from "./realm.ts";
import { activity, append, type Session } from "./sessions.ts";

type Data = Record<string, unknown>;

/** One reply of a Bot, as a client that comes in the middle has to be told of it. */
export interface Run {
  readonly id: string;
  startedAt: number;
  /** The part of the reply that is not in the transcript yet. */
  text: string;
  events: { stream: string; data: Data; ts: number }[];
  begin(): void;
  /** Ends it without another word. */
  cancel(): void;
}

/** What a script does with a reply. Times are milliseconds since the reply began. */
export interface Reply {
  readonly realm: Realm;
  readonly session: Session;
  readonly run: Run;
  at(ms: number, act: () => void): void;
  /** Says a text bit by bit, `size` characters every `every` ms; answers when the last one is out. */
  stream(ms: number, text: string, size?: number, every?: number): number;
  /** The whole text so far. */
  delta(text: string): void;
  /** How far the run is, in the gateway's words. */
  stage(stream: "run_status" | "lifecycle", phase: string): void;
  toolStart(toolCallId: string, name: string, args?: Data): void;
  toolEnd(toolCallId: string, name?: string, result?: unknown): void;
  /** Puts messages of this moment into the transcript and tells of them. */
  write(...messages: Message[]): void;
  end(ms: number, then?: () => void): void;
  fail(ms: number, error: string): void;
}

export type Script = (reply: Reply) => void;

export const said = (content: Message["content"]): Message => ({ role: "assistant", content });

export const tellSession = (realm: Realm, session: Session, more: Data = {}): void =>
  realm.emit({
    event: "sessions.changed",
    payload: {
      sessionKey: session.key,
      agentId: session.agentId,
      ...activity(session),
      status: session.runs.length > 0 ? "running" : "done",
      ...more,
    },
  });

/** Adds messages of this moment and tells of them. */
export function tell(realm: Realm, session: Session, ...messages: Message[]): void {
  const timestamp = realm.clock.now();
  append(session, ...messages.map((message) => ({ timestamp, ...message })));
  session.updatedAt = timestamp;
  realm.emit({
    event: "session.message",
    payload: { sessionKey: session.key, agentId: session.agentId, ...activity(session) },
  });
}

/** Starts a reply, or lines it up behind the one at work; answers its id. */
export function start(realm: Realm, session: Session, script: Script): string {
  const run = createRun(realm, session, script);
  session.runs.push(run);
  const waits = session.runs.length > 1;
  tellSession(realm, session, { reason: "send", ...(waits && { status: "queued" }) });
  if (!waits) run.begin();
  return run.id;
}

/** Stops the reply at work and all that wait; what the person has read of it stays. */
export function abort(realm: Realm, session: Session): void {
  const [first, ...others] = session.runs;
  if (!first) return;
  first.cancel();
  if (first.text.trim())
    tell(realm, session, { ...said([{ type: "text", text: first.text }]), stopReason: "aborted" });
  session.runs = [];
  for (const run of [first, ...others]) conclude(realm, session, run, "aborted");
  tellSession(realm, session);
}

const conclude = (
  realm: Realm,
  { key, agentId }: Session,
  { id }: Run,
  state: "final" | "aborted" | "error",
  more: Data = {},
): void => realm.emit({ event: "chat", payload: { sessionKey: key, agentId, runId: id, state, ...more } });

function createRun(realm: Realm, session: Session, script: Script): Run {
  const { clock, emit } = realm;
  const names = { sessionKey: session.key, agentId: session.agentId };
  /** What is still to come, soonest first. */
  let steps: { at: number; act(): void }[] = [];
  let cancelTimer = () => {};

  const run: Run = {
    id: `run-${realm.uuid()}`,
    startedAt: clock.now(),
    text: "",
    events: [],
    begin() {
      run.startedAt = clock.now();
      script(reply);
      pump();
    },
    cancel() {
      steps = [];
      cancelTimer();
    },
  };

  function pump(): void {
    cancelTimer();
    for (let next = steps[0]; next; next = steps[0]) {
      const left = run.startedAt + next.at - clock.now();
      if (left > 0) {
        cancelTimer = realm.later(left, pump);
        return;
      }
      steps.shift();
      next.act();
    }
  }

  function agent(stream: string, data: Data): void {
    const ts = clock.now();
    run.events.push({ stream, data, ts });
    emit({ event: "agent", payload: { ...names, runId: run.id, stream, data, ts } });
  }

  function finish(state: "final" | "error", more?: Data): void {
    run.cancel();
    session.runs = session.runs.filter((one) => one !== run);
    conclude(realm, session, run, state, more);
    tellSession(realm, session);
    session.runs[0]?.begin();
  }

  const reply: Reply = {
    realm,
    session,
    run,
    at(ms, act) {
      const place = steps.findLastIndex((step) => step.at <= ms) + 1;
      steps.splice(place, 0, { at: ms, act });
    },
    stream(ms, text, size = 6, every = 40) {
      const last = Math.ceil(text.length / size);
      for (let bit = 1; bit <= last; bit++)
        reply.at(ms + (bit - 1) * every, () => reply.delta(cut(text, bit * size)));
      return ms + (last - 1) * every;
    },
    delta(text) {
      run.text = text;
      const message = { role: "assistant", content: text };
      emit({ event: "chat", payload: { ...names, runId: run.id, state: "delta", message } });
    },
    stage: (stream, phase) => agent(stream, { phase }),
    toolStart: (toolCallId, name, args = {}) => agent("tool", { phase: "start", toolCallId, name, args }),
    toolEnd: (toolCallId, name, result) =>
      agent("tool", { phase: "result", toolCallId, name, ...(result !== undefined && { result }) }),
    write(...messages) {
      run.text = "";
      tell(realm, session, ...messages);
    },
    end: (ms, then) =>
      reply.at(ms, () => {
        finish("final");
        then?.();
      }),
    fail: (ms, errorMessage) =>
      reply.at(ms, () => {
        tell(realm, session, { ...said([]), stopReason: "error", errorMessage });
        finish("error", { errorMessage });
      }),
  };
  return run;
}
