import { cleanUser } from "../model/text.ts";
import type { History, Rewriting, Sending, Sync, Versions } from "./concerns.ts";
import type { Core } from "./core.ts";
import { staying } from "./link-ready.ts";
import { draftFrom } from "./message-draft.ts";
import type { AnsweringAnew } from "./ops.ts";

export function createAnsweringAnew(
  store: Core & Sync & History & Versions & Rewriting & Sending,
): AnsweringAnew {
  return {
    async regenerate(bot, entry) {
      const asked = store.snapshot().lines[bot]?.find(({ id }) => id === entry);
      const line = asked?.role === "user" ? asked : undefined;
      const check = staying(store);
      const { leaf, got, done } = await store.cut(bot, entry);
      const draft = draftFrom(got, line, store.uuid);
      const { text, quote, attachments, mentions } = draft;
      const lost = (line?.files.length ?? cleanUser(got.editorText).files.length) > attachments.length;
      try {
        check();
        if (!lost && (text || attachments.length > 0)) {
          const own = store.snapshot().replying[bot];
          const sent = store.send(bot, text, { attachments, quote, mentions, after: store.load(bot) });
          // The new draft goes on answering what it answered.
          store.reply(bot, own);
          return sent;
        }
        const back = leaf !== "" && (await succeeds(store.turnTo(bot, leaf)));
        if (!back) store.compose(bot, leaf, draft);
      } finally {
        done();
      }
      await store.load(bot);
      throw new Error(text ? "那句话带的附件取不回来，改写一下再发吧" : "那句话里只有附件，改写一下再发吧");
    },
  };
}

const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );
