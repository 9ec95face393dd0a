import { mentionFinder } from "../../src/renderer/app/model/draft.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { sendable } from "../../src/renderer/app/model/text.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import type { Chats } from "./chats.ts";
import type { Composers, SendExtra } from "./composers.ts";
import { type Core, fault, post, setOut } from "./core.ts";
import type { RoomSending } from "./room-sending.ts";
import type { Runs } from "./runs.ts";

const paragraphs = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join("\n");

/** The road of the person's words to a Bot. */
export function createSending(core: Core & Chats & Runs & Composers & RoomSending) {
  async function sendBot(bot: string, text: string, extra: SendExtra): Promise<boolean> {
    const { attachments = [] } = extra;
    // The draft may call them by the name that they had when it was begun.
    const mentions = [...(extra.mentions ?? []), ...core.formerNames()];
    const named = mentionFinder(mentions)(text).flatMap((part) =>
      typeof part === "string" ? [] : part.name,
    );
    // Two Bots may have the same name.
    const others = mentions.filter(({ id, name }) => id !== bot && named.includes(name));
    const { gateway } = core.work;
    let departure = core.depart(bot, text, extra);
    const end = core.begin(bot);
    try {
      if (departure.before) {
        await setOut(core);
        departure = await core.withoutSaid(bot, departure);
        if (core.work.gateway !== gateway) return false;
      }
      const { line, letter } = departure;
      const message = paragraphs(
        line.quote && `[回复：${line.quote}]`,
        line.text,
        others.length > 0 && `[mentions: ${others.map(({ id, name }) => `${name}=${id}`).join(", ")}]`,
      );
      const sent = { sessionKey: keyOf(bot), agentId: bot, message, idempotencyKey: line.nonce };
      await post(
        core,
        bot,
        sent,
        attachments.filter(({ id }) => letter.files.includes(id)),
      );
      if (core.work.gateway !== gateway) return true;
      core.arrive(bot);
      return true;
    } catch (error) {
      if (core.work.gateway !== gateway) return false;
      end();
      core.comeBack(bot, departure, error);
      return false;
    }
  }

  return {
    /** Whether it was sent; what was not stands in the composer again, and the chat says why. */
    async send(chat: string, typed: string, extra: SendExtra = {}): Promise<boolean> {
      const text = sendable(typed);
      if (text === "" && !extra.attachments?.length) return false;
      return (isRoom(chat) ? core.sendRoom : sendBot)(chat, text, extra);
    },

    async stop(chat: string): Promise<void> {
      if (isRoom(chat)) return core.stopRoom(chat);
      const sessionKey = keyOf(chat);
      try {
        await core.host.call("chat.abort", { sessionKey, agentId: chat, userInitiated: true });
        core.stopped(chat, sessionKey);
      } catch (error) {
        fault(core, chat, `没能停下来：${messageOf(error)}`);
      }
    },
  };
}
