import { faultOf, reasonOf, silenceOf } from "../../src/renderer/app/model/faults.ts";
import { parseRoomKey, roomId } from "../../src/renderer/app/model/rooms.ts";
import { idOf, keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { plain } from "../../src/renderer/app/model/text.ts";
import { route } from "../../src/renderer/app/route.ts";
import { cut, record, text } from "../../src/shared/read.ts";
import type { GatewayEvent } from "../../src/shared/records.ts";
import { follow } from "../model/turn.ts";
import type { Chats } from "./chats.ts";
import { type Core, fault, freshTurn, isBusy, looksAt, setTurn, tellUnanswered } from "./core.ts";
import type { Listing } from "./listing.ts";
import { returnedIn } from "./state.ts";

/** So often the gateway is asked about replies whose end may have got lost. */
const checkMs = 60_000;
/** So long after a stop the gateway may take to tell of it. */
const stopMs = 4000;

const ends = new Set<unknown>(["final", "aborted", "error"]);

/** Replies in progress, whoever asked for them. */
export function createRuns(core: Core & Chats & Listing) {
  const { clock, runs, view, snapshot } = core;
  /** Session key of a room's member to whom its next reply's end is told. */
  const waiting = new Map<string, (stopped?: boolean) => void>();

  /** Tells the person of a reply that ended while they look elsewhere. */
  function announce(chat: string, problem: string): void {
    const { bots, prefs, lines } = snapshot();
    const bot = bots.find(({ id }) => id === chat);
    if (!bot || !prefs.notify || view.focused() || view.mayNotify() !== "granted") return;
    const last = lines[chat]?.findLast((line) => line.role === "bot");
    const body = problem ? `没做完：${problem}` : cut(plain(last?.text ?? ""), 120);
    if (body) view.notify(bot.name, body, () => route(`halvexbot://bot?id=${encodeURIComponent(chat)}`));
  }

  /** The reply stays on screen until the transcript shows it. */
  async function finish(chat: string, problem: string, ended: string): Promise<void> {
    const key = keyOf(chat);
    const turn = snapshot().live[key];
    const goesOn = ended !== "" && (turn?.runId ?? ended) !== ended;
    const read = await core.load(chat);
    const now = snapshot().live[key];
    if (read && !goesOn) core.echo(chat);
    if (goesOn) clock.after(stopMs, () => core.load(chat));
    else if (now && now.startedAt === turn?.startedAt)
      // Its words would be nowhere: it goes once the chat can be read.
      setTurn(core, chat, read ? undefined : { ...now, runId: now.runId || ended || key });
    // Why words stand in the composer again is told as long as they do.
    if (problem || !returnedIn(snapshot(), chat)) fault(core, chat, problem);
    core.show(chat);
    // The last words of an old transcript are no news.
    if (read || problem) announce(chat, problem);
  }

  const check = () => {
    for (const { id } of snapshot().bots) if (isBusy(core, id)) void core.load(id);
  };
  const checkAlways = () => {
    check();
    clock.after(checkMs, checkAlways);
  };
  clock.after(checkMs, checkAlways);

  return {
    /** The link is back: of replies that ended meanwhile nothing more is told. */
    catchUp: () => void clock.after(stopMs, check),

    /**
     * Asks a room's member, and completes with the end of their next reply, or when it has taken too long. Answers
     * whether somebody has stopped it.
     */
    async replyTo(
      chat: string,
      sessionKey: string,
      longest: number,
      ask: () => Promise<void>,
    ): Promise<boolean> {
      let end: (stopped?: boolean) => void = () => {};
      const ended = new Promise<boolean>((done) => {
        end = (stopped = false) => done(stopped);
      });
      const cancel = clock.after(longest, () => end());
      // Of an end that was not heard the chat's transcript tells.
      const leave = core.subscribe(() => !isBusy(core, chat) && end());
      waiting.set(sessionKey, end);
      try {
        await ask();
        return await ended;
      } finally {
        cancel();
        leave();
        if (waiting.get(sessionKey) === end) waiting.delete(sessionKey);
      }
    },

    /** The person has stopped that session's reply: nobody waits for it any more, whatever the gateway tells. */
    stopped(chat: string, sessionKey: string): void {
      waiting.get(sessionKey)?.();
      const turn = snapshot().live[keyOf(chat)];
      clock.after(stopMs, async () => {
        await core.load(chat);
        if (turn && snapshot().live[keyOf(chat)]?.startedAt === turn.startedAt) setTurn(core, chat);
      });
    },

    handle(event: GatewayEvent["event"], payload: unknown): void {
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
        const reason = data.state === "error" ? reasonOf(faultOf(data)) : "";
        const who = seat && snapshot().bots.find(({ id }) => id === seat.member)?.name;
        const problem = reason && who ? silenceOf(who, reason, snapshot().faults[chat]) : reason;
        // What one member of a room answers says nothing of the others.
        if (problem ? !looksAt(core, chat) : !seat) tellUnanswered(core, chat, problem);
        const wait = waiting.get(key);
        waiting.delete(key);
        wait?.(data.state === "aborted");
        if (!wait) void finish(chat, problem, runId);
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
