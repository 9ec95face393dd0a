/*
 * Handles messages that need few words or none: echoes, reactions, thanks, platform notices and
 * the first greeting. A silent answer is the text `pass`, written to the transcript like any
 * other, after which the run ends as usual. Ids, names and wording are mostly settled when the
 * reply begins, but what depends on the state of the chat is looked up inside the timed step.
 */
import { greeting } from "../../../app/model/looks.ts";
import { pass } from "../../../app/model/text.ts";
import { textPart, toolCall, toolResult } from "../message.ts";
import { mark } from "../reactions.ts";
import { type Script, said } from "../runs.ts";

const explanation =
  "现在是演示模式，我不会真的去做事。连上云电脑以后，我会在自己的电脑上查资料、开网页；要动你电脑上的东西，我会先问你。";

/**
 * Falls back on the id itself, so a missing Bot gives an odd label and no error.
 */
const nameOf = (id: string, bots: readonly { id: string; name: string }[]) =>
  bots.find((bot) => bot.id === id)?.name ?? id;

/** Repeats what it was told, after pretending to look it up. */
export const echo =
  (text: string, more = explanation): Script =>
  (reply) => {
    const answer = `收到：「${text}」。\n\n${more}`;
    const args = { query: text };
    const id = `d${reply.run.startedAt}`;
    reply.at(400, () => reply.toolStart(id, "web_search", args));
    reply.at(1800, () => reply.toolEnd(id, "web_search"));
    // Answers with the time of the last bit: 60 characters make ten bits of six, so `out` would be
    // 2000 + 9 × 40 = 2360 ms.
    const out = reply.stream(2000, answer);
    reply.at(out, () =>
      reply.write(said([toolCall(id, "web_search", args)]), toolResult(id, "ok"), said(answer)),
    );
    reply.end(out + 100);
  };

const reactionAnswers: Record<string, string> = {
  "👎": "哪里不合适？跟我说，我来改。",
  "😂": "哈哈，被你发现了。",
};

/** Most emojis need no word. */
export const onReaction =
  (emoji: string): Script =>
  (reply) => {
    const answer = reactionAnswers[emoji] ?? pass;
    reply.at(900, () => {
      // Real words are sent as a delta before they are written; `pass` goes straight to the
      // transcript and is not shown as running text.
      if (answer !== pass) reply.delta(answer);
      reply.write(said(answer));
    });
    reply.end(1100);
  };

/** A thumb up on the person's message says enough. */
export const thanked: Script = (reply) => {
  const { realm, session } = reply;
  const args = { action: "react", emoji: "👍" };
  reply.at(500, () => reply.toolStart("r1", "message", args));
  reply.at(1800, () => {
    // Searched when the step runs, so it is the last user message at 1800 ms, not necessarily the
    // last one when the reply began. Without one, no mark is set, but the call and `pass` are
    // still written.
    const target = session.messages.findLast(({ role }) => role === "user");
    const id = session.agentId;
    // The prefix belongs to the identity only; the Bot is looked up by its bare id. `mark`
    // compares this id, so a second thanks for the same message does not raise the count.
    const actor = { id: `agent:${id}`, label: nameOf(id, realm.bots) };
    if (target) mark(realm, session, target.id, args.emoji, actor);
    reply.write(said([toolCall(`r${realm.clock.now()}`, "message", args)]), said(pass));
  });
  reply.end(1800);
};

/** Platform notices are heard and not answered. */
export const notice: Script = (reply) => {
  reply.at(1500, () => reply.write(said(pass)));
  reply.end(1600);
};

/** The first words to somebody who has just set everything up. */
export const greet: Script = (reply) => {
  const { realm, session } = reply;
  const name = nameOf(session.agentId, realm.bots);
  const words = `${greeting(name)}\n\n我有一台自己的电脑，一直开着，可以替你查资料、看网页、盯着事情有没有进展。`;
  const out = reply.stream(1200, words);
  // Words and question go into the transcript as one message, so the choices arrive only after the
  // greeting has been streamed in full.
  reply.at(out, () =>
    reply.write(
      said([
        textPart(words),
        toolCall("kickoff-ask", "ui__ask", {
          question: "先让我帮你做点什么？",
          options: [
            { label: "每天早上发一份摘要", description: "行业新闻、天气和当天的日程" },
            { label: "帮我查个东西", description: "查完整理成一页，附上出处" },
            { label: "盯着一个网页", description: "有更新就告诉你" },
          ],
          allowCustom: true,
        }),
      ]),
      toolResult("kickoff-ask", { shown: true }),
    ),
  );
  reply.end(out + 100);
};
