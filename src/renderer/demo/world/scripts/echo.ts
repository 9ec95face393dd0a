/*
 * Answers by quoting the text, after a pretended web search, with all steps timed from the start
 * of the reply.
 */
import { toolCall, toolResult } from "../message.ts";
import { type Script, said } from "../runs.ts";

const explanation =
  "现在是演示模式，我不会真的去做事。连上云电脑以后，我会在自己的电脑上查资料、开网页；要动你电脑上的东西，我会先问你。";

/** Repeats what it was told, after pretending to look it up. */
export const echo =
  (text: string): Script =>
  (reply) => {
    const answer = `收到：「${text}」。\n\n${explanation}`;
    const id = `d${reply.run.startedAt}`;
    reply.at(400, () => reply.toolStart(id, "web_search", { query: text }));
    reply.at(1800, () => reply.toolEnd(id, "web_search"));
    const out = reply.stream(2000, answer, 6, 40);
    // Runs at the same time as the last bit but after it, because steps of equal time keep the
    // order in which they were added. The shared id joins the call to its result.
    reply.at(out, () =>
      reply.write(said([toolCall(id, "web_search", { query: text })]), toolResult(id, "ok"), said(answer)),
    );
    reply.end(out + 100);
  };
