import { expect, test } from "vitest";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { unheard } from "../../shared/unheard.ts";
import { decideAtGateway, execApproval, hearQuestion, pluginApproval } from "./questions.ts";

const exec = (request: object) =>
  execApproval({ id: "1", request: { command: "ls", ...request } } as never, 0);
const plugin = (request: object) =>
  pluginApproval({ id: "1", request: { pluginId: "halvex-tools", ...request } } as never, 0);

const deferred = (risk: string) =>
  `Exec auto-review deferred to human approval (risk=${risk}, by=x): Look\nclosely.`;

test("a command that the gateway holds says why, shows all of itself, and when risky is asked about each time", () => {
  expect(exec({ cwd: "/tmp", warningText: deferred("medium"), command: "ls \u202Egpj.sh" })).toMatchObject({
    id: "exec:1",
    detail: "在 /tmp",
    code: "ls \\u{202e}gpj.sh",
    pause: "自动审查觉得这条要你看一下（风险中）",
    remark: "Look\nclosely.",
    mustAsk: false,
    always: true,
    expiresAt: 30 * 60_000,
  });
  expect(exec({ warningText: deferred("high") })).toMatchObject({ mustAsk: true, always: false });
  expect(exec({ command: "ls\nrm -r a" })).toMatchObject({ mustAsk: true, always: true });
  expect(exec({ allowedDecisions: ["allow-once"] })).toMatchObject({ always: false });
  expect(execApproval({ id: "1" } as never, 0)).toBeNull();
});

test("a tool's question is taken apart, and only the application's own plugin may ask", () => {
  const description = '要写到外面\n---\n{"to":"lin"}';
  expect(plugin({ toolName: "google-mail__send", title: "让 Bot 发邮件", description })).toMatchObject({
    command: "connector:google-mail__send",
    title: "发邮件",
    pause: "要写到外面",
    code: '{"to":"lin"}',
    plugin: { server: "google-mail", tool: "send" },
  });
  expect(plugin({ toolName: "__x", description: "a\n---\n{}" })).toMatchObject({
    plugin: { server: "", tool: "__x" },
  });
  expect(plugin({ toolName: "__x", description: "a\n---\n{}" })).not.toHaveProperty("code");
  expect(plugin({ pluginId: "halvex-mac" })).toBeNull();
});

test.each([
  ["waits where the clock is ahead", 5000, true, [5000 + 30 * 60_000]],
  ["waits where the clock is right", 1000, true, [2000]],
  ["is not shown to who slept until it was over", 5000, false, []],
])("a question %s", async (_, now, asked, shown) => {
  const question = { id: "1", expiresAtMs: 2000, request: { command: "ls" } };
  const cards: number[] = [];
  const call = async () => (asked ? [question] : []);
  hearQuestion(call, "exec.approval.requested", question, now, ({ expiresAt }) => cards.push(expiresAt));
  await new Promise(setImmediate);
  expect(cards).toEqual(shown);
});

test("an answer goes to whoever asked, and falls back to once where always is not to be had", async () => {
  const told: unknown[] = [];
  const clock = heldClock(0);
  const call = async (method: string, { decision }: Record<string, unknown>) => {
    told.push([method, decision]);
    if (decision === "allow-always") throw new Error("allow-always is unavailable");
  };
  expect(await decideAtGateway(call, "exec:1", { decision: "always" }, clock)).toBe(true);
  await expect(decideAtGateway(call, "plugin:1", { decision: "always" }, clock)).rejects.toThrow(
    "unavailable",
  );
  expect(await decideAtGateway(call, "plugin:1", { decision: "never" }, clock)).toBe(true);
  expect(await decideAtGateway(call, "own", { decision: "once" }, clock)).toBe(false);
  expect(told).toEqual([
    ["exec.approval.resolve", "allow-always"],
    ["exec.approval.resolve", "allow-once"],
    ["plugin.approval.resolve", "allow-always"],
    ["plugin.approval.resolve", "deny"],
  ]);
});

test.each([
  ["counts though nobody heard so", true, ["resolve", "list"]],
  [
    "is handed on once the link is back, where it had not arrived",
    false,
    ["resolve", "list", "list", "resolve"],
  ],
])("an answer %s", async (_, arrived, steps) => {
  const clock = heldClock(0);
  const asked: string[] = [];
  const call = async (method: string) => {
    asked.push(method.replace("exec.approval.", ""));
    if (asked.length === 1) throw new Error(unheard);
    if (!method.endsWith("list")) return {};
    if (!arrived && asked.length === 2) throw new Error("还没连上云电脑");
    return { approvals: arrived ? [] : [{ id: "1" }] };
  };
  const decided = decideAtGateway(call, "exec:1", { decision: "deny" }, clock);
  for (const _ of steps) {
    await new Promise(setImmediate);
    clock.pass(1000);
  }
  expect([await decided, asked]).toEqual([true, steps]);
});
