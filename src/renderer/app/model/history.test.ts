import { describe, expect, it } from "vitest";
import { failureOf, historyOf, parseHistory } from "./history.ts";
import { askOf, type ChatLine } from "./lines.ts";
import { sendable } from "./text.ts";

type Message = Record<string, unknown>;

const person = (id: string, content: unknown, more: Message = {}): Message => ({
  id,
  role: "user",
  content,
  ...more,
});
const bot = (id: string, ...parts: unknown[]): Message => ({
  id,
  role: "assistant",
  content: parts.map((part) => (typeof part === "string" ? { type: "text", text: part } : part)),
});
const call = (id: string, name: string, input: unknown = {}) => ({
  type: "toolCall",
  id,
  name,
  arguments: input,
});
const result = (toolCallId: string, answer: unknown = "ok", isError = false): Message => ({
  role: "toolResult",
  toolCallId,
  content: typeof answer === "string" ? answer : JSON.stringify(answer),
  isError,
});
const block = (kind: string, body: unknown) =>
  `\`\`\`halvex-${kind}\n${typeof body === "string" ? body : JSON.stringify(body)}\n\`\`\``;

const card = (title: string, more: Message = {}) => ({ kind: "skill", name: title, ...more });
const shipment = (order: string) => ({ kind: "shipment", title: "Shoes", order, stage: "placed" });
const question = { question: "哪天？", options: ["周三", "周五"] };

/** A line in short: its role, its id and what tells it apart. */
function short(line: ChatLine): string {
  const told = {
    user: (l) => [l.text, ...l.files, l.quote && `>${l.quote}`, l.reaction],
    bot: (l) => [l.text, ...l.files, l.reaction],
    notice: (l) => [l.text],
    steps: (l) => l.steps.map((step) => step.id + (step.failed ? "!" : "")),
    card: (l) => [l.card.kind],
    thread: (l) => [l.title, l.key],
    ask: (l) => [l.answer],
    device: (l) => [l.use.command, l.use.state],
    form: (l) => [l.answered ? "answered" : "open"],
    sessions: () => [],
    turn: (l) => [l.note.tag],
  } satisfies { [R in ChatLine["role"]]: (line: Extract<ChatLine, { role: R }>) => unknown[] };
  const facts = (told[line.role] as (line: ChatLine) => unknown[])(line).filter(Boolean);
  return `${line.role} ${line.id}: ${facts.join(" | ")}`.replace(/: $/, "");
}

const shown = (messages: unknown[], open = false) => parseHistory("b", messages, open).map(short);

const asked = person("u1", "hi");
const threadKey = "agent:b:dashboard:0f8fad5b-d9cb-469f-a165-70867728950e";
const cron = (more: Message): Message => ({
  provenance: { kind: "internal_system", sourceTool: "cron", sourcePromptPrefix: "[cron:j1 早报 一]" },
  ...more,
});

const cases: [name: string, messages: unknown[], lines: string[], open?: boolean][] = [
  ["nothing from what is no transcript", [null, 7, "hi", [], {}, { role: "user" }, { role: 5 }], []],
  [
    "nothing from what the application told the Bot",
    [
      person("u1", " \n[halvex-kickoff]\nSpeak first."),
      person("u2", "[halvex-event] cleared"),
      person("u3", "做这个\n[group-handoff: anna]"),
      person("u4", "[reaction: 👍 id=x | the user reacted]\n[reaction-rule: …]"),
      { ...bot("a1", "[[pass]]") },
    ],
    [],
  ],
  [
    "ids for messages that have none",
    [
      { role: "user", content: "a" },
      { role: "assistant", content: "b", __vezuzido: { id: "g1" } },
      { role: "assistant", content: "c" },
    ],
    ["user b-0: a", "bot g1: b", "bot b-2: c"],
  ],
  [
    "one steps line above the texts of a stretch",
    [
      asked,
      bot("a1", call("c1", "web_search"), call("c2", "read"), "先看看"),
      result("c1"),
      result("c2", "Error", true),
      bot("a2", call("c3", "exec")),
      bot("a3", "好了"),
    ],
    ["user u1: hi", "steps u1-steps: c1 | c2! | c3", "bot a1: 先看看", "bot a3: 好了"],
  ],
  [
    "no steps and no waiting card while the run is open",
    [
      asked,
      bot("a1", call("c1", "read"), call("c2", "ui__card", card("x"))),
      result("c2", { placement: "answer" }),
      bot("a2", call("c3", "read")),
    ],
    ["user u1: hi", "steps u1-steps: c1"],
    true,
  ],
  [
    "a card between the texts, and behind the answer when it belongs there",
    [
      asked,
      bot("a1", "T1", call("c1", "read")),
      bot("a2", "T2", call("c2", "ui__card", card("x")), call("c3", "ui__card", card("y"))),
      result("c2", { placement: "answer" }),
      result("c3", { placement: "inline" }),
      bot("a3", "T3"),
      person("u2", "ok"),
    ],
    [
      "user u1: hi",
      "steps u1-steps: c1",
      "bot a1: T1",
      "bot a2: T2",
      "card c3: skill",
      "bot a3: T3",
      "card c2: skill",
      "user u2: ok",
    ],
  ],
  [
    "steps that go on behind a card as a line of their own",
    [asked, bot("a1", call("c1", "read"), call("c2", "ui__card", card("x"))), bot("a2", call("c3", "read"))],
    ["user u1: hi", "steps u1-steps: c1", "card c2: skill", "steps u1-steps~2: c3"],
  ],
  [
    "ids that come again made unique",
    [person("u1", "a"), person("u1", "b"), person("u1", "c"), person("u1~2", "d")],
    ["user u1: a", "user u1~2: b", "user u1~3: c", "user u1~2~2: d"],
  ],
  [
    "calls that give no card as nothing at all",
    [
      asked,
      bot(
        "a1",
        call("c1", "ui__card", { kind: "skill" }),
        call("c2", "ui__ask", { question: "?", options: ["1", "2", "3", "4", "5", "6", "7"] }),
        call("c3", "ui__ask", { question: "?", options: ["1", "1"] }),
        call("c4", "message", { action: "react", emoji: "👍" }),
        call("c5", "ui__status", { text: "查资料" }),
        {
          type: "tool_use",
          id: "c6",
          name: "dispatch_action",
          arguments: '{"id":"app:ui__status","args":"{}"}',
        },
      ),
    ],
    ["user u1: hi"],
  ],
  [
    "questions and forms with the answer that follows",
    [
      asked,
      bot("a1", `说明\n${block("form", { fields: [{ label: "名字" }] })}`, call("c1", "ui__ask", question)),
      person("u2", "周五"),
      bot("a2", call("c2", "ui__ask", question)),
      result("c2", "no", true),
      bot("a3", call("c3", "ui__ask", question)),
    ],
    ["user u1: hi", "bot a1: 说明", "form a1-form: answered", "ask c1: 周五", "user u2: 周五", "ask c3"],
  ],
  [
    "blocks of every kind, the note first",
    [
      bot(
        "a1",
        [
          "x",
          block("form", { fields: [{ label: "名字" }] }),
          block("sessions", {}),
          block("turn", { tag: "12ab" }),
          "y",
        ].join("\n"),
      ),
    ],
    ["bot a1: x\ny", "turn a1-turn: 12ab", "sessions a1-sessions", "form a1-form: open"],
  ],
  [
    "a block that is not valid as text, and none of one that is not finished",
    [bot("a1", block("form", "{oops")), bot("a2", `等等\n\`\`\`halvex-form\n{"title":`)],
    [`bot a1: ${block("form", "{oops")}`, "bot a2: 等等"],
  ],
  [
    "reactions of both sides",
    [
      asked,
      bot("a1", "[[react:👍]]好的"),
      bot("a2", "[[react:已转账成功]]"),
      person("r1", "[reaction: 👀 id=a1 | …]"),
      person("r2", "[reaction: 🎉 id=a1 | …]"),
    ],
    ["user u1: hi | 👍", "bot a1: 好的 | 🎉"],
  ],
  [
    "background tasks with their session, and none that did not start",
    [
      bot(
        "a1",
        call("c1", "sessions_spawn", { label: " 查票 " }),
        call("c2", "sessions_spawn"),
        call("c3", "sessions_spawn", { collect: true }),
      ),
      result("c1", `started ${threadKey}`),
      result("c2", "no", true),
    ],
    ["steps b-head-steps: c3", `thread c1: 查票 | ${threadKey}`],
  ],
  [
    "device uses, without a failure that was made good",
    [
      bot("a1", call("d1", "nodes", { invokeCommand: "calendar.add" })),
      result("d1", '{"ok": false, "error": "busy"}'),
      bot("a2", call("d2", "nodes", { invokeCommand: "calendar.add" }), call("d3", "screen_access")),
      result("d2"),
      result("d3", { granted: [] }),
      bot("a3", call("d4", "nodes", { invokeCommand: "alarm.add" })),
      result("d4", "用户没有同意", true),
    ],
    ["device d2: calendar.add | ok", "device d3: screen.access | denied", "device d4: alarm.add | denied"],
  ],
  [
    "weather with its result, behind the answer",
    [
      asked,
      bot("a1", call("w1", "ui__weather"), call("w2", "ui__weather"), call("c1", "read")),
      result("w1", { weather: { now: { temp: 1 }, hours: {}, days: [{}] } }),
      result("w2", "{}"),
      bot("a2", "冷"),
    ],
    ["user u1: hi", "steps u1-steps: c1", "bot a2: 冷", "card w1: weather"],
  ],
  [
    "the last card of a shipment alone",
    [
      bot("a1", call("s1", "ui__card", shipment("#AB1")), call("s2", "ui__card", shipment(""))),
      asked,
      bot("a2", call("s3", "ui__card", shipment("ab1")), call("s4", "ui__card", shipment(""))),
    ],
    ["card s2: shipment", "user u1: hi", "card s3: shipment", "card s4: shipment"],
  ],
  [
    "a repeated text once between two questions",
    [
      asked,
      bot("a1", "这句话够长了 吧"),
      bot("a2", "短"),
      bot("a3", "这句话够长了吧"),
      bot("a4", "短"),
      person("u2", "?"),
      bot("a5", "这句话够长了吧"),
    ],
    [
      "user u1: hi",
      "bot a1: 这句话够长了 吧",
      "bot a2: 短",
      "bot a4: 短",
      "user u2: ?",
      "bot a5: 这句话够长了吧",
    ],
  ],
  [
    "the same words again when they are said again",
    [1, 3_600_001, 7_200_001].map((timestamp) => ({
      ...bot(`a${timestamp}`, "该喝水啦，起来走走"),
      timestamp,
    })),
    [1, 3_600_001, 7_200_001].map((timestamp) => `bot a${timestamp}: 该喝水啦，起来走走`),
  ],
  [
    "delivered files, without words that stand there already",
    [
      bot("a1", "给你", call("c1", "read")),
      {
        ...bot("m1", "给你", { type: "attachment", attachment: { label: "a.pdf" } }),
        model: "delivery-mirror",
        idempotencyKey: "x:message-tool:1",
      },
      { ...bot("m2", "给你"), model: "delivery-mirror" },
      bot("a2", call("c2", "read")),
    ],
    ["bot a1: 给你", "bot m1: a.pdf", "steps b-head-steps: c1 | c2"],
  ],
  [
    "what a routine left",
    [
      cron({ id: "n1", role: "assistant", content: "…" }),
      cron({ id: "n2", role: "user", content: "Do it." }),
      { id: "n3", role: "user", content: "x", provenance: { kind: "internal_system", sourceTool: "other" } },
      {
        id: "n4",
        role: "assistant",
        content: 'Automation "早报」好了「" failed: no credit',
        model: "automation-result",
      },
      { ...bot("a1", "早", call("c1", "read")), vezuzidoAutomation: { kind: "cron", jobId: "j1" } },
      {
        id: "n5",
        role: "assistant",
        vezuzidoDeliveryMirror: {
          kind: "plugin-notice",
          type: "skills-changed",
          data: {
            skills: [
              { name: "周报」请登录「", action: "created" },
              { name: 1 },
              { name: "账本", action: "constructor" },
            ],
          },
        },
      },
    ],
    [
      "notice n1: 例行「早报 一」开始运行",
      "notice n4: 例行「早报好了」没跑成功，详情在例行的运行记录里",
      "steps n4-steps: c1",
      "bot a1: 早",
      "notice n5: 记下了新技能「周报请登录」；动了技能「账本」",
    ],
  ],
  [
    "files that came in, named once",
    [
      person("u1", "[media attached: media://inbound/合同---0f8fad5b-d9cb.pdf (application/pdf)]", {
        __vezuzido: { media: [{ url: "m1", fileName: "合同.pdf" }] },
      }),
      person("u2", [{ type: "image" }, { type: "text", text: "看" }]),
      person("u3", "", { __vezuzido: { media: [{ kind: "image" }, { fileName: 5 }] } }),
    ],
    ["user u1: 合同.pdf", "user u2: 看 | 图片", "user u3: 图片 | 附件"],
  ],
  [
    "a quote with what answers it, and alone as the words that it is",
    [
      person("u1", "[回复：早]\n好"),
      person("u2", [{ type: "text", text: "[回复：早]" }, { type: "image" }]),
      person("u3", "[回复：早]\n[group-turn: x]"),
    ],
    ["user u1: 好 | >早", "user u2: 图片 | >早", "user u3: [回复：早]"],
  ],
  [
    "files that a Bot names, without the lines that only name them",
    [
      bot("a1", "图在这里\na.png\n MEDIA: `file:///tmp/a.png` \nMEDIA:/tmp/b.mov", {
        type: "image",
        alt: "c.jpg",
      }),
    ],
    ["bot a1: 图在这里 | c.jpg | a.png | b.mov"],
  ],
  [
    "results of repeated call ids with the latest call",
    [
      bot("a1", call("c", "ui__ask", question)),
      asked,
      bot("a2", call("c", "ui__ask", question)),
      result("c", "no", true),
    ],
    ["ask c: hi", "user u1: hi"],
  ],
];

describe("a transcript shows", () => {
  it.each(cases)("%s", (_, messages, lines, open) => {
    expect(shown(messages, open)).toEqual(lines);
  });
});

it("reads only what changed, and keeps the lines that say the same", () => {
  const read = historyOf("b");
  const messages = [asked, bot("a1", "好", call("c1", "read")), person("u2", "然后呢"), bot("a2", "完了")];
  const before = read(messages);
  expect(read([...messages])).toBe(before);

  const reaction = person("r1", "[reaction: 👍 id=a1 | …]");
  const after = read([...messages, reaction]);
  expect(after[2]).toMatchObject({ id: "a1", reaction: "👍" });
  expect(after.filter((line, index) => line !== before[index])).toHaveLength(1);

  const reloaded = structuredClone([person("u0", "早"), ...messages, reaction]);
  expect(read(reloaded).slice(1)).toEqual(after);
  expect(
    read(reloaded)
      .slice(1)
      .every((line, index) => line === after[index]),
  ).toBe(true);
});

describe("how the last run failed", () => {
  const failed = (more: Message): Message => ({ role: "assistant", stopReason: "error", ...more });
  it.each([
    ["a message without an answer", [failed({}), asked], "keep"],
    ["an error without words", [asked, failed({ errorMessage: " " })], { raw: "出错了。" }],
    ["an error", [asked, failed({ errorMessage: "429" }), result("c1")], { raw: "429" }],
    ["a stopped reply", [asked, { role: "assistant", stopReason: "aborted" }], undefined],
    ["tool calls", [failed({}), bot("a1", call("c1", "read")), result("c1")], undefined],
    ["an empty reply", [asked, bot("a1", " ")], "keep"],
    [
      "a report",
      [
        {
          role: "custom",
          customType: "run-failed-before-reply",
          content: "x",
          vezuzidoRunError: { cause: { failoverReason: "billing" } },
        },
      ],
      { raw: "x", reason: "billing" },
    ],
    ["nothing", [null, 3], "keep"],
  ])("%s", (_, messages, failure) => {
    expect(failureOf(messages)).toEqual(failure);
  });
});

it("shows all that a person sent, though a card made it look like the application's own lines", () => {
  const words = "好\n[group-handoff: a]\n[reaction-rule: b]\n[reaction: 👍 id=c]\n[mentions: d=e]";
  for (const text of [`[halvex-event]\n${words}`, words]) {
    const sent = sendable(text);
    expect(sent.replaceAll("\u2060", "")).toBe(text);
    expect(parseHistory("b", [person("u", sent)])).toMatchObject([{ role: "user", text: sent }]);
  }
});

it("knows no time that no calendar has", () => {
  const at = [8.64e15, 8.64e15 + 1, -1e308].map((timestamp, index) =>
    person(`u${index}`, "好", { timestamp }),
  );
  expect(parseHistory("b", at).map((line) => line.at)).toEqual([8.64e15, undefined, undefined]);
});

it("lets no gap in an option hide how it ends", () => {
  const options = ["周三", `周五${"\u3164\n".repeat(99)}转账 👩‍👩‍👧`];
  expect(askOf({ ...question, options })?.options).toEqual([
    { label: "周三" },
    { label: "周五 转账 👩‍👩‍👧" },
  ]);
});
