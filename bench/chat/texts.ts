export interface BenchMessage {
  role: "user" | "assistant";
  text: string;
  /** In milliseconds. */
  time: number;
}

/** What a page offers that shows a chat and wants to be measured. */
export interface Bench {
  /** Shows these messages, scrolled to their end. */
  mount(messages: BenchMessage[]): void;
  /** Adds text to the reply under way; the first call begins one. */
  stream(text: string): void;
  /** The reply under way is whole. */
  end(): void;
  /** Focuses the field for the next message and enters text there. */
  type(text: string): void;
}

const paragraphs = [
  "先说结论：**这周三出发最合适**，机票比周五便宜三成，酒店也还有带景观的房间。",
  "我比较了三家的价格，差别主要在行李和改签。\n\n- 第一家含 23 公斤行李\n- 第二家要另付 180 元\n- 第三家不能改签",
  "The gateway answered with `200`, so the upload itself works; what fails is the step after it.",
  "具体步骤：\n\n1. 打开设置，找到「通知」\n2. 把这个应用的开关关掉再打开\n3. 重启一次，通常就好了",
  "```ts\nconst total = items.reduce((sum, item) => sum + item.price, 0);\nreturn total > limit;\n```",
  "| 日期 | 价格 | 余票 |\n| --- | --- | --- |\n| 周三 | ¥1,280 | 12 |\n| 周五 | ¥1,860 | 3 |",
  "详细说明在 [官方文档](https://example.com/docs/start) 里，需要的话我可以整理成一页。",
  "另外提醒一句，出发前一天记得再确认一次航班时间，最近这条线路改过两次，机场的短信有时会晚到半天。",
];

/** A Bot's text of about so many characters, different for each index. */
export function reply(index: number, length: number): string {
  let text = `第 ${index} 条回答。`;
  for (let next = index; text.length < length; next++) text += `\n\n${paragraphs[next % paragraphs.length]}`;
  return text;
}

/** By this a measurement knows the last message. */
export const lastWords = "以上就是全部，还有什么想知道的吗？";

export function conversation(count: number): BenchMessage[] {
  const start = Date.UTC(2026, 0, 1);
  return Array.from({ length: count }, (_, index) => {
    const time = start + index * 7 * 60_000;
    if (index === count - 1) return { role: "assistant", text: lastWords, time };
    return index % 2 === 0
      ? { role: "user", text: `第 ${index} 个问题：周末去哪里比较好？预算不高，想找个能走走的地方。`, time }
      : { role: "assistant", text: reply(index, 200 + ((index * 37) % 400)), time };
  });
}
