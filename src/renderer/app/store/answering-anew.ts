import { staying } from "../chats/link-back.ts";
import { cleanUser, textOf } from "../model/text.ts";
import type { History, Rewriting, Sending, Sync } from "./concerns.ts";
import type { Core } from "./core.ts";
import { filesFrom } from "./message-files.ts";
import type { AnsweringAnew } from "./ops.ts";

export function createAnsweringAnew(store: Core & Sync & History & Rewriting & Sending): AnsweringAnew {
  return {
    async regenerate(bot, entry) {
      store.refuseCut(bot);
      const check = staying(store);
      const message = store.message(bot, entry);
      if (!message) throw new Error("那句话还没读到，等一下再试");
      const { text, quote, mentions } = cleanUser(textOf(message));
      const line = store.snapshot().lines[bot]?.find(({ id }) => id === entry);
      const attachments = await filesFrom(message, store.host, store.uuid);
      // Nothing is cut off that can't be asked again with all that it had.
      if (line?.role === "user" && line.files.length > attachments.length)
        throw new Error(text ? "那句话带的附件取不回来，改写一下再发吧" : "那句话里只有附件，改写一下再发吧");
      check();
      await store.cut(bot, entry);
      check();
      const own = store.snapshot().replying[bot];
      const sent = store.send(bot, text, {
        attachments,
        mentions,
        after: store.load(bot),
        ...(quote !== undefined && { quote: { id: "", text: quote } }),
      });
      // The new draft goes on answering what it answered.
      store.reply(bot, own);
      return sent;
    },
  };
}
