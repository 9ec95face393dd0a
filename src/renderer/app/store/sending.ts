import { messageOf } from "../../../shared/scrub.ts";
import { lastSaid, whyOutdated } from "../model/answers.ts";
import { mentionFinder } from "../model/draft.ts";
import { type Mention, unsent } from "../model/lines.ts";
import { isRoom } from "../model/rooms.ts";
import { idOf, keyOf } from "../model/session-keys.ts";
import { mentionsNote, sendable } from "../model/text.ts";
import { cue } from "../surroundings/cues.ts";
import { comeIn } from "../surroundings/meant.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { arrivedIn, holds, withLines, withOutbox } from "./arrivals.ts";
import type { History, Rewriting, Rooms, Runs, Sending, Sync, Threads, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { inlineFiles, lostFiles, uploadOnce } from "./message-files.ts";
import type { OutboxItem, SendExtra } from "./ops.ts";
import { isOpen, isOutbox } from "./outbox.ts";
import {
  calledOff,
  change,
  complete,
  endWarning,
  extraOf,
  fail,
  forgotten,
  hopeless,
  mark,
  paragraphs,
  post,
  redraw,
  rest,
  shownAfter,
  take,
} from "./post.ts";

const sendRetry = { attempts: 5, firstMs: 1000, maxMs: 30_000 };

/** A Bot's main chat: neither a room nor a thread. */
const isMain = (id: string): boolean => !isRoom(id) && idOf(id) === undefined;

interface Attempt {
  done: Promise<void>;
  life: AbortController;
  /** The gateway has been handed the message: only its answer tells what came of it. */
  posted?: boolean;
  /** The person has said stop meanwhile: no other attempt follows. */
  last?: true;
}

/** Whom of those that were chosen, or once had that name, the text still calls. */
function calledBots(store: Core & Rooms, words: string, asked: readonly Mention[] = []): Mention[] {
  const former = store.formerNames().filter(({ id: bot }) => asked.some((one) => one.id === bot));
  const mentions = [...asked, ...former];
  const everybody = store.snapshot().bots.map((bot) => ({ id: bot.id, name: bot.name }));
  const called = new Set(
    mentionFinder([...mentions, ...everybody])(words).flatMap((piece) =>
      typeof piece === "string" ? [] : piece.name,
    ),
  );
  return mentions.filter((bot) => called.has(bot.name));
}

export function createSending(
  store: Core & Typing & Sync & History & Runs & Rooms & Rewriting & Threads & Sending,
): Sending {
  const { host, clock, view, work } = store;
  const { outbox } = work;
  /** By nonce: the attempts that failed, and what calls off the next one. */
  const retries = new Map<string, { failed: number; cancel?: () => void }>();
  /** By nonce: the attempt that is under way. */
  const attempts = new Map<string, Attempt>();
  /** Messages, by nonce, that the gateway has been handed once, whatever came of it. */
  const handed = new Set<string>();
  /** Messages, by nonce, before which something else has to end. */
  const held = new Set<string>();

  const ready = () => store.snapshot().link.phase === "ready";

  function stopRetry(nonce: string): void {
    retries.get(nonce)?.cancel?.();
    retries.delete(nonce);
  }

  function ease(id: string): void {
    const rests = outbox.of(id).some(({ accepted }) => !accepted);
    if (!rests) endWarning(store, id);
  }

  function giveUp(id: string, nonce: string, error: string): void {
    stopRetry(nonce);
    fail(store, id, nonce, error);
  }

  /** Without a link a message waits for it; once the gateway is left for another one, for the person. */
  function park(id: string, nonce: string): void {
    const { phase, pairing } = store.snapshot().link;
    const now = clock.now();
    const offlineAt = outbox.find(id, nonce)?.line.send?.offlineAt ?? now;
    if (phase === "unpaired" || pairing) giveUp(id, nonce, unsent);
    else rest(store, id, nonce, { state: "queued", since: now, offlineAt });
  }

  async function go(id: string, nonce: string): Promise<void> {
    const item = outbox.find(id, nonce);
    if (ready()) return item && deliver(id, item);
    park(id, nonce);
    // A link that is being made would only begin anew.
    if (store.snapshot().link.phase !== "connecting") host.reconnect().catch(() => {});
  }

  /** False once the message has failed, was taken back or stands in the draft again. */
  const arrives = (id: string, nonce: string): Promise<boolean> =>
    new Promise((done) => {
      const stop = outbox.subscribe(() => {
        const item = outbox.find(id, nonce);
        if (item && isOpen(item)) return;
        stop();
        done(item?.accepted !== undefined);
      });
    });

  /** Takes messages out; what waited behind them goes on. */
  function remove(id: string, gone: (item: OutboxItem) => boolean): void {
    const items = outbox.of(id);
    const left = items.filter((item) => !gone(item));
    if (left.length === items.length) return;
    for (const item of items) if (!left.includes(item)) stopRetry(item.nonce);
    outbox.set(id, left);
    ease(id);
    flush(id);
  }

  function discard(id: string, nonce: string): void {
    remove(id, (item) => item.nonce === nonce);
    redraw(store, id, nonce);
    // Why the reply before it failed is the last word again.
    pastOf(id).show(id);
  }

  const dropAccepted = (id: string): void => remove(id, ({ accepted }) => accepted !== undefined);

  // What the transcript shows has arrived, whatever became of the answer.
  store.on("shown", ({ chat, arrived }) => {
    if (arrived.size === 0) return;
    for (const { nonce, accepted } of outbox.of(chat)) {
      if (accepted || !arrived.has(nonce)) continue;
      stopRetry(nonce);
      change(store, chat, nonce, { accepted: clock.now() });
    }
    ease(chat);
    flush(chat);
  });

  /** A message stays here until its run is over: the gateway may break down before, and come back without it. */
  store.on("rested", ({ chat, asked }) => {
    const items = outbox.of(chat).filter(({ accepted = asked }) => accepted < asked);
    if (items.length === 0) return;
    const lines = store.snapshot().lines[chat] ?? [];
    const arrived = arrivedIn(lines, items);
    // Of what was written before the chat was read, only a whole transcript can tell that it is missing.
    const stands = (id?: string) => (id === undefined ? !store.hasEarlier(chat) : holds(lines, id));
    const lost = items.filter(
      ({ nonce, accepted = 0, after }) =>
        !arrived.has(nonce) && asked - accepted >= shownAfter && stands(after),
    );
    for (const { nonce } of lost) {
      change(store, chat, nonce, { accepted: undefined });
      giveUp(chat, nonce, forgotten);
    }
    // Where the line above is gone, too, the chat was emptied.
    remove(chat, (item) => arrived.has(item.nonce) || (items.includes(item) && !stands(item.after)));
    if (arrived.size < items.length) store.show(chat);
  });

  /** The message whose turn it is: a chat's messages arrive in the order in which they were written. */
  function next(id: string): OutboxItem | undefined {
    const first = outbox.of(id).find(isOpen);
    if (!first || held.has(first.nonce) || attempts.has(first.nonce)) return undefined;
    return retries.get(first.nonce)?.cancel ? undefined : first;
  }

  /** Each chat for itself: a large file holds up only what was written behind it. */
  const flush = singleFlight(async (id) => {
    await undefined; // whoever asks may be about to show lines
    while (ready() && isMain(id)) {
      const item = next(id);
      if (!item) break;
      await deliver(id, item);
    }
  });

  const hasToUpload = (item: OutboxItem): boolean =>
    isOpen(item) && item.attachments.some(({ id, blob }) => blob && !item.uploaded?.[id]);

  /** What waited for the link goes out one chat after another. */
  const flushAll = singleFlight(async () => {
    for (const id of outbox.chats()) {
      const uploads = outbox.of(id).some(hasToUpload);
      const flight = flush(id);
      if (!uploads) await flight;
    }
  });

  function deliver(id: string, item: OutboxItem): Promise<void> {
    const { nonce } = item;
    const going = attempts.get(nonce);
    if (going) return going.done;
    const life = new AbortController();
    const done = tryOnce(id, item, life.signal).finally(() => {
      if (attempts.get(nonce)?.life === life) attempts.delete(nonce);
      flush(id);
    });
    attempts.set(nonce, { done, life });
    return done;
  }

  async function tryOnce(
    id: string,
    { nonce, line, answers, said }: OutboxItem,
    signal: AbortSignal,
  ): Promise<void> {
    const { state, offlineAt } = line.send ?? {};
    const written = offlineAt === undefined ? undefined : { offlineAt };
    // One attempt after another is one sending to the person.
    const since = state === "sending" ? line.send!.since : clock.now();
    mark(store, id, nonce, { state: "sending", since, ...written });
    const endTurn = store.begin(keyOf(id), { stage: "queued", stageAt: clock.now() });
    signal.addEventListener("abort", endTurn);
    try {
      if (answers && written) {
        await store.pull(id);
        signal.throwIfAborted();
        const { lines } = store.snapshot();
        const outdated = whyOutdated(lines[id] ?? [], { answers, said }, handed, written.offlineAt);
        // It may have been on its way as the link broke, and have arrived first.
        if (!outbox.find(id, nonce)?.accepted && outdated) {
          endTurn();
          return giveUp(id, nonce, outdated);
        }
      }
      const references: (string | undefined)[] = [];
      for (const file of outbox.find(id, nonce)?.attachments ?? [])
        references.push(await uploadOnce(store, id, nonce, file, signal));
      const waiting = outbox.find(id, nonce);
      const attachments = waiting && (await inlineFiles(store, waiting));
      signal.throwIfAborted();
      const item = outbox.find(id, nonce);
      // It may have been taken back meanwhile, or the gateway left.
      if (item?.line.send?.state !== "sending") {
        endTurn();
        return;
      }
      attempts.get(nonce)!.posted = true;
      handed.add(nonce);
      const runId = await post(store, {
        sessionKey: keyOf(id),
        agentId: id,
        message: paragraphs(item.message, ...references),
        idempotencyKey: nonce,
        attachments,
      });
      store.claim(keyOf(id), runId);
      stopRetry(nonce);
      const send = written && { state: "sending" as const, since: Number.POSITIVE_INFINITY, ...written };
      mark(store, id, nonce, send, { accepted: clock.now(), run: runId });
      ease(id);
      // The reply may have ended, or the chat been emptied, before the answer came: then no event tells of it any more.
      clock.after(shownAfter, () => store.nudge(id));
    } catch (error) {
      if (signal.aborted) return;
      endTurn();
      failed(id, nonce, messageOf(error));
    }
  }

  function failed(id: string, nonce: string, error: string): void {
    const item = outbox.find(id, nonce);
    const count = (retries.get(nonce)?.failed ?? 0) + 1;
    stopRetry(nonce);
    if (!item || !isOpen(item)) return;
    const last = attempts.get(nonce)?.last;
    if (!ready() && !last) park(id, nonce);
    else if (last || hopeless.test(error) || count >= sendRetry.attempts) {
      giveUp(id, nonce, error);
      cue(id, "oops");
    } else {
      const most = Math.min(sendRetry.maxMs, sendRetry.firstMs * 2 ** (count - 1));
      const cancel = clock.after((most * (1 + store.random())) / 2, () => {
        retries.set(nonce, { failed: count });
        if (ready()) deliver(id, outbox.find(id, nonce) ?? item);
        else park(id, nonce);
      });
      retries.set(nonce, { failed: count, cancel });
    }
  }

  function showUnsent(id: string, items: readonly OutboxItem[]): void {
    if (!isMain(id)) {
      if (isRoom(id)) store.takeOver(id, items);
      else store.takeOverThread(id, items).catch(() => {});
      return;
    }
    outbox.set(id, [...items, ...outbox.of(id)]);
    const { lines: all } = store.snapshot();
    const { lines, arrived } = withOutbox(all[id] ?? [], outbox.of(id));
    store.patch({ lines: { ...all, [id]: lines } });
    remove(id, ({ nonce }) => arrived.has(nonce));
    flush(id);
  }
  const pastOf = (id: string) => (isRoom(id) ? store.roomPast : isMain(id) ? store : store.threadPast);
  // Whoever doesn't see here what they have written in another window writes it again.
  const lookAround = async () => {
    for (const chat of await outbox.lookAround()) pastOf(chat).show(chat);
  };
  void lookAround();
  view.onStored((key) => isOutbox(key) && lookAround());
  // Only in the main window every chat can be seen.
  if (!store.quiet) {
    const inherit = () => outbox.inherit(showUnsent, () => store.tell("inherited", undefined));
    inherit();
    view.onStored((key) => isOutbox(key) && inherit());
  }

  /** The message that stands in the composer to be written anew; what is said from elsewhere doesn't come in its place. */
  function rewritten(id: string): string | undefined {
    const { selection, rewriting } = store.snapshot();
    return store.shows && selection === id ? rewriting[id]?.id : undefined;
  }

  /** Back into the composer, before what was written there since. */
  function giveBack(id: string, words: string, { quote, attachments = [] }: SendExtra): void {
    store.draft(id, paragraphs(words, store.snapshot().drafts[id]?.trim()));
    comeIn(id);
    if (quote) store.reply(id, quote);
    if (attachments.length > 0) store.seed(id, attachments);
  }

  /** What the Bot gets of these words. */
  function messageFor(id: string, words: string, quote?: string, mentions?: readonly Mention[]): string {
    const named = calledBots(store, words, mentions).filter((bot) => bot.id !== id);
    return paragraphs(quote && `[回复：${quote}]`, words, mentionsNote(named));
  }

  return {
    async send(id, text, extra = {}) {
      if (isRoom(id)) return store.sendRoom(id, text, extra);
      const words = sendable(text);
      const { attachments = [], quote } = extra;
      if (!words && attachments.length === 0 && !extra.coming) return;
      // It would be cut off with the rest.
      if (store.snapshot().cutting[id]) return giveBack(id, words, extra);
      const waits = outbox.of(id).some(isOpen);
      const instead = rewritten(id);
      const files = attachments.map(({ name }) => name);
      const cut = instead && store.cut(id, instead, { text: words, reply: quote, files });
      const { nonce, line } = take(store, id, words, extra);
      change(store, id, nonce, {
        message: messageFor(id, words, line.quote, extra.mentions),
        instead,
      });
      store.patch(({ failures, rewriting }) => ({
        failures: { ...failures, [id]: undefined },
        ...(rewriting[id]?.id === undefined && { rewriting: { ...rewriting, [id]: undefined } }),
      }));
      if (quote) store.reply(id);
      cue(id, "cheer");
      let { after } = extra;
      const comeBack = (why: string) => {
        held.delete(nonce);
        if (!outbox.find(id, nonce)) return;
        discard(id, nonce);
        giveBack(id, words, extra);
        store.fault(id, why);
      };
      if (cut) {
        held.add(nonce);
        try {
          await cut;
          change(store, id, nonce, { instead: undefined });
        } catch (error) {
          return comeBack(`没改成：${messageOf(error)}`);
        }
        after = store.load(id);
      }
      if (extra.coming) {
        held.add(nonce);
        try {
          const text = await complete(store, id, nonce, extra);
          if (text !== undefined)
            change(store, id, nonce, { message: messageFor(id, text, line.quote, extra.mentions) });
        } catch (error) {
          return comeBack(messageOf(error));
        }
        after ??= Promise.resolve();
      }
      if (after) {
        held.add(nonce);
        await after.catch(() => {});
        held.delete(nonce);
        // The person may have said stop meanwhile, or left the gateway.
        const item = outbox.find(id, nonce);
        if (!item || !isOpen(item)) return;
      }
      await (waits && ready() ? flush(id) : go(id, nonce));
    },

    answer(id, text, extra) {
      const lines = store.snapshot().lines[id] ?? [];
      const asked = lines.findIndex((line) => line.id === extra?.answers);
      const since = asked < 0 ? [] : lines.slice(asked);
      // A card offers again what did not get through: that is the same message.
      const again = since.find(
        (line) =>
          line.role === "user" &&
          line.send?.state === "failed" &&
          line.text === sendable(text) &&
          line.to === extra?.to,
      );
      if (again) {
        void store.resend(id, again.id, extra?.answers);
        return arrives(id, again.id);
      }
      const before = outbox.of(id).at(-1)?.nonce;
      void store.send(id, text, extra);
      const nonce = outbox.of(id).at(-1)?.nonce;
      return nonce === undefined || nonce === before ? Promise.resolve(false) : arrives(id, nonce);
    },

    async entrust(id, text, extra) {
      const sent = store.send(id, text, extra);
      if (!(await outbox.lasts())) await sent;
    },

    async resend(id, nonce, answers) {
      const item = outbox.find(id, nonce);
      if (!item || item.accepted) return;
      const lost = lostFiles(item);
      if (lost.length > 0) {
        store.loseFiles(id, lost);
        // Without a word it says here what is missing.
        if (!item.line.text && item.attachments.length === 0) return;
        discard(id, nonce);
        const attachments = item.attachments.map((file) => {
          const ref = file.ref ?? item.uploaded?.[file.id];
          return ref === undefined ? file : { ...file, ref };
        });
        giveBack(id, item.line.text, { ...extraOf(item), attachments });
        return;
      }
      stopRetry(nonce);
      change(store, id, nonce, { answers, said: lastSaid(store.snapshot().lines[id] ?? []) });
      await (isRoom(id) ? store.resendInRoom(id, nonce) : go(id, nonce));
    },

    discard,

    withdraw(id, nonce) {
      const item = outbox.find(id, nonce);
      const attempt = attempts.get(nonce);
      if (!item || item.accepted || item.posted || attempt?.posted) return undefined;
      // An answer may have been lost: then the message comes after all.
      const marked = handed.has(nonce);
      if (marked) store.hideLine(id, nonce);
      const { line } = item;
      const items = outbox.of(id);
      attempts.delete(nonce);
      attempt?.life.abort();
      discard(id, nonce);
      return () => {
        if (isRoom(id) && isOpen(item)) {
          store.sendRoom(id, line.text, { ...extraOf(item), attachments: item.attachments });
          return;
        }
        if (marked) store.hideLine(id, nonce, false);
        const behind = items.slice(items.indexOf(item) + 1).map((other) => other.nonce);
        const now = outbox.of(id);
        const place = now.findIndex((other) => behind.includes(other.nonce));
        outbox.set(id, now.toSpliced(place < 0 ? now.length : place, 0, item));
        store.patch(({ lines }) => ({ lines: { ...lines, [id]: withLines(lines[id] ?? [], [item]) } }));
        if (isOpen(item)) ready() ? flush(id) : go(id, nonce);
      };
    },

    callOff(id) {
      for (const { nonce } of outbox.of(id).filter(isOpen)) {
        const attempt = attempts.get(nonce);
        if (attempt?.posted) {
          attempt.last = true;
          continue;
        }
        attempts.delete(nonce);
        attempt?.life.abort();
        giveUp(id, nonce, calledOff);
      }
    },

    flushOutbox: () => flushAll(),

    showUnsent,

    filesOnWay: (id, nonce) => outbox.find(id, nonce)?.attachments ?? [],

    failedMessage() {
      for (const chat of outbox.chats().filter((id) => isRoom(id) || isMain(id))) {
        const message = outbox.of(chat).find(({ line }) => line.send?.state === "failed");
        if (message) return { chat, message };
      }
      return undefined;
    },

    dropAccepted,

    failOutbox() {
      for (const id of outbox.chats()) {
        dropAccepted(id);
        for (const item of outbox.of(id)) if (isOpen(item)) giveUp(id, item.nonce, unsent);
      }
    },
  };
}
