import { pagesOf } from "../chats/transcript-pages.ts";
import { parseHistory } from "../model/history.ts";
import type { ChatLine } from "../model/lines.ts";
import { gidOf, isRoom, roomKey } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { undeleted } from "../model/status.ts";
import { dayKey } from "../model/time.ts";
import type { Core } from "./core.ts";
import type { WholeTalks } from "./ops.ts";
import { transcriptText } from "./transcript-text.ts";

const dayPages = { most: 40, limits: { limit: 1000, maxChars: 4000, toolResultMaxChars: 1 } };
const exportPages = { most: 30, limits: { limit: 200, maxChars: 40_000, toolResultMaxChars: 200 } };

export function createWholeTalks(store: Core): WholeTalks {
  const { clock } = store;
  return {
    async talkDays(bot) {
      const found = new Set<string>();
      const add = (lines: readonly ChatLine[] = []) => {
        for (const { role, at } of lines) {
          if ((role === "user" || role === "bot") && at !== undefined) found.add(dayKey(at));
        }
      };
      let problem: unknown;
      const read = async (session: string) => {
        let pages = 0;
        for await (const { messages } of pagesOf(store, session, dayPages.limits)) {
          const lines = parseHistory(bot, messages, false, clock.now());
          add(undeleted(lines, store.snapshot().hiddenLines[bot]));
          if (++pages === dayPages.most) break;
        }
      };
      const room = store.work.rooms.get(gidOf(bot));
      const sessions = room ? room.members.map((member) => roomKey(member, room.gid)) : [keyOf(bot)];
      await Promise.all(isRoom(bot) && !room ? [] : sessions.map(read)).catch((error: unknown) => {
        problem = error;
      });
      const { lines, hiddenLines } = store.snapshot();
      add(undeleted(lines[bot], hiddenLines[bot]));
      if (problem && found.size === 0) throw problem;
      return found;
    },

    async transcript(bot) {
      if (isRoom(bot)) throw new Error("群聊还不能导出");
      const pages: (readonly unknown[])[] = [];
      let partial = false;
      for await (const { messages, more } of pagesOf(store, keyOf(bot), exportPages.limits)) {
        pages.unshift(messages);
        partial = more;
        if (pages.length === exportPages.most) break;
      }
      const { bots, threads, hiddenLines } = store.snapshot();
      const now = clock.now();
      return transcriptText({
        bot,
        name: bots.find(({ id }) => id === bot)?.name,
        lines: undeleted(parseHistory(bot, pages.flat(), false, now), hiddenLines[bot]),
        threads: Object.values(threads).filter(
          (thread) => thread.bot === bot && !thread.room && !thread.closed,
        ),
        partial,
        now,
      });
    },
  };
}
