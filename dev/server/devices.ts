import { randomUUID } from "node:crypto";
import { toolCall, toolResult } from "../../src/renderer/demo/world/message.ts";
import { type Script, said } from "../../src/renderer/demo/world/runs.ts";
import { bridgeCommands } from "../../src/shared/commands.ts";
import type { ExecQuestion, GatewayDecision, PluginQuestion } from "../../src/shared/methods/permissions.ts";
import { type Raw, record, string, worded } from "../../src/shared/read.ts";
import type { GatewayEvent } from "../../src/shared/records.ts";
import type { Client, Methods } from "./gateway.ts";

export interface DeviceCall {
  command: string;
  params?: Raw;
  /** In place of `params`, whatever it holds. */
  paramsJSON?: string;
  sessionKey?: string;
  /** 30 s unless told otherwise. */
  timeoutMs?: number;
}

type DeviceAnswer = { ok: true; payload: unknown } | { ok: false; error: { code: string; message: string } };

/** What Bots do on the person's computer, and what the gateway asks the person itself. */
export interface Devices {
  methods: Methods;
  /** A computer is there for the Bots. */
  connected(): boolean;
  /** Calls the computer that joined last. */
  call(call: DeviceCall): Promise<DeviceAnswer>;
  /** Holds a step until somebody answers it. */
  hold(question: Held): Promise<GatewayDecision>;
  /** How a Bot answers the message "<command> <parameters as JSON>": it calls the computer. */
  script(message: string): Script | undefined;
}

type Held =
  | { kind: "exec"; request: ExecQuestion["request"]; lastsFor?: number }
  | { kind: "plugin"; request: PluginQuestion["request"]; lastsFor?: number };

interface Setting {
  clients(): Client[];
  publish(event: GatewayEvent): void;
}

/** "shell.run {…}" alone, or as a Bot is asked for it in a sentence. */
const invocation = /^(?:.*执行命令 )?([a-z]+\.[a-z]+)(?:，参数 )?\s*(\{[\s\S]*\})?(?:，然后.*)?$/;

const failure = (code: string, message: string): DeviceAnswer => ({ ok: false, error: { code, message } });

export function createDevices({ clients, publish }: Setting): Devices {
  const calls = new Map<string, (answer: DeviceAnswer) => void>();
  const questions = new Map<
    string,
    Held & { id: string; expiresAtMs: number; answer(to: GatewayDecision): void }
  >();

  function hold(held: Held): { id: string; answered: Promise<GatewayDecision> } {
    const id = randomUUID();
    const lasts = held.lastsFor ?? 600_000;
    const expiresAtMs = Date.now() + lasts;
    const answered = new Promise<GatewayDecision>((answer) => {
      questions.set(id, { ...held, id, expiresAtMs, answer });
      setTimeout(() => questions.delete(id) && answer("deny"), lasts).unref();
    });
    const payload = { id, expiresAtMs, request: held.request };
    publish({ event: `${held.kind}.approval.requested`, payload });
    return { id, answered };
  }

  const waiting = (kind: Held["kind"]) =>
    [...questions.values()]
      .filter((one) => one.kind === kind)
      .map(({ id, expiresAtMs, request }) => ({ id, expiresAtMs, request }));

  const resolve =
    (kind: Held["kind"]) =>
    ({ id, decision }: Raw): void => {
      const question = questions.get(string(id));
      if (question?.kind !== kind) throw new Error("unknown or expired approval id");
      questions.delete(question.id);
      question.answer(decision as GatewayDecision);
      publish({ event: `${kind}.approval.resolved`, payload: { id, decision } });
    };

  const call = ({ command, params = {}, paramsJSON, sessionKey, timeoutMs = 30_000 }: DeviceCall) =>
    new Promise<DeviceAnswer>((done) => {
      const device = clients().findLast(({ role }) => role === "node");
      if (!device) return done(failure("UNAVAILABLE", "没有连着的电脑"));
      const id = randomUUID();
      const late = setTimeout(() => finish(failure("TIMEOUT", "电脑没有回答")), timeoutMs);
      const finish = (answer: DeviceAnswer) => {
        clearTimeout(late);
        calls.delete(id);
        done(answer);
      };
      calls.set(id, finish);
      const text = paramsJSON ?? JSON.stringify(params);
      const payload = { id, nodeId: device.deviceId, command, paramsJSON: text, timeoutMs };
      device.send({
        event: "node.invoke.request",
        payload: { ...payload, ...(sessionKey && { sessionKey }) },
      });
    });

  return {
    methods: {
      "node.invoke.result"({ id, ok, payloadJSON, error }) {
        const { code, message } = record(error);
        calls.get(worded(id))?.(
          ok === true
            ? { ok, payload: JSON.parse(string(payloadJSON) || "{}") }
            : failure(worded(code), worded(message)),
        );
      },
      "exec.approval.list": () => waiting("exec") as ExecQuestion[],
      "plugin.approval.list": () => waiting("plugin") as PluginQuestion[],
      "exec.approval.resolve": resolve("exec"),
      "plugin.approval.resolve": resolve("plugin"),
      "plugin.approval.request": ({ timeoutMs, ...request }) => ({
        id: hold({
          kind: "plugin",
          request: request as PluginQuestion["request"],
          lastsFor: Number(timeoutMs),
        }).id,
      }),
    },
    connected: () => clients().some(({ role }) => role === "node"),
    call,
    hold: (held) => hold(held).answered,
    script(message) {
      const [, command = "", text = ""] = invocation.exec(message.trim()) ?? [];
      if (!bridgeCommands.some((one) => one === command)) return undefined;
      return (reply) => {
        const { key: sessionKey } = reply.session;
        const node = clients().findLast(({ role }) => role === "node")?.deviceId;
        const args = { action: "invoke", node, invokeCommand: command, invokeParamsJson: text || "{}" };
        const id = randomUUID();
        reply.toolStart(id, "nodes", args);
        reply.write(said([toolCall(id, "nodes", args)]));
        const paramsJSON = text || "{}";
        let answer: DeviceAnswer | undefined;
        void call({ command, paramsJSON, sessionKey, timeoutMs: 120_000 }).then((arrived) => {
          answer = arrived;
        });
        const look = (ms: number) =>
          reply.at(ms, () => {
            if (!answer) return look(ms + 200);
            const result = answer.ok ? JSON.stringify(answer.payload, null, 2) : answer.error.message;
            reply.toolEnd(id, "nodes", result);
            reply.write({ ...toolResult(id, result), ...(!answer.ok && { isError: true }) });
            reply.write(said(`\`\`\`\n${result}\n\`\`\``));
            reply.end(ms);
          });
        look(100);
      };
    },
  };
}
