import { idOf, keyOf } from "../../src/renderer/app/model/keys.ts";
import { parseRoomKey, roomId } from "../../src/renderer/app/model/rooms.ts";
import { plain } from "../../src/renderer/app/model/text.ts";
import { faultOf } from "../../src/renderer/app/store/runs.ts";
import { cut, record, text } from "../../src/shared/read.ts";
import { follow } from "../model/turn.ts";
import type { Chats } from "./chats.ts";
import { type Core, fault, freshTurn, setTurn } from "./core.ts";
import type { Listing } from "./listing.ts";

const ends = new Set<unknown>(["final", "aborted", "error"]);

/** Replies in progress, whoever asked for them. */
export function createRuns(core: Core & Chats & Listing) {
  const { clock, runs, view, snapshot } = core;
  /** Session key of a room's member to whom its next reply's end is told. */
  const waiting = new Map<string, () => void>();

  /** Tells the person of a reply that ended while they look elsewhere. */
  function announce(chat: string, problem: string): void {
    const { bots, prefs, lines } = snapshot();
    const bot = bots.find(({ id }) => id === chat);
    if (!bot || !prefs.notify || view.focused() || view.mayNotify() !== "granted") return;
    const last = lines[chat]?.findLast((line) => line.role === "bot");
    const body = problem ? `没做完：${problem}` : cut(plain(last?.text ?? ""), 120);
    if (body) view.notify(bot.name, body, () => core.select(chat));
  }

  /** The reply stays on screen until the transcript shows it. */
  async function finish(chat: string, problem: string): Promise<void> {
    const key = keyOf(chat);
    const turn = snapshot().live[key];
    if (await core.load(chat)) core.echo(chat);
    if (snapshot().live[key]?.startedAt === turn?.startedAt) setTurn(core, chat);
    fault(core, chat, problem);
    core.show(chat);
    announce(chat, problem);
  }

  return {
    /** Completes with the end of that member's next reply, or when it has taken too long. */
    replyOf: (sessionKey: string, longest: number): Promise<void> =>
      new Promise((done) => {
        waiting.set(sessionKey, done);
        clock.after(longest, done);
      }),

    handle(event: string, payload: unknown): void {
      const data = record(payload);
      const runId = text(data.runId);
      const key = text(data.sessionKey) || runs.get(runId);
      if (!key) return;
      if (runId) runs.set(runId, key);
      const seat = parseRoomKey(key);
      const chat = seat ? roomId(seat.gid) : (idOf(key) ?? "");
      if ((!seat && key !== keyOf(chat)) || !snapshot().bots.some(({ id }) => id === chat)) return;

      if (event === "chat" && ends.has(data.state)) {
        runs.delete(runId);
        const problem = data.state === "error" ? faultOf(data) : "";
        const wait = waiting.get(key);
        waiting.delete(key);
        wait?.();
        if (!wait) void finish(chat, problem);
        else if (problem) fault(core, chat, problem);
        return;
      }
      const turn = snapshot().live[keyOf(chat)];
      const spoke = seat && turn?.speaker !== seat.member ? undefined : turn;
      const next = follow(keyOf(chat), spoke, event, data, clock.now());
      if (!next || next === spoke) return;
      const words = next.steps === spoke?.steps && spoke.text !== "";
      setTurn(core, chat, seat ? { ...next, speaker: seat.member } : next, words);
      // Another device asked: what it said is to stand above the answer.
      if (!turn) void core.load(chat);
    },

    /** Shows that a chat is at work; the answer takes that back. */
    begin(chat: string, speaker?: string): () => void {
      const turn = freshTurn(core, chat, speaker);
      setTurn(core, chat, turn);
      return () => {
        if (snapshot().live[keyOf(chat)]?.startedAt === turn.startedAt) setTurn(core, chat);
      };
    },
  };
}

export type Runs = ReturnType<typeof createRuns>;
