/*
 * Plays a longer job of overlapping tool calls that closes with a streamed table. The calls stand
 * in one record of tool names and arguments, and two small helpers start and finish them by key,
 * so a start and its end share one id. Text reaches the transcript twice: the opening with the
 * first two calls, and the finished table.
 */
import { textPart, toolCall } from "../message.ts";
import { type Script, said } from "../runs.ts";

const opening = "我去三个官网核对价格和最近的更新，再整成一张对比表给你。";

const result = `三家都有免费版：

| 产品 | 免费版 | 付费起价 |
| --- | --- | --- |
| Notion | 个人够用 | $10 |
| Obsidian | 不限 | $4 |
| Bear | 单机 | $3 |`;

/** Works through many steps, telling at each what it is about. */
export const research =
  (text: string): Script =>
  (reply) => {
    // `satisfies` checks each entry as a name with its arguments but keeps the literal keys, which
    // is what lets the helpers below refuse an unknown step. The keys do not give the order; the
    // times below do.
    const steps = {
      s1: ["ui__status", { text: "核对 Notion、Obsidian、Bear 的价格" }],
      w1: ["web_search", { query: text }],
      f1: ["web_fetch", { url: "https://pricing.example/plans" }],
      s3: ["ui__status", { text: "读三家最近的更新日志" }],
      s2: ["ui__status", { text: "把结果整理成对比表" }],
      f2: ["exec", { command: "python3 table.py" }],
    } satisfies Record<string, [string, Record<string, unknown>]>;
    // The start time keeps ids apart between runs begun at different times, as in
    // "w1-1700000000000".
    const id = (step: keyof typeof steps) => `${step}-${reply.run.startedAt}`;
    const begin = (step: keyof typeof steps) => reply.toolStart(id(step), steps[step][0], steps[step][1]);
    const finish = (step: keyof typeof steps) => reply.toolEnd(id(step), steps[step][0]);

    reply.at(1200, () => reply.delta(opening));
    reply.at(1500, () => {
      // Only s1 and w1 are written as calls; the later steps show up as events of the run alone.
      reply.write(
        said([textPart(opening), toolCall(id("s1"), ...steps.s1), toolCall(id("w1"), ...steps.w1)]),
      );
      begin("s1");
      begin("w1");
    });
    reply.at(3500, () => finish("w1"));
    reply.at(3600, () => begin("f1"));
    reply.at(5000, () => begin("s3"));
    reply.at(6500, () => finish("f1"));
    reply.at(6600, () => {
      begin("s2");
      begin("f2");
    });
    reply.at(9000, () => finish("f2"));
    const out = reply.stream(9300, result);
    reply.at(out, () => reply.write(said(result)));
    reply.end(out + 100);
  };
