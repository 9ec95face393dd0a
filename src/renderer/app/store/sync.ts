import { isOwner } from "../../../shared/link.ts";
import { cut, isRecord, number, record, worded } from "../../../shared/read.ts";
import { ask } from "../chats/ask.ts";
import { draftChat, draftUnder, keepDraft, loadDraft, type Quote } from "../chats/drafts.ts";
import { createSharedDrafts } from "../chats/shared-drafts.ts";
import { type ChatChange, createUntold, untilWritten } from "../chats/untold.ts";
import { isRoom, messageIdOf } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { lineAt, seenLine } from "../model/status.ts";
import { trimmed } from "../model/text.ts";
import { comeIn } from "../surroundings/meant.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { entriesUnder } from "../surroundings/surroundings.ts";
import type { Sync } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type ChatEntry, entryFrom, inOrder } from "./marks.ts";
import { endWarning, warnIfFleeting } from "./post.ts";
import { dropMarks, keepMarks, keepSeen, loadRewrite, seenIn } from "./saved.ts";

/** Storage is written as a whole: it gets what is typed a few times a second, not at each key. */
const keptAfter = 300;
const longestPin = 300;
const toldAtOnce = 4;
const formerBeside = "halvex.overwritten.";

/** The line that a change is about. */
const lineOf = (change: ChatChange): string | undefined =>
  "hide" in change ? change.hide : "pin" in change ? change.pin : undefined;

/** What the gateway holds, but for the person's own changes that it does not know yet. */
const merged = <T>(told: readonly T[], shown: readonly T[] = [], isOwn: (entry: T) => boolean): T[] => [
  ...told.filter((entry) => !isOwn(entry)),
  ...shown.filter(isOwn),
];

export function createSync(store: Core & Sync): Sync {
  const { clock, storage, view, work } = store;
  const untold = createUntold(store);
  const drafts = createSharedDrafts(
    {
      ...store,
      written: (chat) =>
        isRewritten(chat) ? (loadRewrite(storage, chat).aside ?? { text: "" }) : draftOf(chat),
      look: () => store.syncChats(),
      tell: (chat, change) => store.tellChat(chat, change),
      take,
    },
    untold,
  );
  /** The gateway's seen marks. */
  const marks = new Map<string, NonNullable<ChatEntry["seen"]>>();
  /** The time of the last seen mark that this window sent or followed. */
  const seenAt = new Map<string, number>();
  /** What the person calls unread stays so, also on the screen, until it is opened or written in. */
  const leftUnread = new Set<string>();
  /** Chats that were there before this device: they count as seen until the gateway tells. */
  const assumed = new Set<string>();
  /** Drafts that storage is about to get. */
  const unkept = new Map<string, () => void>();

  /** What the gateway keeps about the chats is its owner's. A guest's drafts and marks stay on this device. */
  const isGuest = (): boolean => !isOwner(store.snapshot().link);

  // What windows that are gone have left untold is told by the main one.
  const takeOver = () => store.quiet || untold.takeOver();
  takeOver();

  function draftOf(chat: string) {
    const { drafts, replying } = store.snapshot();
    const reply = replying[chat];
    return { text: drafts[chat] ?? "", ...(reply && { reply }) };
  }

  // Also as the page goes, or the person to another window: there they may send it at once.
  view.onLeave(() => [...unkept.keys()].forEach(store.keepDraft));

  /** The composer holds an older message, which is the draft of no other device. */
  function isRewritten(chat: string): boolean {
    return store.snapshot().rewriting[chat] !== undefined;
  }

  /** What is written in one window of this device stands in all: nobody writes in two at once. */
  view.onStored((key) => {
    const chat = draftChat(key);
    if (chat === undefined || unkept.has(chat)) return;
    const { text, reply, t } = loadDraft(storage, chat) ?? { text: "", t: 0 };
    drafts.skip(chat, t, text);
    untold.leave(chat, "draft");
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: text },
      replying: { ...replying, [chat]: reply },
    }));
  });

  function setSeen(chat: string, line: string, at = lineAt(store.snapshot().lines[chat] ?? [], line)): void {
    store.patch(({ seen }) => ({ seen: { ...seen, [chat]: line } }));
    keepSeen(storage, chat, line, at);
  }

  /** After many new messages the last one seen is no longer among those at hand: its time still tells. */
  function findSeen(chat: string): void {
    const { lines, seen } = store.snapshot();
    const [all, last] = [lines[chat] ?? [], seen[chat]];
    if (last === undefined || all.length === 0 || all.findLastIndex(({ id }) => id === last) >= 0) return;
    const { at } = seenIn(storage, chat) ?? {};
    const next = at === undefined ? last : seenLine(all, at);
    if (next !== last) setSeen(chat, next, at);
  }

  /** A message bears another id once it has arrived. */
  function arrivedAs(chat: string, line: string): string {
    const lines = store.snapshot().lines[chat] ?? [];
    if (lines.some(({ id }) => id === line)) return line;
    return lines.find((one) => one.role === "user" && one.nonce?.startsWith(line))?.id ?? line;
  }

  /** What was marked while it was on its way stays marked. */
  function carryMarks(chat: string): void {
    const { lines, hiddenLines, pinned } = store.snapshot();
    const hidden = hiddenLines[chat] ?? [];
    const pins = pinned[chat] ?? [];
    const marked = new Set([...hidden, ...pins.map(({ id }) => id)]);
    if (marked.size === 0) return;
    for (const line of lines[chat] ?? []) {
      const sent = line.role === "user" && (messageIdOf(line) ?? line.nonce);
      if (!sent || sent === line.id || !marked.has(sent)) continue;
      const pin = pins.find(({ id }) => id === sent);
      store.patch((now) => ({
        hiddenLines: { ...now.hiddenLines, [chat]: now.hiddenLines[chat]?.filter((id) => id !== sent) ?? [] },
        pinned: { ...now.pinned, [chat]: now.pinned[chat]?.filter(({ id }) => id !== sent) ?? [] },
      }));
      if (hidden.includes(sent)) {
        store.tellChat(chat, { hide: sent, on: false });
        store.hideLine(chat, line.id);
      }
      if (pin) {
        store.tellChat(chat, { pin: sent, on: false, text: "" });
        store.pinLine(chat, line, pin.text);
      }
    }
  }

  /** Tells many changes a few at a time; one that was taken back meanwhile is told no more. */
  function tellAll(chat: string, all: readonly ChatChange[]): void {
    if (isGuest()) return;
    for (const change of all) untold.note(chat, change);
    let next = 0;
    const work = async () => {
      while (next < all.length) {
        const change = all[next++]!;
        if (untold.isCurrent(chat, change)) await store.tellChat(chat, change);
      }
    };
    for (let line = 0; line < toldAtOnce; line++) void work();
  }

  const polls = singleFlight(async () => {
    if (isGuest()) return;
    takeOver();
    const since = work.chatRev;
    const { rev, same, chats } = record(await ask(store, "halvex.chat.state", { since }));
    const next = number(rev);
    if (next === undefined) return;
    // What came meanwhile is newer than this answer.
    if (same !== true && work.chatRev === since) {
      work.chatRev = next;
      for (const [chat, entry] of Object.entries(record(chats))) store.adoptChat(chat, entry);
    }
    await drafts.tellLate(since < 0);
  });

  view.onFocus(() => {
    const { selection } = store.snapshot();
    if (store.shows && selection !== undefined && !leftUnread.has(selection)) store.markSeen(selection);
  });

  store.on("written", ({ chat }) => leftUnread.delete(chat));
  store.on("shown", ({ chat }) => {
    carryMarks(chat);
    tellSent(chat);
    findSeen(chat);
    store.applySeen(chat);
    const { lines, seen, selection } = store.snapshot();
    const known = seen[chat] !== undefined && (lines[chat]?.length ?? 0) > 0;
    const read = store.shows && selection === chat && view.focused() && !leftUnread.has(chat);
    if (!known || read) store.markSeen(chat);
  });

  /**
   * What this device's composer held, as the gateway has it, went out while another gateway was joined: then nobody told
   * that the composer is empty.
   */
  function tellSent(chat: string): void {
    const text = drafts.held(chat);
    const { lines, drafts: written } = store.snapshot();
    if (text === undefined) return;
    if (written[chat] || untold.of(chat, "draft") || isRewritten(chat)) return void drafts.letGo(chat);
    if (!lines[chat]?.some((line) => line.role === "user" && line.text === text)) return;
    drafts.letGo(chat);
    store.queueDraft(chat);
  }

  /** Another Mac's draft stands here from now on. */
  function take(chat: string, { text, reply, t }: { text: string; reply?: Quote; t: number }): void {
    untold.settle(chat, "draft");
    if (isRewritten(chat)) {
      store.tell("drafted", { chat, text, reply });
      return;
    }
    if (text) comeIn(chat);
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: text },
      replying: { ...replying, [chat]: reply },
    }));
    keepDraft(storage, chat, { text, reply, t });
  }

  // Former versions kept what had given way to another Mac's draft beside it, or in a composer without telling of it.
  const beside = new Map(store.quiet ? [] : entriesUnder(storage, formerBeside));
  for (const [chat, raw] of store.quiet ? [] : entriesUnder(storage, draftUnder("")))
    if (record(raw).begun) beside.set(chat, beside.get(chat) ?? "");
  for (const [chat, words] of beside) {
    const { text, reply } = draftOf(chat);
    const both = [text, worded(words)].filter(Boolean).join("\n\n");
    store.patch(({ drafts }) => ({ drafts: { ...drafts, [chat]: both } }));
    drafts.note(chat, untilWritten);
    untold.keep(chat, "draft");
    keepDraft(storage, chat, { text: both, reply, t: 0 });
    storage.removeItem(formerBeside + chat);
  }

  return {
    syncChats: () => polls(),

    adoptChat(chat, raw) {
      const { hidden, pins, draft, seen } = entryFrom(raw);
      const { hiddenLines, pinned } = store.snapshot();
      const isOwn = (subject: string) => untold.of(chat, subject) !== undefined;
      const hiddenNow = merged(hidden, hiddenLines[chat], (line) => isOwn(`hide ${line}`));
      const pinsNow = inOrder(merged(pins, pinned[chat], ({ id }) => isOwn(`pin ${id}`)));
      if (draft) drafts.hear(chat, draft);
      tellSent(chat);
      store.patch({
        ...(!equal(hiddenLines[chat] ?? [], hiddenNow) && {
          hiddenLines: { ...hiddenLines, [chat]: hiddenNow },
        }),
        ...(!equal(pinned[chat] ?? [], pinsNow) && { pinned: { ...pinned, [chat]: pinsNow } }),
      });
      keepMarks(storage, chat, store.snapshot());
      const { t = 0 } = marks.get(chat) ?? {};
      // Two changes may come within a millisecond.
      if (seen && (seen.t > t || (seen.t === t && !equal(seen, marks.get(chat))))) {
        marks.set(chat, seen);
        store.applySeen(chat);
      }
    },

    async tellChat(chat, change) {
      if (isGuest()) return;
      untold.note(chat, change);
      const onWay = work.outbox.of(chat).some(({ nonce }) => nonce === lineOf(change));
      if (onWay || store.snapshot().link.phase !== "ready") {
        const waits = () => untold.isCurrent(chat, change) && draftOf(chat).text.trim() !== "";
        if ("draft" in change) warnIfFleeting(store, chat, waits);
        return;
      }
      // What was written elsewhere meanwhile is heard first; then this is told, too.
      if ("draft" in change && work.chatRev < 0) return;
      await untold.post(chat, change, ({ rev, entry }) => {
        if ("draft" in change && work.outbox.of(chat).every(({ accepted }) => accepted))
          endWarning(store, chat);
        if (rev === work.chatRev + 1) work.chatRev += 1;
        // Of many changes the last answer tells of all.
        if (isRecord(entry) && untold.count(chat) < toldAtOnce) store.adoptChat(chat, entry);
      });
    },

    queueDraft(chat) {
      const rewritten = isRewritten(chat);
      if (!rewritten && !isGuest()) drafts.note(chat);
      if (draftOf(chat).text === "") store.keepDraft(chat);
      else if (!unkept.has(chat))
        unkept.set(
          chat,
          clock.after(keptAfter, () => store.keepDraft(chat)),
        );
      if (!rewritten) drafts.rest(chat);
    },

    keepReturned(chat) {
      if (!isGuest() && drafts.held(chat) !== trimmed(draftOf(chat).text)) drafts.note(chat, untilWritten);
      store.keepDraft(chat);
    },

    keepDraft(chat) {
      unkept.get(chat)?.();
      unkept.delete(chat);
      const draft = draftOf(chat);
      keepDraft(storage, chat, { ...draft, t: drafts.follows(chat) });
      untold.keep(chat, "draft");
    },

    reply(chat, quote) {
      const { replying } = store.snapshot();
      if (equal(replying[chat], quote)) return;
      store.patch({ replying: { ...replying, [chat]: quote } });
      store.queueDraft(chat);
    },

    hideLine: (chat, id, on) => store.hideLines(chat, [id], on),

    hideLines(chat, ids, on = true) {
      const here = new Set(store.snapshot().lines[chat]?.map(({ id }) => id));
      const changed = new Set(ids.map((id) => (here.has(id) ? id : arrivedAs(chat, id))));
      store.patch(({ hiddenLines }) => {
        const others = hiddenLines[chat]?.filter((id) => !changed.has(id)) ?? [];
        return { hiddenLines: { ...hiddenLines, [chat]: on ? [...others, ...changed] : others } };
      });
      keepMarks(storage, chat, store.snapshot());
      tellAll(
        chat,
        [...changed].map((hide) => ({ hide, on })),
      );
    },

    pinLine(chat, line, words, on = true) {
      const id = arrivedAs(chat, line.id);
      const { lines, pinned } = store.snapshot();
      const at = lineAt(lines[chat] ?? [], id) ?? line.at;
      const known = { text: cut(words, longestPin), ...(at !== undefined && { at }) };
      const others = pinned[chat]?.filter((pin) => pin.id !== id) ?? [];
      const next = on ? inOrder([...others, { id, ...known, t: clock.now() }]) : others;
      store.patch({ pinned: { ...pinned, [chat]: next } });
      keepMarks(storage, chat, store.snapshot());
      store.tellChat(chat, { pin: id, on, ...known });
    },

    markSeen(chat) {
      const { lines, seen, selection, loaded } = store.snapshot();
      const all = lines[chat] ?? [];
      // A message on its way bears another id once it has arrived.
      const onWay = new Set(work.outbox.of(chat).map(({ nonce }) => nonce));
      const standing = all.findLast(({ id }) => !onWay.has(id));
      // In a chat that began afresh, whatever comes is new.
      const last = standing?.id ?? (loaded[chat] && "start");
      leftUnread.delete(chat);
      if (last === undefined || (last === seen[chat] && !assumed.has(chat))) return;
      setSeen(chat, last);
      const at = lineAt(all, last);
      // What was there before this device came is no news to the others.
      const old = seen[chat] === undefined && selection !== chat;
      if (old) assumed.add(chat);
      else assumed.delete(chat);
      // A room's marks stay on this device, unless one set elsewhere calls it unread.
      const own = isRoom(chat) && !marks.get(chat)?.unread;
      if (at === undefined || at <= (seenAt.get(chat) ?? 0) || old || own) return;
      seenAt.set(chat, at);
      store.tellChat(chat, { seen: { at } });
    },

    markUnread(chat) {
      const lines = store.snapshot().lines[chat] ?? [];
      const place = lines.findLastIndex(({ role }) => role === "bot");
      if (place < 0) return;
      const before = lines[place - 1]?.id;
      leftUnread.add(chat);
      setSeen(chat, before ?? "start");
      const at = before === undefined ? 1 : lineAt(lines, before);
      if (at === undefined) return;
      seenAt.set(chat, at);
      marks.set(chat, { at, unread: true, t: marks.get(chat)?.t ?? 0 });
      store.tellChat(chat, { seen: { at, unread: true } });
    },

    applySeen(chat) {
      const mark = marks.get(chat);
      const { lines, seen } = store.snapshot();
      const all = lines[chat] ?? [];
      if (!mark || all.length === 0 || untold.of(chat, "seen")) return;
      const now = seen[chat];
      const next = seenLine(all, mark.at);
      if (next === now) return;
      const placeOf = (line: string) => all.findLastIndex(({ id }) => id === line);
      if (mark.unread) leftUnread.add(chat);
      else if (now !== undefined && !assumed.has(chat) && placeOf(next) <= placeOf(now)) return;
      assumed.delete(chat);
      seenAt.set(chat, mark.at);
      setSeen(chat, next);
    },

    forgetMarks() {
      for (const cancel of unkept.values()) cancel();
      untold.clear();
      drafts.clear();
      for (const table of [marks, seenAt, unkept, leftUnread, assumed]) table.clear();
      dropMarks(storage);
    },
  };
}
