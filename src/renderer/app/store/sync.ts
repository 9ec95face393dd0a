import { isOwner } from "../../../shared/link.ts";
import { cut, isRecord, number, record } from "../../../shared/read.ts";
import { ask } from "../chats/ask.ts";
import { draftChat, keepDraft, loadDraft, loadDrafts, type SavedDraft } from "../chats/drafts.ts";
import { isRoom, messageIdOf } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { lineAt, seenLine } from "../model/status.ts";
import { presenceDevice } from "../surroundings/device.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { readJson, write } from "../surroundings/surroundings.ts";
import type { Sync } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type ChatChange, type ChatEntry, changeFrom, entryFrom, inOrder } from "./marks.ts";
import { endWarning, warnIfFleeting } from "./post.ts";
import { dropMarks, keepMarks, keepSeen, loadUntold, seenIn, untoldUnder } from "./saved.ts";

const draftRests = 1500;
/** Storage is written as a whole: it gets what is typed a few times a second, not at each key. */
const keptAfter = 300;
/** So long after the last key the composer is still the person's. */
const typing = 4000;
const longestPin = 300;
const toldAtOnce = 4;
/** Other devices ask for news of the chats more often. */
const heardAfter = 6000;
/** The gateway has taken a change by then, or never got it. */
const answered = 4000;

type DraftChange = Extract<ChatChange, { draft: unknown }>;

/** What the gateway has not taken yet. */
interface Untold {
  change: ChatChange;
  /** When it was made. */
  at: number;
  /** What another device had written in a room's composer, and this one has changed: the others hear of that first. */
  received?: DraftChange;
}

/** What a change is about; a later one about the same takes its place. */
function subjectOf(change: ChatChange): string {
  if ("hide" in change) return `hide ${change.hide}`;
  if ("pin" in change) return `pin ${change.pin}`;
  return "draft" in change ? "draft" : "seen";
}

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
  const device = presenceDevice(store);
  /** By chat and subject. */
  const untold = new Map<string, Map<string, Untold>>();
  /** The gateway's seen marks. */
  const marks = new Map<string, NonNullable<ChatEntry["seen"]>>();
  /** The time of the last seen mark that this window sent or followed. */
  const seenAt = new Map<string, number>();
  /** What the person calls unread stays so, also on the screen, until it is opened or written in. */
  const leftUnread = new Set<string>();
  /** Chats that were there before this device: they count as seen until the gateway tells. */
  const assumed = new Set<string>();
  /** The time of the newest draft that was taken into account. */
  const draftAt = new Map(
    Object.entries(loadDrafts(storage)).map(([chat, { t }]) => [chat, Math.min(t, clock.now())]),
  );
  /** By chat: which draft it is, however it is changed, and in whichever window. */
  const begun = new Map(Object.entries(loadDrafts(storage)).map(([chat, { begun }]) => [chat, begun]));
  /** By chat: the draft that ended here last. Who writes on at once leaves other windows no moment to hear of its end. */
  const ended = new Map<string, string>();
  const noteReturned = (chat: string, draft?: SavedDraft): void => {
    if (draft?.behind === undefined) work.cameBack.delete(chat);
    else work.cameBack.set(chat, draft.behind);
  };
  for (const [chat, draft] of Object.entries(loadDrafts(storage))) noteReturned(chat, draft);
  /** Chats whose kept draft is another window's, with other words than the composer here. */
  const apart = new Set<string>();
  /** By chat: this device's own draft as the gateway has it. */
  const held = new Map<string, string>();
  /** Drafts that are about to be sent. */
  const resting = new Map<string, () => void>();
  /** By chat: when all devices know what stood in the composer before this one changed it. */
  const heardAt = new Map<string, number>();
  /** Drafts that storage is about to get. */
  const unkept = new Map<string, () => void>();

  /** What the gateway keeps about the chats is its owner's. A guest's drafts and marks stay on this device. */
  const isGuest = (): boolean => !isOwner(store.snapshot().link);

  function note(chat: string, change: ChatChange, at = clock.now(), first?: DraftChange) {
    const changes = untold.get(chat) ?? new Map<string, Untold>();
    untold.set(chat, changes);
    const subject = subjectOf(change);
    const { change: last, received = first } = changes.get(subject) ?? {};
    if (last !== change) {
      changes.set(subject, { change, at, received });
      // A draft is kept as often as its text, not at each key.
      if (subject !== "draft") keepUntold(chat, subject);
    }
    return changes;
  }

  function keepUntold(chat: string, subject: string): void {
    const known = untold.get(chat)?.get(subject);
    if (known) write(storage, untoldUnder(chat, subject), JSON.stringify(known));
  }

  function settle(chat: string, subject: string): void {
    untold.get(chat)?.delete(subject);
    storage.removeItem(untoldUnder(chat, subject));
  }

  /** What windows that are gone have left untold is told by the main one. */
  function takeOver(): void {
    if (store.quiet) return;
    for (const { chat, raw } of loadUntold(storage)) {
      const { change: made, at, received } = record(raw);
      const change = changeFrom(made);
      const before = changeFrom(received);
      if (change && !untold.get(chat)?.has(subjectOf(change)))
        note(chat, change, number(at), before && "draft" in before ? before : undefined);
    }
  }
  takeOver();

  function draftOf(chat: string) {
    const { drafts, replying } = store.snapshot();
    const reply = replying[chat];
    return { text: drafts[chat] ?? "", ...(reply && { reply }) };
  }

  // Also as the page goes, or the person to another window: there they may send it at once.
  view.onLeave(() => [...unkept.keys()].forEach(store.keepDraft));

  /** The composer holds an older message, which is the draft of no other device. */
  const isRewritten = (chat: string): boolean => store.snapshot().rewriting[chat] !== undefined;

  /** Whether a draft from the gateway is to stand in this composer; one that is passed over never comes back. */
  function takes(chat: string, { t, device: writer }: NonNullable<ChatEntry["draft"]>): boolean {
    if (t <= (draftAt.get(chat) ?? 0)) return false;
    draftAt.set(chat, t);
    const own = untold.get(chat)?.get("draft")?.at ?? 0;
    const typed = isRewritten(chat) ? 0 : (work.typedAt.get(chat) ?? 0);
    return writer !== device && t > own && Math.abs(clock.now() - typed) >= typing && !resting.has(chat);
  }

  /** What another window of this device has written stands here too, unless the person has written something else. */
  view.onStored((key) => {
    const chat = draftChat(key);
    if (chat === undefined) return;
    const kept = loadDraft(storage, chat);
    const { text, reply, t, begun: same, after } = kept ?? { text: "", t: clock.now() };
    const own = store.snapshot().drafts[chat] ?? "";
    const here = begun.get(chat);
    if (!kept && apart.delete(chat) && own !== "") return store.queueDraft(chat);
    const mine = kept && same !== here && !(here && after === here) && !text.includes(own);
    // The person may go on in the other window at once: it has all that storage was given here.
    if (mine || unkept.has(chat)) {
      if (kept && text !== own) apart.add(chat);
      return;
    }
    apart.delete(chat);
    draftAt.set(chat, t);
    begun.set(chat, same);
    noteReturned(chat, kept);
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: text },
      replying: { ...replying, [chat]: reply },
    }));
    if (here && same !== here) store.tell("emptied", { chat });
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
    for (const change of all) note(chat, change);
    let next = 0;
    const work = async () => {
      while (next < all.length) {
        const change = all[next++]!;
        if (untold.get(chat)?.get(subjectOf(change))?.change === change) await store.tellChat(chat, change);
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
    const late = [...untold].flatMap(([chat, changes]) =>
      [...changes]
        .filter(([subject]) => subject !== "draft" || !resting.has(chat))
        .filter(([, { at }]) => since < 0 || clock.now() - at >= answered)
        .map(([subject]) => ({ chat, subject })),
    );
    for (const { chat, subject } of late) {
      // Another window may have told it, or changed it since.
      const change = changeFrom(record(readJson(storage, untoldUnder(chat, subject))).change);
      if (!change) untold.get(chat)?.delete(subject);
      else if (subject === "draft" && tellReceived(chat)) rest(chat);
      else await store.tellChat(chat, change);
    }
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
    const text = held.get(chat);
    const { lines, drafts } = store.snapshot();
    if (text === undefined) return;
    if (drafts[chat] || untold.get(chat)?.has("draft") || isRewritten(chat)) return void held.delete(chat);
    if (!lines[chat]?.some((line) => line.role === "user" && line.text === text)) return;
    held.delete(chat);
    store.queueDraft(chat);
  }

  /** A message that came back unsent outlives, with all that was changed in it, what another device writes there. */
  function withReturned(chat: string, text: string): string {
    const behind = work.cameBack.get(chat);
    if (behind === undefined) return text;
    const draft = store.snapshot().drafts[chat] ?? "";
    const own = (draft.endsWith(behind) ? draft.slice(0, draft.length - behind.length) : draft).trim();
    // A device that tells of it has it.
    if (text.includes(own)) work.cameBack.delete(chat);
    else work.cameBack.set(chat, text);
    return text.includes(own) ? text : [own, text].filter(Boolean).join("\n\n");
  }

  /** What another device wrote in a room's composer, where this one begins to change it. */
  function receivedIn(chat: string): DraftChange | undefined {
    if (untold.get(chat)?.has("draft")) return undefined;
    const { text = "", reply } = (isRoom(chat) && loadDraft(storage, chat)) || {};
    return text && text.trim() !== held.get(chat) ? { draft: { text, reply } } : undefined;
  }

  /**
   * Words that came back to a room's composer are given up only for a device that has told of them. Who changes what
   * another device wrote tells of that first, and of the change once the others have heard.
   */
  function tellReceived(chat: string): boolean {
    const own = untold.get(chat);
    const known = own?.get("draft");
    if (!own || !known?.received || store.snapshot().link.phase !== "ready") return false;
    void store.tellChat(chat, known.received);
    own.set("draft", { ...known, received: undefined });
    keepUntold(chat, "draft");
    heardAt.set(chat, clock.now() + heardAfter);
    return true;
  }

  /** The draft is told once nobody has changed it for a moment. */
  function rest(chat: string): void {
    resting.get(chat)?.();
    resting.set(
      chat,
      clock.after(Math.max(draftRests, (heardAt.get(chat) ?? 0) - clock.now()), () => {
        resting.delete(chat);
        if (tellReceived(chat)) return rest(chat);
        const own = isRewritten(chat) ? untold.get(chat)?.get("draft")?.change : { draft: draftOf(chat) };
        if (own) store.tellChat(chat, own);
      }),
    );
  }

  return {
    syncChats: () => polls(),

    adoptChat(chat, raw) {
      const { hidden, pins, draft, seen } = entryFrom(raw);
      const own = untold.get(chat);
      const { hiddenLines, pinned, drafts, replying } = store.snapshot();
      const hiddenNow = merged(hidden, hiddenLines[chat], (line) => own?.has(`hide ${line}`) ?? false);
      const pinsNow = inOrder(merged(pins, pinned[chat], ({ id }) => own?.has(`pin ${id}`) ?? false));
      if (draft?.device === device && draft.text) held.set(chat, draft.text.trim());
      else held.delete(chat);
      const written = own?.get("draft");
      // Others have changed it, too: this device doesn't know their words.
      if (written?.received && draft && draft.text !== written.received.draft.text)
        written.received = undefined;
      tellSent(chat);
      const told = draft && takes(chat, draft) ? draft : undefined;
      const taken = !told || isRewritten(chat) ? undefined : { ...told, text: withReturned(chat, told.text) };
      if (told && !taken) store.tell("drafted", { chat, text: told.text, reply: told.reply });
      store.patch({
        ...(!equal(hiddenLines[chat] ?? [], hiddenNow) && {
          hiddenLines: { ...hiddenLines, [chat]: hiddenNow },
        }),
        ...(!equal(pinned[chat] ?? [], pinsNow) && { pinned: { ...pinned, [chat]: pinsNow } }),
        ...(taken && {
          drafts: { ...drafts, [chat]: taken.text },
          replying: { ...replying, [chat]: taken.reply },
        }),
      });
      if (taken) {
        const { text, reply, t } = taken;
        keepDraft(storage, chat, { text, reply, t, begun: begun.get(chat), behind: work.cameBack.get(chat) });
        settle(chat, "draft");
        if (text !== told?.text) store.queueDraft(chat);
        if (!text) store.tell("emptied", { chat });
      }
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
      const changes = note(chat, change);
      const onWay = work.outbox.of(chat).some(({ nonce }) => nonce === lineOf(change));
      if (onWay || store.snapshot().link.phase !== "ready") {
        const waits = () => changes.get("draft")?.change === change && draftOf(chat).text.trim() !== "";
        if ("draft" in change) warnIfFleeting(store, chat, waits);
        return;
      }
      const answer = await ask(store, "halvex.chat.patch", { chat, device, ...change });
      if (answer === undefined || untold.get(chat) !== changes) return;
      const subject = subjectOf(change);
      if (changes.get(subject)?.change === change) settle(chat, subject);
      if (subject === "draft" && work.outbox.of(chat).every(({ accepted }) => accepted))
        endWarning(store, chat);
      const { rev, entry } = record(answer);
      if (rev === work.chatRev + 1) work.chatRev += 1;
      // Of many changes the last answer tells of all.
      if (isRecord(entry) && changes.size < toldAtOnce) store.adoptChat(chat, entry);
    },

    queueDraft(chat) {
      const draft = draftOf(chat);
      const rewritten = isRewritten(chat);
      if (!rewritten && !isGuest()) {
        note(chat, { draft }, clock.now(), receivedIn(chat));
        tellReceived(chat);
      }
      if (draft.text === "") store.keepDraft(chat);
      else if (!unkept.has(chat))
        unkept.set(
          chat,
          clock.after(keptAfter, () => store.keepDraft(chat)),
        );
      if (!rewritten) rest(chat);
    },

    keepDraft(chat) {
      unkept.get(chat)?.();
      unkept.delete(chat);
      const draft = draftOf(chat);
      // What another window's composer still holds is not taken away by emptying this one.
      if (draft.text.trim() !== "" || draft.reply) apart.delete(chat);
      const here = begun.get(chat);
      if (draft.text === "") {
        if (here) {
          ended.set(chat, here);
          store.tell("emptied", { chat });
        }
        begun.delete(chat);
        work.cameBack.delete(chat);
      } else if (!here) begun.set(chat, store.uuid());
      const which = { begun: begun.get(chat), after: ended.get(chat), behind: work.cameBack.get(chat) };
      if (!apart.has(chat)) keepDraft(storage, chat, { ...draft, t: clock.now(), ...which });
      keepUntold(chat, "draft");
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
      if (!mark || all.length === 0 || untold.get(chat)?.has("seen")) return;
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
      for (const cancel of [...resting.values(), ...unkept.values()]) cancel();
      for (const table of [
        untold,
        marks,
        held,
        heardAt,
        seenAt,
        resting,
        unkept,
        draftAt,
        begun,
        ended,
        leftUnread,
        assumed,
        apart,
      ])
        table.clear();
      dropMarks(storage);
    },
  };
}
