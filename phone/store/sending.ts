import type { Quote } from "../../src/renderer/app/chats/drafts.ts";
import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { mentionFinder } from "../../src/renderer/app/model/draft.ts";
import type { ChatLine, UserLine } from "../../src/renderer/app/model/lines.ts";
import { gidOf, isRoom, type Room, roomKey } from "../../src/renderer/app/model/rooms.ts";
import { equal } from "../../src/renderer/app/model/same.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { quoteOf, sendable } from "../../src/renderer/app/model/text.ts";
import {
  mineOf,
  put,
  reactionKey,
  remember,
  withMine,
} from "../../src/renderer/app/surroundings/reactions.ts";
import { remember as rememberSent } from "../../src/renderer/app/surroundings/sent.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import { envelope, kickoffMessage, reactionMessage } from "../model/messages.ts";
import type { Chats } from "./chats.ts";
import { type Core, fault, post, setTurn } from "./core.ts";
import type { Listing } from "./listing.ts";
import type { Runs } from "./runs.ts";
import { dropLetter, keepLetter, letters } from "./unsent.ts";

const longest = { reply: 300_000, reaction: 120_000 };
const everyone = "@所有人";

export interface SendExtra {
  quote?: Quote;
  mentions?: readonly { id: string; name: string }[];
  attachments?: readonly Attachment[];
}

/** What failed on its way and stands in the composer again, though the gateway may have it. */
interface Doubt {
  nonce: string;
  letter: { text: string; attachments: readonly Attachment[]; quote?: Quote };
  problem: string;
}

const paragraphs = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join("\n");

/** The road of the person's words to a Bot, or to one member of a room after the other. */
export function createSending(core: Core & Chats & Listing & Runs) {
  const { host, clock, uuid, snapshot, patch } = core;
  /** Rooms whose person wants no more answers. */
  const halted = new Set<string>();
  /** Room chat id to the member who answers now. */
  const speaking = new Map<string, string>();
  /** By Bot. */
  const doubts = new Map<string, Doubt>();
  const resolve = () => {
    const { lines, loaded } = snapshot();
    for (const [bot, doubt] of doubts)
      if (loaded[bot] && lines[bot]?.some((line) => line.role === "user" && line.nonce === doubt.nonce)) {
        forgetDoubt(bot);
        takeBack(bot, doubt);
      }
  };
  core.subscribe(resolve);

  function forgetDoubt(bot: string): void {
    doubts.delete(bot);
    dropLetter(core, bot);
  }

  /** A Bot that is not listed has none, not even one called "constructor". */
  const names = (): Record<string, string> => {
    const all = Object.fromEntries(
      snapshot().bots.flatMap(({ id, name, room }) => (room ? [] : [[id, name]])),
    );
    return Object.setPrototypeOf(all, null);
  };

  /** Nothing that was written is lost: it stands in the composer again, above what was written since. */
  function giveBack(chat: string, text: string, { quote, attachments = [] }: SendExtra): void {
    patch(({ drafts, replying, files }) => ({
      drafts: { ...drafts, [chat]: [text, drafts[chat]].filter((part) => part?.trim()).join("\n\n") },
      replying: { ...replying, [chat]: replying[chat] ?? quote },
      files: { ...files, [chat]: [...attachments, ...(files[chat] ?? [])] },
    }));
  }

  /** The composer of that chat begins with these words. */
  const holds = (chat: string, text: string): boolean =>
    `${snapshot().drafts[chat] ?? ""}\n\n`.startsWith(`${text}\n\n`);

  // The page before this one ended while they were on their way.
  for (const [chat, letter] of letters(core)) {
    const { nonce, text, quote } = letter;
    if (!letter.back && !holds(chat, text)) giveBack(chat, text, { quote });
    if (isRoom(chat)) dropLetter(core, chat);
    else {
      doubts.set(chat, { nonce, letter: { text, attachments: [], quote }, problem: "" });
      keepLetter(core, chat, { ...letter, back: true });
    }
  }

  /** It had arrived after all: whoever found it in the composer would send it twice. */
  function takeBack(chat: string, { letter, problem }: Doubt): void {
    const { text, attachments, quote } = letter;
    const stands = holds(chat, text);
    patch(({ drafts, replying, files, faults }) => {
      const draft = drafts[chat] ?? "";
      const others = files[chat]?.filter((file) => !attachments.includes(file)) ?? [];
      return {
        ...(stands && {
          drafts: { ...drafts, [chat]: draft.slice(text.length).trimStart() },
        }),
        files: { ...files, [chat]: others },
        ...(quote && equal(replying[chat], quote) && { replying: { ...replying, [chat]: undefined } }),
        ...(faults[chat] === problem && { faults: { ...faults, [chat]: "" } }),
      };
    });
  }

  /** The person's line, from the moment they send it. */
  function write(
    chat: string,
    text: string,
    { quote, attachments = [] }: SendExtra,
    nonce = uuid(),
  ): UserLine & { nonce: string } {
    void rememberSent(nonce, { bot: chat, text, at: clock.now() }, attachments);
    keepLetter(core, chat, { nonce, text, quote });
    const line = {
      id: nonce,
      role: "user" as const,
      text,
      files: attachments.map(({ name }) => name),
      ...(quote && { quote: quoteOf(quote.text) }),
      at: clock.now(),
      nonce,
    };
    if (quote) patch(({ replying }) => ({ replying: { ...replying, [chat]: undefined } }));
    core.echo(chat, line);
    fault(core, chat, "");
    return line;
  }

  function failed(chat: string, text: string, extra: SendExtra, error: unknown): void {
    core.echo(chat);
    core.show(chat);
    giveBack(chat, text, extra);
    fault(core, chat, messageOf(error));
  }

  async function sendBot(bot: string, text: string, extra: SendExtra): Promise<boolean> {
    const { mentions = [], attachments = [], quote } = extra;
    const named = mentionFinder(mentions)(text).filter((part) => typeof part !== "string");
    const others = mentions.filter((one) => one.id !== bot && named.includes(one));
    const doubt = doubts.get(bot);
    forgetDoubt(bot);
    const said = { text, attachments, quote };
    const again = doubt && equal(said, doubt.letter);
    // A card may say again what still stands in the composer.
    if (again) takeBack(bot, doubt);
    // Under the same key it arrives only once.
    const line = write(bot, text, extra, again ? doubt.nonce : undefined);
    const end = core.begin(bot);
    try {
      const message = paragraphs(
        line.quote && `[回复：${line.quote}]`,
        text,
        others.length > 0 && `[mentions: ${others.map(({ id, name }) => `${name}=${id}`).join(", ")}]`,
      );
      const letter = { sessionKey: keyOf(bot), agentId: bot, message, idempotencyKey: line.nonce };
      await post(core, bot, letter, attachments);
      dropLetter(core, bot);
      return true;
    } catch (error) {
      end();
      failed(bot, text, extra, error);
      doubts.set(bot, { nonce: line.nonce, letter: said, problem: messageOf(error) });
      keepLetter(core, bot, { nonce: line.nonce, text, quote, back: true });
      resolve();
      return false;
    }
  }

  /** Whom a message in a room is for, in the room's order. */
  function addressed({ members }: Room, text: string): string[] {
    const found = mentionFinder(members.map((id) => ({ id, name: names()[id] ?? id })))(text);
    const named = members.filter((id) => found.some((part) => typeof part !== "string" && part.id === id));
    return text.includes(everyone) || named.length === 0 ? members : named;
  }

  /** What was said since that member last spoke. */
  function contextOf(chat: string, member: string, asked: UserLine) {
    const lines = snapshot().lines[chat] ?? [];
    const since = lines.slice(
      lines.findLastIndex((line) => line.role === "bot" && line.speaker === member) + 1,
    );
    return since.flatMap((line: ChatLine) => {
      if (line.role === "user") return line.text === asked.text ? [] : [{ who: "用户", text: line.text }];
      return line.role === "bot" ? [{ who: names()[line.speaker ?? ""] ?? "某个 Bot", text: line.text }] : [];
    });
  }

  async function sendRoom(chat: string, text: string, extra: SendExtra): Promise<boolean> {
    const room = core.rooms.get(gidOf(chat));
    if (!room || extra.attachments?.length) {
      giveBack(chat, text, extra);
      const problem = room ? "群里暂时发不了附件，单独发给某个 Bot 吧" : "这个群聊不在了，没有发出去";
      fault(core, chat, problem);
      return false;
    }
    const line = write(chat, text, extra);
    halted.delete(chat);
    const { gateway } = core.work;
    let taken = false;
    try {
      for (const member of addressed(room, text)) {
        if (halted.has(chat) || core.work.gateway !== gateway) break;
        speaking.set(chat, member);
        core.begin(chat, member);
        const sessionKey = roomKey(member, room.gid);
        const letter = envelope({
          text,
          room,
          me: member,
          names: names(),
          context: contextOf(chat, member, line),
        });
        await core.replyTo(chat, sessionKey, longest.reply, async () => {
          await post(core, chat, {
            sessionKey,
            agentId: member,
            message: paragraphs(line.quote && `[回复：${line.quote}]`, letter),
            idempotencyKey: `${line.nonce}-${member}`,
          });
          taken = true;
          dropLetter(core, chat);
        });
        await core.load(chat);
      }
    } catch (error) {
      // Whom the message reached has answered; to write it again would ask them twice.
      if (taken) fault(core, chat, messageOf(error));
      else failed(chat, text, extra, error);
      dropLetter(core, chat);
    }
    speaking.delete(chat);
    setTurn(core, chat);
    if (await core.load(chat)) core.echo(chat);
    core.show(chat);
    return taken;
  }

  return {
    names,
    room: (chat: string) => core.rooms.get(gidOf(chat)),

    /** Heard by `useDraft` alone: each key brings one, and the list shows them once the chat is left. */
    draft: (chat: string, text: string) =>
      patch(({ drafts }) => ({ drafts: { ...drafts, [chat]: text } }), true),
    reply: (chat: string, line?: Quote) =>
      patch(({ replying }) => ({ replying: { ...replying, [chat]: line } })),
    /** The files that wait in the chat's composer. */
    attach: (chat: string, next: (files: readonly Attachment[]) => readonly Attachment[]) =>
      patch(({ files }) => ({ files: { ...files, [chat]: next(files[chat] ?? []) } })),

    /** Whether it was sent; what was not stands in the composer again, and the chat says why. */
    async send(chat: string, typed: string, extra: SendExtra = {}): Promise<boolean> {
      const text = sendable(typed);
      if (text === "" && !extra.attachments?.length) return false;
      return (isRoom(chat) ? sendRoom : sendBot)(chat, text, extra);
    },

    async stop(chat: string): Promise<void> {
      const member = speaking.get(chat);
      if (isRoom(chat)) halted.add(chat);
      const agentId = isRoom(chat) ? member : chat;
      if (agentId === undefined) return;
      const sessionKey = isRoom(chat) ? roomKey(agentId, gidOf(chat)) : keyOf(chat);
      try {
        await host.call("chat.abort", { sessionKey, agentId, userInitiated: true });
        core.stopped(chat, sessionKey);
      } catch (error) {
        if (isRoom(chat)) core.stopped(chat, sessionKey);
        else fault(core, chat, `没能停下来：${messageOf(error)}`);
      }
    },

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
      if (!emoji || emoji === before || agentId === undefined) return;
      const sessionKey = isRoom(chat) ? roomKey(agentId, gidOf(chat)) : keyOf(chat);
      const id = isRoom(chat) ? line.id.slice(agentId.length + 1) : line.id;
      const message = reactionMessage(emoji, id, "text" in line ? line.text : "");
      const end = core.begin(chat, speaker);
      try {
        const tell = () => post(core, chat, { sessionKey, agentId, message, idempotencyKey: uuid() });
        if (!isRoom(chat)) return await tell();
        await core.replyTo(chat, sessionKey, longest.reaction, tell);
        end();
        await core.load(chat);
      } catch (error) {
        end();
        fault(core, chat, messageOf(error));
      }
    },
  };
}
