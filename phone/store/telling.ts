import { ask } from "../../src/renderer/app/chats/ask.ts";
import type { ChatLine } from "../../src/renderer/app/model/lines.ts";
import { gidOf, isRoom, roomKey } from "../../src/renderer/app/model/rooms.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import {
  mineOf,
  put,
  reactionKey,
  remember,
  withMine,
} from "../../src/renderer/app/surroundings/reactions.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import { kickoffMessage, reactionMessage } from "../model/messages.ts";
import type { Chats } from "./chats.ts";
import { type Core, fault, post, setOut } from "./core.ts";
import type { Runs } from "./runs.ts";

const longestReaction = 120_000;

/** What Bots are told beside the person's words. */
export function createTelling(core: Core & Chats & Runs) {
  const { uuid } = core;
  return {
    async kickoff(bot: string, facts: { role?: string; connected: readonly string[] }): Promise<void> {
      const end = core.begin(bot);
      try {
        const message = kickoffMessage(facts);
        await post(core, bot, { sessionKey: keyOf(bot), agentId: bot, message, idempotencyKey: uuid() });
      } catch (error) {
        end();
        throw error;
      }
    },

    /** Puts the person's emoji on a Bot's line, and tells the Bot of a new one. */
    async react(chat: string, line: ChatLine, emoji?: string): Promise<void> {
      const key = reactionKey(chat, line.id);
      const before = mineOf(key, line.role === "bot" ? line.reaction : undefined);
      put(key, withMine([], emoji), emoji !== undefined);
      if (emoji) remember(emoji);
      const speaker = "speaker" in line ? line.speaker : undefined;
      const agentId = isRoom(chat) ? speaker : chat;
      if (emoji === before || agentId === undefined) return;
      const sessionKey = isRoom(chat) ? roomKey(agentId, gidOf(chat)) : keyOf(chat);
      const id = isRoom(chat) ? line.id.slice(agentId.length + 1) : line.id;
      // For the person's other devices; an emoji that was not there need not go.
      const about = { sessionKey, agentId, messageId: id };
      const set = async () => {
        if (before) await ask(core, "session.reactions.set", { ...about, emoji: before, remove: true });
        if (emoji) await ask(core, "session.reactions.set", { ...about, emoji });
      };
      /** The gateway has the one before, and shows that later. */
      const undo = () => void (mineOf(key) === emoji && put(key, withMine([], before)));
      const share = () => setOut(core).then(set, undo);
      if (!emoji) return share();
      const message = reactionMessage(emoji, id, "text" in line ? line.text : "");
      const end = core.begin(chat, speaker);
      try {
        const tell = async () => {
          await post(core, chat, { sessionKey, agentId, message, idempotencyKey: uuid() });
          void share();
        };
        if (!isRoom(chat)) return await tell();
        await core.replyTo(chat, sessionKey, longestReaction, tell);
        end();
        await core.load(chat);
      } catch (error) {
        end();
        undo();
        fault(core, chat, messageOf(error));
      }
    },
  };
}
