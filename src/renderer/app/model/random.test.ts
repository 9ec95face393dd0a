/*
 * Feeds the readers of chat history and of growing messages with random input that is the same on
 * each run. Dice picks from lists of plausible and broken pieces, partOf and messageOf build a
 * transcript from them, and the tests compare two ways of reading it or only see that nothing
 * throws. The order of draws matters: one added or moved changes what a seed makes from there on,
 * so a seed named in a failure holds only for the same generator and lists.
 */
import { expect, it } from "vitest";
import { failureOf, historyOf, parseHistory } from "./history.ts";
import { grow, type Streamed } from "./stream.ts";
import { writtenBy } from "./text.ts";

/** The same numbers each time. */
class Dice {
  #state: number;

  constructor(seed: number) {
    this.#state = seed;
  }

  below(end: number): number {
    // Math.imul keeps the low 32 bits of the product and >>> 0 makes the sum unsigned, so the
    // state stays below 2 ** 32 and the quotient below 1: below(12) gives 0 to 11.
    this.#state = (Math.imul(this.#state, 1664525) + 1013904223) >>> 0;
    return Math.floor((this.#state / 2 ** 32) * end);
  }

  pick<T>(from: readonly T[]): T {
    return from[this.below(from.length)]!;
  }

  some<T>(most: number, make: (index: number) => T): T[] {
    // The upper bound is included: some(4, make) gives 0 to 4 entries.
    return Array.from({ length: this.below(most + 1) }, (_, index) => make(index));
  }
}

const odd = [null, undefined, 0, Number.NaN, "", "x", true, [], [null], {}, { id: 1 }, "{", "👍", "\uD83D"];

const block = (kind: string, body: string) => `\`\`\`halvex-${kind}\n${body}\n\`\`\``;

const words = [
  "好的",
  "好的，马上就办，等我一下。",
  "[[pass]]",
  "[[react:👍]]",
  "[[react:",
  "[[time:2026-01-01T10:00]]",
  "MEDIA: `/tmp/a.png`",
  "a.png",
  "\n\n\n",
  " ",
  block("form", '{"fields":[{"label":"名字"}]}'),
  block("form", "{"),
  block("turn", '{"tag":"12ab"}'),
  block("sessions", '{"waiting":[null,{"tag":1234}]}'),
  "```halvex-form\n{",
  "[reaction: 👍 id=m3 | x]",
  "[media attached: media://inbound/a---1.pdf]",
  "[回复：好]",
  "[mentions: a=b]",
  "[halvex-event]",
  'Automation "a" failed',
];

const results = [
  "ok",
  '{"placement":"answer"}',
  '{"placement":"answer","weather":{"now":{},"hours":{},"days":[{}]}}',
  '{"listing":{"kind":"places","items":[{"name":"b"}]}}',
  "agent:b:dashboard:0f8fad5b-d9cb-469f-a165-70867728950e",
  '{"granted": []}',
  "error",
  "{",
];

const question = { question: "哪天？", options: ["周三", "周五"] };
const shipment = { kind: "shipment", title: "a", order: "#1", stage: "placed" };
/**
 * "constructor" and "toString" are names that object literals inherit, so a lookup by tool or card
 * name that doesn't ask for own keys would find a function.
 */
const calls: [string, unknown][] = [
  ["read", { path: "a" }],
  ["ui__card", { kind: "skill", name: "a" }],
  ["ui__card", shipment],
  ["ui__card", JSON.stringify({ ...shipment, order: "1" })],
  ["ui__ask", question],
  ["ui__weather", {}],
  ["ui__listing", { kind: "places", items: [{ name: "a" }] }],
  ["ui__secret", { name: "KEY" }],
  ["sessions_spawn", { label: "a" }],
  ["nodes", { invokeCommand: "alarm.add" }],
  ["screen_access", {}],
  ["message", { action: "react" }],
  ["dispatch_action", { id: "a:ui__ask", args: question }],
  ["constructor", {}],
  ...["chart", "order", "finance", "event", "post", "toString"].map((kind): [string, unknown] => [
    "ui__card",
    { kind, title: "a", items: [null, 1, {}], series: {}, labels: 5 },
  ]),
];

function partOf(dice: Dice): unknown {
  const [name, input] = dice.pick(calls);
  // messageOf draws the ids of results from the same 12, so some results meet their call, others
  // meet none, and an id can come twice.
  const id = `c${dice.below(12)}`;
  switch (dice.below(12)) {
    case 0:
      return dice.pick(odd);
    case 1:
      return { type: "tool_use", id: dice.pick(odd), name, arguments: dice.pick(odd) };
    case 2:
      return { type: "attachment", attachment: dice.pick(odd), title: dice.pick(odd), width: dice.pick(odd) };
    case 3:
    case 4:
    case 5:
      return { type: "text", text: dice.some(4, () => dice.pick(words)).join(dice.pick(["", "\n"])) };
    default:
      return { type: "toolCall", id, name, arguments: input };
  }
}

const special = [
  "timestamp",
  "speaker",
  "model",
  "provenance",
  "vezuzidoAutomation",
  "vezuzidoDeliveryMirror",
  "__vezuzido",
  "idempotencyKey",
  "content",
  "role",
];

function messageOf(dice: Dice, index: number): unknown {
  // One in five has no id. A quarter of the others take one of m0 to m8, which may repeat another
  // message's, and the rest are named by their place in the list.
  const id = dice.below(5) === 0 ? undefined : `m${dice.below(4) === 0 ? dice.below(9) : index}`;
  const kind = dice.below(20);
  if (kind === 0) return dice.pick(odd);
  // It is spread last into the messages below, so with kind 1, a user's message, the odd value can
  // replace even the role or the content.
  const common = { id, timestamp: index, ...(kind === 1 && { [dice.pick(special)]: dice.pick(odd) }) };
  if (kind < 4) return { role: "user", content: dice.pick(words), ...common };
  if (kind < 6) {
    const mirror = { model: "delivery-mirror", idempotencyKey: "a:message-tool:b" };
    return { role: "assistant", content: dice.some(3, () => partOf(dice)), ...mirror, ...common };
  }
  if (kind < 12) return { role: "assistant", content: dice.some(4, () => partOf(dice)), ...common };
  const answer = { toolCallId: `c${dice.below(12)}`, isError: dice.below(4) === 0 };
  return { role: "toolResult", content: dice.pick(results), ...answer, ...common };
}

it("reads any transcript, in one go as message by message", () => {
  for (let seed = 1; seed <= 2000; seed++) {
    const dice = new Dice(seed);
    const messages = dice.some(50, (index) => messageOf(dice, index));
    const read = historyOf("b");
    // One reader gets ever longer beginnings of the list, 1 to 9 messages more each time. Neither
    // these steps nor the second argument may show in the final result.
    for (let end = 0; end < messages.length; end += 1 + dice.below(9)) {
      read(messages.slice(0, end), dice.below(2) === 0);
    }
    const lines = parseHistory("b", messages);
    expect(read(messages), `seed ${seed}`).toEqual(lines);
    expect(new Set(lines.map(({ id }) => id)).size, `seed ${seed}`).toBe(lines.length);
    // The reader has just seen the whole list and must keep nothing of the first three messages,
    // now that they are gone.
    const later = messages.slice(3);
    expect(read(later), `seed ${seed}`).toEqual(parseHistory("b", later));
    failureOf(messages);
  }
});

it("reads texts that end anywhere", () => {
  const dice = new Dice(7);
  const text = JSON.stringify(Array.from({ length: 200 }, (_, index) => messageOf(dice, index)));
  for (let round = 0; round < 3000; round++) {
    const start = dice.below(text.length);
    // Up to 299 characters from anywhere, so JSON, marks and fences break off midway. Escaped line
    // breaks become real ones, to reach what goes by lines.
    const piece = text.slice(start, start + dice.below(300)).replaceAll("\\n", "\n");
    const [name] = dice.pick(calls);
    const call = { type: "toolCall", id: "c", name, arguments: piece };
    parseHistory("b", [
      { role: "assistant", content: [{ type: "text", text: piece }, call] },
      { role: "tool", toolCallId: "c", content: piece },
      { role: "user", content: piece },
    ]);
  }
});

it("reads a message that grows as it reads the whole", () => {
  // The first entry has 150 characters without a break, far more than the 60 that bound what is
  // held back below, so waiting for the end of each line would not pass.
  const lines = [
    "字".repeat(150),
    "- 一\n  - 二",
    "[[react:a\n\nb]]",
    "]",
    "MEDIA:a",
    "[",
    "\n",
    "x [[pass]] ",
    "```py\na\n\n\n\nb",
    "```",
    ...words,
  ];
  for (let seed = 1; seed <= 300; seed++) {
    const dice = new Dice(seed);
    const text = dice.some(40, () => dice.pick(lines)).join(dice.pick(["", "\n", "\n\n"]));
    let grown: Streamed | undefined;
    for (let end = 0; end < text.length; end += 1 + dice.below(120)) {
      grown = grow(text.slice(0, end), grown);
      // A space ends what would be a mark that is not complete.
      const whole = writtenBy(`${text.slice(0, end)} `);
      // What was shown early may not be taken back: it must be the beginning of what the whole
      // reads as.
      expect(whole.startsWith(grown.text), `seed ${seed}, ${end}`).toBe(true);
      if (!text.includes("```")) expect(whole.length - grown.text.length).toBeLessThan(60);
    }
    // With another line after it, the text must come out equal and no longer just as a beginning.
    expect(grow(`${text}\n.`, grown).text, `seed ${seed}`).toBe(writtenBy(`${text}\n.`));
  }
});
