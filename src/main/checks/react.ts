/*
 * Gets one answer from a Bot, reacts to it with two emoji in turn, and logs the raw last message
 * beside the lines a chat would show. Both reactions refer to that first answer, not to what the
 * Bot says in between.
 */
import { reactionMessage } from "../../renderer/app/model/notices.ts";
import { cut, record } from "../../shared/read.ts";
import { lastAnswer, withOwnChat } from "./chat.ts";
import { json, type Tools } from "./tools.ts";

/** What a Bot makes of an emoji on its answer. */
export const reactcheck = (tools: Tools): Promise<void> =>
  withOwnChat(tools, "reactcheck", "r", async (ask, say) => {
    const answer = lastAnswer((await ask("用一句话给我推荐一本适合周末读的书。")).lines);
    say("answer", answer ? { id: answer.id, text: answer.text } : null);
    // Without an answer there is nothing to react to; withOwnChat still removes the chat.
    if (!answer) return;
    for (const emoji of ["👍", "👎"]) {
      const { messages, lines } = await ask(reactionMessage(emoji, answer.id, answer.text));
      say(emoji, "raw last reply", json(record(messages.at(-1)).content, 200));
      const shown = lines.flatMap((line) => {
        if (line.role !== "user" && line.role !== "bot") return [];
        const reaction = line.role === "bot" && line.reaction ? ` [${line.reaction}]` : "";
        return [`${line.role}:${cut(line.text, 50)}${reaction}`];
      });
      say(emoji, "shown", shown);
    }
  });
