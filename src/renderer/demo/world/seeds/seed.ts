/*
 * Puts the whole demo together: the room's sessions first, then one main session for each Bot, all
 * in one map under their keys. Each Bot's usual chat is joined with what the scene adds before it
 * goes into its session. The same `now` is passed to every part, so their times fit together.
 */
import { brandLook, greeting, type Look, lookToAvatar } from "../../../app/model/looks.ts";
import type { Message } from "../message.ts";
import type { Bot } from "../realm.ts";
import { append, mainKey, newSession, type Session } from "../sessions.ts";
import { aboutFile } from "./about.ts";
import { bot } from "./build.ts";
import { digestChat } from "./digest-chat.ts";
import { galleryChat } from "./gallery-chat.ts";
import { mainChat } from "./main-chat.ts";
import { minute, names } from "./names.ts";
import { seedRooms } from "./room.ts";
import { sceneMessages } from "./scenes.ts";

interface SeededBot {
  id: string;
  name: string;
  look: Look;
  /**
   * An empty text means that the Bot gets no AGENTS.md.
   */
  about: string;
  chat(now: number): Message[];
}

/**
 * Kept apart from the list because the empty scene uses it alone.
 */
const analyst: SeededBot = {
  id: "analyst",
  name: names.analyst,
  look: { shape: "hex", color: "mint" },
  about: "",
  chat: (now) => [bot(now - 10 * minute, greeting(names.analyst))],
};

const seededBots: SeededBot[] = [
  {
    id: "main",
    name: names.main,
    look: brandLook,
    about: "帮我管日程、查资料、盯着几个网站有没有更新。",
    chat: mainChat,
  },
  analyst,
  {
    id: "digest",
    name: names.digest,
    look: { shape: "drop", color: "coral" },
    about: "每天早上给我一份行业新闻摘要。",
    chat: digestChat,
  },
  {
    id: "gallery",
    name: names.gallery,
    look: { shape: "gem", color: "violet" },
    about: "演示里把每种卡片都摆一遍，方便看样子、提意见。",
    chat: galleryChat,
  },
];

/** The Bots of a scene with their chats, and the room. */
export function seed(scene: string, now: number): { bots: Bot[]; sessions: Map<string, Session> } {
  const sessions = seedRooms(now);
  // The empty scene recasts the analyst under the id main, which leaves one Bot whose chat is just
  // a greeting. The room is seeded all the same.
  const cast = scene === "empty" ? [{ ...analyst, id: "main" }] : seededBots;
  const more = sceneMessages(scene, now);
  const bots = cast.map(({ id, name, look, about, chat }): Bot => {
    const messages = together(chat(now), more[id] ?? []);
    // The session counts as updated at its last message, or at `now` if that one has no time.
    const session = newSession(mainKey(id), messages.at(-1)?.timestamp ?? now);
    append(session, ...messages);
    sessions.set(session.key, session);
    return {
      id,
      name,
      avatar: lookToAvatar(look),
      files: new Map(about ? [["AGENTS.md", aboutFile(about)]] : []),
    };
  });
  return { bots, sessions };
}

/** Puts a stretch of messages where its time falls. */
function together(chat: Message[], more: Message[]): Message[] {
  const at = more[0]?.timestamp ?? 0;
  // The stretch goes in whole before the first message later than its start; messages without a
  // time are passed over. Scenes from the last minutes find none later and go to the end.
  const later = chat.findIndex(({ timestamp }) => timestamp !== undefined && timestamp > at);
  const place = later < 0 || more.length === 0 ? chat.length : later;
  return [...chat.slice(0, place), ...more, ...chat.slice(place)];
}
