/*
 * Puts two questions that call for cards to a Bot and logs, for each, the named content parts, the
 * roles of the messages and the lines a chat would show. Both go through one chat in turn, so what
 * is read after the second can include the first.
 */
import type { ChatLine } from "../../renderer/app/model/lines.ts";
import { cut, record, records, worded } from "../../shared/read.ts";
import { withOwnChat } from "./chat.ts";
import { json, type Tools } from "./tools.ts";

const questions = [
  "我在准备搬家：退租（办完了）、找搬家公司（办完了）、开通新家的网络（还没）、改快递地址（还没）。用进度卡片给我看下。",
  "推荐一个讲 Cloudflare Containers 的官方文档页面，就一个，用链接卡片给我。",
];

/** Whether a Bot answers with cards, and what becomes of its calls. */
export const cardcheck = (tools: Tools): Promise<void> =>
  withOwnChat(tools, "cardcheck", "c", async (ask, say) => {
    for (const question of questions) {
      const { messages, lines } = await ask(question);
      // Parts without a name, such as plain text, drop out here.
      const calls = messages
        .flatMap((message) => records(record(message).content))
        .filter(({ name }) => name)
        .map(({ type, name, arguments: given, input }) =>
          [worded(type), worded(name), json(given ?? input, 120)].join(":"),
        );
      const roles = messages.map((message) => {
        const { role, toolName } = record(message);
        return [role, toolName].filter(Boolean).map(worded).join(":");
      });
      say("calls", calls, roles);
      say("lines", lines.map(shown));
    }
  });

/**
 * Declared after its use, which works because cardcheck reads it only when it runs.
 */
const shown = (line: ChatLine): unknown =>
  line.role === "card"
    ? { card: line.card }
    : line.role === "user" || line.role === "bot"
      ? `${line.role}:${cut(line.text, 60)}`
      : line.role;
