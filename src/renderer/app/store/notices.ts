import { cut } from "../../../shared/read.ts";
import { reasonOf } from "../model/faults.ts";
import type { ChatLine } from "../model/lines.ts";
import { countsAsUnread, previewOf } from "../model/roles.ts";
import { unread } from "../model/status.ts";
import type { Navigation } from "./concerns.ts";
import type { Core } from "./core.ts";

/** As the list of chats has it; a picture or a file is told by its name. */
const wordsOf = (line: ChatLine): string =>
  previewOf(line) || (line.role === "bot" ? line.files.join("、") : "");

/** Tells the person by desktop notices of replies that end while they look elsewhere. */
export function announceReplies(store: Core & Navigation): void {
  const { view } = store;
  /** By Bot: the last line that a notice told. */
  const announced = new Map<string, string>();
  let asked = false;

  store.on("ended", ({ chat, fault }) => {
    const { bots, prefs, lines, seen } = store.snapshot();
    const bot = bots.find(({ id }) => id === chat);
    if (!bot || store.quiet || !prefs.notify || view.mayNotify() !== "granted") return;
    if (view.focused()) {
      // A Mac itself asks the person too, at the first notice at the latest, which is lost with that.
      if (!asked) view.askToNotify();
      asked = true;
      return;
    }
    const last = lines[chat]?.findLast(countsAsUnread);
    // A run may end without a word.
    const news = last !== undefined && last.id !== announced.get(chat) && unread(lines[chat], seen[chat]) > 0;
    const body = fault ? `没做完：${reasonOf(fault)}` : news ? cut(wordsOf(last), 120) : "";
    if (!body) return;
    if (news) announced.set(chat, last.id);
    view.notify(bot.name, body, () => {
      store.select(chat);
      // The page can't bring up its window where that is minimised.
      store.host.quickOpen(chat).catch(() => {});
    });
  });
}
