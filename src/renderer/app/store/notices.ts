import { cut } from "../../../shared/read.ts";
import { reasonOf } from "../model/faults.ts";
import type { ChatLine } from "../model/lines.ts";
import { countsAsUnread } from "../model/roles.ts";
import { keyOf } from "../model/session-keys.ts";
import { unread } from "../model/status.ts";
import { wordsOf } from "../model/telling.ts";
import type { Navigation, Sync, Threads } from "./concerns.ts";
import type { Core, News } from "./core.ts";

/** By then it was read, wherever the person looks on. */
const heardAfter = 1000;

/** Tells the person by desktop notices of replies that end while they look elsewhere. */
export function announceReplies(store: Core & Navigation & Sync & Threads): void {
  const { view, clock } = store;
  /** By session: the last line that a notice told. */
  const announced = new Map<string, string>();
  let asked = false;

  /** The last that was said, unless the person has seen it. */
  function newsOf({ chat, thread }: News["ended"]): ChatLine | undefined {
    const { lines, seen, threadLines, threadNews } = store.snapshot();
    const all = thread === undefined ? lines[chat] : threadLines[thread];
    const unseen = thread === undefined ? unread(all, seen[chat]) > 0 : threadNews[thread] !== undefined;
    // A run may end without a word.
    const last = unseen ? all?.findLast(countsAsUnread) : undefined;
    return last?.id === announced.get(thread ?? keyOf(chat)) ? undefined : last;
  }

  function announce(news: News["ended"]): void {
    const { chat, thread, fault } = news;
    const bot = store.snapshot().bots.find(({ id }) => id === chat);
    if (!bot || view.focused()) return;
    const last = newsOf(news);
    const body = fault ? `没做完：${reasonOf(fault)}` : last ? cut(wordsOf(last), 120) : "";
    if (!body) return;
    if (last) announced.set(thread ?? keyOf(chat), last.id);
    view.notify(bot.name, body, async () => {
      store.select(chat);
      // The page can't bring up its window where that is minimised.
      await store.host.quickOpen(chat).catch(() => {});
      // A small window has been led to the chat alone.
      if (thread !== undefined) store.openThread(thread);
    });
  }

  store.on("ended", (news) => {
    if (store.quiet || !store.snapshot().prefs.notify || view.mayNotify() !== "granted") return;
    if (!view.focused()) {
      clock.after(heardAfter, async () => {
        await store.syncChats();
        announce(news);
      });
      return;
    }
    // A Mac itself asks the person too, at the first notice at the latest, which is lost with that.
    if (!asked) view.askToNotify();
    asked = true;
  });
}
