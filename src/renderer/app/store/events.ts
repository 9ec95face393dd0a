/*
 * Sorts the gateway's events and hands each to the concern it touches. Settled approvals, identity
 * changes and session changes are dealt with first; whatever remains needs a session key, named in
 * the event or found through its run. That key then decides the way: a room, a thread, or the main
 * chat of a listed Bot. On the way, handle notes in the shared work which runs belong to which
 * session and when each was last heard of, and later events rely on that.
 */
import { type Raw, record, string, texts } from "../../../shared/read.ts";
import type { Approval, GatewayEvent } from "../../../shared/records.ts";
import { lateForm } from "../model/approvals.ts";
import type { Bot } from "../model/bots.ts";
import { faultOf } from "../model/faults.ts";
import { parseRoomKey, roomId } from "../model/rooms.ts";
import { idOf, isThreadKey, keyOf } from "../model/session-keys.ts";
import {
  mergeSummaries,
  put,
  type ReactionSummary,
  reactionKey,
  summaries,
  summariesOf,
} from "../surroundings/reactions.ts";
import type { Approvals, Events, History, Listing, Runs, Threads, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { replyEnded } from "./replies.ts";
import { changesRoom } from "./runs.ts";
import { tellSilence } from "./silence.ts";
import { tellAway } from "./told.ts";

type Seat = NonNullable<ReturnType<typeof parseRoomKey>>;

/**
 * Turns an empty string into undefined, so that a fallback with ?? takes over for it as well.
 */
const textIn = (value: unknown): string | undefined => string(value) || undefined;

/**
 * Cards of different origin can have the same bare id. The prefix tells them apart: id 1 means
 * card "exec:1" in one event and "plugin:1" in another.
 */
const settledIds: Readonly<Record<string, string>> = {
  "exec.approval.resolved": "exec:",
  "plugin.approval.resolved": "plugin:",
  "host.approval.settled": "",
};

export function createEvents(store: Core & Typing & History & Runs & Threads & Listing & Approvals): Events {
  const { work } = store;

  /** The listed Bot whose main chat has this key. */
  function mainOf(key = ""): string | undefined {
    // The way back through keyOf rejects the Bot's other sessions: "agent:main:dashboard:…" may
    // belong to the Bot "main", but it is not its main chat.
    const id = idOf(key);
    return id !== undefined && keyOf(id) === key && isListed(id) ? id : undefined;
  }

  // Kept because nearly every event asks for it. It is built anew only when the state holds
  // another array, so the list of Bots must be replaced and never altered in place.
  let listed: { bots: readonly Bot[]; ids: Set<string> } = { bots: [], ids: new Set() };
  function isListed(id = ""): boolean {
    const { bots } = store.snapshot();
    if (bots !== listed.bots) listed = { bots, ids: new Set(bots.map((bot) => bot.id)) };
    return listed.ids.has(id);
  }

  function dropCards(gone: (card: Approval) => boolean): void {
    // The state is patched only if some card really goes, so an event about an unknown card
    // changes nothing.
    if (store.snapshot().approvals.some(gone))
      store.patch(({ approvals }) => ({ approvals: approvals.filter((card) => !gone(card)) }));
  }

  function keepForms(id: string): void {
    if (store.snapshot().approvals.some((card) => card.id === id && card.form))
      store.patch(({ approvals }) => ({
        approvals: approvals.map((card) => (card.id === id ? lateForm(card, store.clock.now()) : card)),
      }));
  }

  /** Who stops a reply says no to all that it asked: none of it can be allowed later, or on another device. */
  function refuseAll(key: string): void {
    // Goes through the cards as they stood at the start, whatever the decisions change meanwhile.
    // None of the answers is waited for.
    for (const card of store.snapshot().approvals)
      if (card.sessionKey === key) void store.decide(card, { decision: "deny" });
  }

  /** The gateway says whether a main chat runs. */
  function report(event: GatewayEvent["event"], bot: string, data: Raw): void {
    const active = data.hasActiveRun === true;
    const runs = texts(data.activeRunIds);
    // Noted before running and settle are called, so that the run ids already fit what those two
    // are told.
    work.activeRuns.set(keyOf(bot), runs);
    store.running(bot, active);
    store.settle(bot, active);
    const emptied = data.reason === "reset" || data.reason === "new";
    // Only a new message or an emptied chat is a reason to nudge here. An update that merely
    // reports the run's state is not.
    if (event === "sessions.changed" && (data.phase === "message" || emptied)) store.nudge(bot);
  }

  function sessionChanged(key: string | undefined, data: Raw): void {
    const agent = textIn(data.agentId) ?? idOf(key ?? "");
    // True only when the key is the Bot's main chat. The end of any other session must not make
    // the Bot count as deleted.
    const removed = data.reason === "delete" && key !== undefined && key === keyOf(agent ?? "");
    const seat = parseRoomKey(key ?? "");
    const changed = seat && ["create", "update", "delete"].includes(string(data.reason));
    if (removed && agent !== undefined) store.hearDeleted(agent);
    if (seat && data.reason === "delete") store.hearDeleted(roomId(seat.gid));
    // An event that names no agent counts as unlisted, and so asks for a new listing too.
    if (!isListed(agent) || removed || changed) store.relist();
    // Asked from another window or device.
    if (seat && key && data.hasActiveRun === true && !work.waiting.get(key)?.length)
      store.nudge(roomId(seat.gid));
    if (key && isThreadKey(key)) store.soonThreads();
  }

  /** In a room the person's own line stands for one message to each member. */
  function reacted(key: string, message: string, told: unknown): void {
    const next = summariesOf(told);
    const room = parseRoomKey(key);
    const chat = isThreadKey(key) ? key : mainOf(key);
    if (chat) put(reactionKey(chat, message), next, true);
    if (!room) return;
    const all = roomId(room.gid);
    // The member's transcript and the room have different line ids, and roomLines leads from one
    // to the other. Without an entry, or when the line is not in the state, the room shows nothing
    // new.
    const id = work.roomLines.get(`${key}|${message}`);
    const line = store.snapshot().lines[all]?.find((one) => one.id === id);
    if (!line) return;
    const at = reactionKey(all, line.id);
    // A report holds the reactions of one member only. If analyst and digest both gave 👍 and
    // analyst takes it back, digest's is kept from here. On a Bot's line nothing is kept, and the
    // report replaces what was there.
    const others = line.role === "user" ? without(summaries(at), `agent:${room.member}`) : [];
    put(at, mergeSummaries(others, next), true);
  }

  function roomEvent(key: string, { member, gid }: Seat, event: GatewayEvent["event"], data: Raw): void {
    const chat = roomId(gid);
    // Of all that happens in a member's session, only the three ways in which a reply can end
    // matter to the room from here on.
    if (event === "chat" && (data.state === "final" || data.state === "aborted" || data.state === "error")) {
      if (data.state === "aborted") store.tell("stopped", { key });
      // Asked from another window or device.
      if (!replyEnded(store, key)) store.nudge(chat);
      if (data.state === "error") {
        const told = tellSilence(store, chat, member, { raw: faultOf(data) });
        tellAway(store, "unanswered", chat, told);
      }
    }
  }

  return {
    handle(event, payload) {
      const data = record(payload);
      const prefix = settledIds[event];
      if (prefix !== undefined) {
        const id = `${prefix}${data.id}`;
        // The order counts: the cards are reported as missed and their forms turned into late ones
        // before the rest is dropped, since dropCards spares a card that is marked as lapsed.
        if (data.lapsed === true) {
          for (const card of store.snapshot().approvals) if (card.id === id) store.miss(card);
          keepForms(id);
        }
        return dropCards((card) => card.id === id && !card.lapsed);
      }
      if (event === "agent.identity.changed") return store.relist();

      const named = textIn(data.sessionKey);
      // Only a real true or false is a report. A missing value must not be taken for "no run".
      const reported = typeof data.hasActiveRun === "boolean" && mainOf(named);
      if (reported && (event === "sessions.changed" || event === "session.message")) {
        report(event, reported, data);
      }
      // A session change that also reports on a run has been through report by now and goes
      // through both.
      if (event === "sessions.changed") return sessionChanged(named, data);

      const runId = textIn(data.runId);
      // The run is looked up only if the event names no session. With neither, nobody can be told,
      // and the event is dropped.
      const key = named ?? (runId && work.runs.get(runId));
      if (!key) return;
      work.heard.set(key, store.clock.now());
      if (runId) work.runs.set(runId, key);
      // Comes before the ways part, so that stopping a reply refuses its cards in rooms and
      // threads as well.
      if (event === "chat" && data.state === "aborted") refuseAll(key);

      if (event === "session.reaction") {
        const message = textIn(data.messageId);
        if (message && Array.isArray(data.reactions)) reacted(key, message, data.reactions);
        return;
      }
      const room = parseRoomKey(key);
      const worked = event === "session.tool" || (event === "agent" && data.stream === "tool");
      // A tool that changes rooms makes the list outdated. In a member's session this counts only
      // while the room is busy. There is no return, because the tool's step must still reach the
      // live turn.
      if (worked && changesRoom(data) && (!room || isBusy(store, roomId(room.gid)))) store.refresh();
      if (room) return roomEvent(key, room, event, data);
      if (isThreadKey(key)) return store.threadEvent(key, event, data);
      const bot = mainOf(key);
      // Sessions that are neither a room, a thread nor a listed Bot's main chat end here.
      if (!bot) return;
      if (event === "session.message") store.nudge(bot);
      else if (event === "chat") store.chat(bot, key, data);
      else store.feed(key, event, data);
    },
  };
}

/**
 * Takes one identity out of each summary and drops those left without any: 👍 by analyst and digest
 * stays with digest, 👀 by analyst alone goes. The summaries passed in are not altered.
 */
const without = (list: readonly ReactionSummary[], id: string): ReactionSummary[] =>
  list
    .map((summary) => ({ ...summary, identities: summary.identities.filter((one) => one.id !== id) }))
    .filter(({ identities }) => identities.length > 0);
