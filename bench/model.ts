import { historyOf, parseHistory } from "../src/renderer/app/model/history.ts";
import { type LiveTurn, reduce } from "../src/renderer/app/model/live.ts";

const start = Date.UTC(2026, 0, 1);
const minute = 60_000;

const paragraphs = [
  "先说结论：**这周三出发最合适**，机票比周五便宜三成，酒店也还有带景观的房间。",
  "我比较了三家的价格，差别主要在行李和改签。\n\n- 第一家含 23 公斤行李\n- 第二家要另付 180 元\n- 第三家不能改签",
  "The gateway answered with `200`, so the upload itself works; what fails is the step after it.",
  "具体步骤：\n\n1. 打开设置，找到「通知」\n2. 把这个应用的开关关掉再打开\n3. 重启一次，通常就好了",
  "```ts\nconst total = items.reduce((sum, item) => sum + item.price, 0);\n```",
  "| 日期 | 价格 |\n| --- | --- |\n| 周三 | ¥1,280 |\n| 周五 | ¥1,860 |",
  "详细说明在 [官方文档](https://example.com/docs/start) 里，需要的话我可以整理成一页。",
];

/** About so many characters, different for each message. */
function reply(index: number, length: number): string {
  let text = `第 ${index} 条。`;
  for (let next = index; text.length < length; next++) text += `\n\n${paragraphs[next % paragraphs.length]}`;
  return text;
}

/** Questions, tool steps, their results and replies of 400 characters on average. */
function transcript(count: number): Record<string, unknown>[] {
  return Array.from({ length: count }, (_, index) => {
    const common = {
      id: `${String(index).padStart(8, "0")}-4b1f-4c53-9a51-7d0c2f1be0aa`,
      timestamp: start + index * minute,
      __vezuzido: { id: `entry-${index}`, seq: index },
    };
    const call = `call-${index - (index % 4)}`;
    switch (index % 4) {
      case 0:
        return { ...common, role: "user", content: `第 ${index} 个问题：周末去哪里比较好？` };
      case 1: {
        const tool = { type: "toolCall", id: call, name: "web_search", arguments: { query: "周末 展览" } };
        return { ...common, role: "assistant", content: [tool] };
      }
      case 2:
        return { ...common, role: "toolResult", toolCallId: call, content: `找到 ${index} 条结果` };
      default:
        return {
          ...common,
          role: "assistant",
          content: [{ type: "text", text: reply(index, 200 + ((index * 37) % 400)) }],
        };
    }
  });
}

/** The median of several runs, in milliseconds; `prepare` is not counted. */
function timed<T>(runs: number, prepare: () => T, run: (input: T) => unknown): number {
  const times = Array.from({ length: runs }, () => {
    const input = prepare();
    const began = performance.now();
    run(input);
    return performance.now() - began;
  });
  return times.sort((a, b) => a - b)[runs >> 1]!;
}

function history(): Record<string, number> {
  const text = JSON.stringify(transcript(10_000));
  const parse = () => JSON.parse(text) as unknown[];
  const parsing = timed(15, () => text, parse);
  const full = timed(15, parse, (messages) => parseHistory("bot", messages));
  const more = transcript(10_001).at(-1)!;
  const oneMore = timed(
    15,
    () => {
      const messages = parse();
      const read = historyOf("bot");
      read(messages);
      return { read, messages: [...messages, more] };
    },
    ({ read, messages }) => read(messages),
  );
  return {
    "JSON.parse of 10,000 messages, ms": parsing,
    "their lines, ms": full,
    "lines / JSON.parse (at most 3)": full / parsing,
    "one message more, ms": oneMore,
    "one more / all (at most 0.05)": oneMore / full,
  };
}

/** Streams 2,000 characters in small pieces behind a reply that has a length already. */
function streaming(length: number): number {
  const before = reply(1, length).slice(0, length);
  const added = reply(2, 2000);
  const deltas = Array.from({ length: 500 }, (_, index) => before + added.slice(0, (index + 1) * 4));
  const fold = (turn: LiveTurn | undefined, content: string) =>
    reduce(
      "agent:bot:main",
      turn,
      "chat",
      { state: "delta", message: { role: "assistant", content } },
      start,
    );
  for (const text of deltas) text.charCodeAt(text.length - 1);
  return timed(
    15,
    () => fold(undefined, before),
    (turn) => deltas.reduce(fold, turn),
  );
}

function delta(): Record<string, number> {
  const short = streaming(100);
  const long = streaming(20_000);
  return {
    "a delta behind 100 characters, µs": short * 2,
    "a delta behind 20,000 characters, µs": long * 2,
    "long / short (about 1)": long / short,
  };
}

export const cases = [
  { name: "a long history", run: history },
  { name: "a streamed reply", run: delta },
];
