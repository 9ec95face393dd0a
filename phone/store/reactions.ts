import { askReactions } from "../../src/renderer/app/chats/reactions.ts";
import { parseRoomKey, roomId } from "../../src/renderer/app/model/rooms.ts";
import { idOf, keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { put, putChat, reactionKey, summariesOf } from "../../src/renderer/app/surroundings/reactions.ts";
import { record, string } from "../../src/shared/read.ts";
import type { Core } from "./core.ts";

/** The line that shows a message of that session. */
function lineOf(sessionKey: string, message: string): string {
  const seat = parseRoomKey(sessionKey);
  return seat ? `${seat.member}-${message}` : message;
}

/** The emojis on messages, which the gateway keeps for all of the person's devices. */
export function createReactions(core: Core) {
  /** The chats whose emojis were read since the link is there: of later ones the gateway tells. */
  let read = { link: core.snapshot().link, chats: new Set<string>() };

  return {
    async loadReactions(chat: string, sessions: readonly string[]): Promise<void> {
      const { link } = core.snapshot();
      if (read.link !== link) read = { link, chats: new Set() };
      const { chats } = read;
      if (chats.has(chat)) return;
      chats.add(chat);
      const told = await Promise.all(
        sessions.map(async (key) => {
          const messages = await askReactions(core, key, idOf(key) ?? "");
          return messages && Object.entries(messages).map(([id, all]) => [lineOf(key, id), all]);
        }),
      );
      const known = told.flatMap((lines) => lines ?? []);
      if (told.includes(undefined)) chats.delete(chat);
      else if (read.chats === chats) putChat(chat, Object.fromEntries(known));
    },

    hearReactions(payload: unknown): void {
      const { sessionKey, messageId, reactions } = record(payload);
      const [key, message] = [string(sessionKey), string(messageId)];
      const seat = parseRoomKey(key);
      const bot = idOf(key) ?? "";
      if (!message || !Array.isArray(reactions) || (!seat && key !== keyOf(bot))) return;
      const chat = seat ? roomId(seat.gid) : bot;
      put(reactionKey(chat, lineOf(key, message)), summariesOf(reactions), true);
    },
  };
}
