import { record } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { refusalOf } from "../model/faults.ts";
import type { ChatLine } from "../model/lines.ts";
import { reactionMessage } from "../model/notices.ts";
import { gidOf, isRoom, roomKey } from "../model/rooms.ts";
import { idOf, isThreadKey, keyOf } from "../model/session-keys.ts";
import {
  mineOf,
  put,
  type ReactionSummary,
  reactionKey,
  remember,
  summaries,
  summariesOf,
  withMine,
} from "../surroundings/reactions.ts";
import type { History, Reacting, Rooms, Runs, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createNewest } from "./newest.ts";
import { post } from "./post.ts";
import { followReply } from "./replies.ts";

const longestReply = 120_000;
const missed = "表情没点上";

/** A message as the gateway knows it. */
interface Target {
  agentId: string;
  sessionKey: string;
  messageId: string;
}

/** In a room a line belongs to its speaker; a thread is a session itself. */
function targetOf(chat: string, line: ChatLine): Target | undefined {
  if (isThreadKey(chat)) return { agentId: idOf(chat) ?? "", sessionKey: chat, messageId: line.id };
  if (!isRoom(chat)) return { agentId: chat, sessionKey: keyOf(chat), messageId: line.id };
  const speaker = "speaker" in line ? line.speaker : undefined;
  if (!speaker) return undefined;
  return {
    agentId: speaker,
    sessionKey: roomKey(speaker, gidOf(chat)),
    messageId: line.id.startsWith(`${speaker}-`) ? line.id.slice(speaker.length + 1) : line.id,
  };
}

export function createReacting(store: Core & Typing & History & Runs & Rooms): Reacting {
  const { host } = store;
  const begin = createNewest();
  /** A line's changes reach the gateway one after another. */
  const changes = new Map<string, Promise<boolean>>();

  /** True once the gateway holds this emoji in place of the old one. */
  async function change(
    chat: string,
    key: string,
    { agentId, sessionKey, messageId }: Target,
    old?: string,
    emoji?: string,
  ): Promise<boolean> {
    const before = summaries(key);
    const newest = begin(key);
    if (store.snapshot().faults[chat]?.startsWith(missed)) store.fault(chat, "");
    put(key, withMine(before, emoji), emoji !== undefined);
    let held: ReactionSummary[] | undefined;
    const set = async (emoji: string, more = {}) => {
      const params = { sessionKey, agentId, messageId, emoji, ...more };
      const { reactions } = record(await host.call("session.reactions.set", params));
      if (Array.isArray(reactions)) held = summariesOf(reactions);
    };
    await changes.get(key);
    try {
      if (old) await set(old, { remove: true });
      if (emoji) await set(emoji);
      if (held && newest()) put(key, held);
      return newest();
    } catch (error) {
      if (newest()) put(key, held ?? before);
      store.fault(chat, [missed, refusalOf(messageOf(error))].filter(Boolean).join("："));
      return false;
    }
  }

  const letter = ({ agentId, sessionKey }: Target, message: string) => ({
    sessionKey,
    agentId,
    message,
    idempotencyKey: store.uuid(),
  });

  async function tellBot(chat: string, target: Target, message: string): Promise<void> {
    const { sessionKey } = target;
    const begins = !store.snapshot().live[sessionKey];
    const end = store.begin(sessionKey);
    try {
      const runId = await post(store, letter(target, message));
      if (begins) store.claim(sessionKey, runId);
    } catch (error) {
      end();
      store.fault(chat, messageOf(error));
    }
  }

  async function tellMember(room: string, target: Target, message: string): Promise<void> {
    const reply = followReply(store, room, target.agentId);
    try {
      await post(store, letter(target, message));
      await reply.comes(longestReply);
    } catch (error) {
      store.fault(room, messageOf(error));
    }
    reply.leave();
    await store.pull(room);
  }

  return {
    async react(chat, line, emoji) {
      const target = targetOf(chat, line);
      const key = reactionKey(chat, line.id);
      const old = mineOf(key, line.role === "bot" ? line.reaction : undefined);
      if (!target || old === emoji) return;
      if (emoji) remember(emoji);
      const changed = change(chat, key, target, old, emoji);
      changes.set(key, changed);
      if (!(await changed) || !emoji) return;
      const message = reactionMessage(emoji, target.messageId, "text" in line ? line.text : "");
      await (isRoom(chat) ? tellMember : tellBot)(chat, target, message);
    },
  };
}
