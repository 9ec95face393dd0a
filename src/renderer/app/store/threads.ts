import { wait } from "../../../shared/clock.ts";
import { cut, moment, type Raw, record, text, worded } from "../../../shared/read.ts";
import { messageOf, unvendor } from "../../../shared/scrub.ts";
import { ask } from "../chats/ask.ts";
import { linkBack } from "../chats/link-back.ts";
import { askReactions } from "../chats/reactions.ts";
import { allSessions, latestSessions } from "../chats/sessions.ts";
import { askHistory } from "../chats/transcript-pages.ts";
import { lastSaid, whyOutdated } from "../model/answers.ts";
import { brokenOff, faultOf } from "../model/faults.ts";
import { failureOf } from "../model/history.ts";
import { type ChatLine, isUnsent, lastAsked, type RunFailure, type UserLine } from "../model/lines.ts";
import { isRoom, parseRoomKey, roomId } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { chatOf, idOf, isThreadKey, keyOf } from "../model/session-keys.ts";
import { summaryOf } from "../model/status.ts";
import { awaitingIn } from "../model/telling.ts";
import { cleanBot, plain, said, sendable, textOf, trimmed } from "../model/text.ts";
import { clockText } from "../model/time.ts";
import { putChat } from "../surroundings/reactions.ts";
import { holds } from "./arrivals.ts";
import type { Runs, Threads, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { wakeLink } from "./link-ready.ts";
import { createNewest } from "./newest.ts";
import type { OutboxItem } from "./ops.ts";
import { endWarning, forgotten, mark, postThrough, shownAfter, unasked, warnIfFleeting } from "./post.ts";
import type { ThreadInfo } from "./state.ts";
import { createThreadLines, openingOf, titleOf } from "./thread-lines.ts";
import { tellLater } from "./told.ts";

const relistRests = 1000;
/** So long a gateway that could not list its sessions is left alone. */
const troubled = 5000;
const reloadRests = 1500;
const replyMark = "halvex-reply:";
const nameless = "异步任务";
/** After a reply so many sessions are listed anew; those that changed longest ago stay as they are known. */
const latest = 200;
/** A chat asks for the previews of older tasks where it shows them. */
const previewed = 30;

const changed = ({ updatedAt }: Raw): number => moment(updatedAt) ?? 0;

/** A Bot that has nothing to add ends with a mark for that. */
const spoken = (words: string): string => said(cleanBot(words));

const repliesTo = ({ category }: Raw): string | undefined =>
  typeof category === "string" && category.startsWith(replyMark)
    ? category.slice(replyMark.length)
    : undefined;

interface Way {
  /** The message in whose place it comes; the replies to that go with it. */
  instead?: string;
  /** The question that it answers. */
  answers?: string;
}

export function createThreads(store: Core & Typing & Runs & Threads): Threads {
  const { host, clock, work } = store;
  const { outbox } = work;
  /** By key: the thread's preview, and the change that it belongs to. */
  const previews = new Map<string, { at: number; text?: string }>();
  const reloads = new Set<string>();
  /** Threads whose reply has ended, although its turn stands until the transcript shows it. */
  const ended = new Set<string>();
  /** Threads whose reply is over, although nobody knows yet how it ended. */
  const doubtful = new Set<string>();
  const listing = createNewest();
  const loading = createNewest();
  let relisting: (() => void) | undefined;
  /** The gateway all of whose threads are known; what changes from now on is among the latest. */
  let known: symbol | undefined;
  /** Messages that this window has handed to the gateway. */
  const handed = new Set<string>();
  /** By thread: the end of what is on its way there. */
  const turns = new Map<string, Promise<void>>();
  /** By thread: the runs that answer what was asked there. */
  const answering = new Map<string, Set<string>>();
  /** Threads whose last reply was stopped; a listing calls them done. */
  const stopped = new Set<string>();

  function listAfter(ms: number): void {
    relisting?.();
    relisting = clock.after(ms, list);
  }

  function watch(key: string): void {
    if (work.subscribed.has(key)) return;
    work.subscribed.add(key);
    host
      .call("sessions.messages.subscribe", { key, agentId: chatOf(key).agentId })
      .catch(() => work.subscribed.delete(key));
  }

  function nudge(key: string): void {
    if (reloads.has(key)) return;
    reloads.add(key);
    clock.after(reloadRests, () => {
      reloads.delete(key);
      if (store.snapshot().thread === key) store.loadThread(key);
      store.soonThreads();
    });
  }

  const idle = (key: string) => !store.snapshot().live[key];
  const own = createThreadLines(store, (key) => !idle(key) && !ended.has(key));
  const { linesOf } = own;
  outbox.subscribe((chat) => idOf(chat) !== undefined && own.past.show(chat));

  /** Something that was said there did not get through, and won't by itself. */
  const hasFailed = (key: string): boolean =>
    outbox.of(key).some(({ line }) => line.send?.state === "failed");

  /** Changes a listed thread; what is undefined goes. */
  function change(key: string, news: Partial<ThreadInfo>): void {
    store.patch(({ threads }) => {
      const thread = threads[key];
      if (!thread) return {};
      const next = { ...thread, ...news };
      for (const name of Object.keys(news) as (keyof ThreadInfo)[])
        if (next[name] === undefined) delete next[name];
      return equal(thread, next) ? {} : { threads: { ...threads, [key]: next } };
    });
  }

  /** Why the thread's last reply failed, if it did; a listing may call it done all the same. */
  function setFailure(key: string, failure?: RunFailure): void {
    if (!equal(store.snapshot().failures[key], failure))
      store.patch(({ failures }) => ({ failures: { ...failures, [key]: failure } }));
    if (failure) change(key, { status: "failed" });
  }

  async function list(): Promise<void> {
    const newest = listing("");
    const { awaited } = store.snapshot();
    const whole = known !== work.gateway;
    const more = { includeLastMessage: true };
    const sessions = whole ? await allSessions(store, more) : await latestSessions(store, latest, more);
    if (!newest()) return;
    // Without a link the next one lists them.
    if (!sessions) return store.snapshot().link.phase === "ready" ? listAfter(troubled) : undefined;
    known = work.gateway;
    const { bots, threads: before, thread: open } = store.snapshot();
    const ids = new Set(bots.filter(({ room }) => !room).map(({ id }) => id));
    const replies = new Set([
      ...sessions.flatMap((row) => (repliesTo(row) !== undefined ? String(row.key) : [])),
      ...Object.values(before).flatMap(({ key, from }) => (from !== undefined ? key : [])),
    ]);
    /** A chat, a room or a reply thread can begin a task; those of a task are its own affair. */
    const isTalk = (key: string) =>
      key === keyOf(idOf(key) ?? "") || parseRoomKey(key) !== undefined || replies.has(key);
    const told = sessions.flatMap((row) => threadFrom(row, ids, isTalk));
    const since = whole || sessions.length < latest ? 0 : Math.min(...sessions.map(changed));
    const older = Object.values(before).filter(({ bot, updatedAt }) => updatedAt < since && ids.has(bot));
    const threads = Object.fromEntries(
      [...told, ...older].map((thread) => {
        const old = before[thread.key];
        return [thread.key, old && equal(old, thread) ? old : thread];
      }),
    );
    if (!equal(before, threads)) store.patch({ threads });
    // What was told of threads that are gone leads nowhere.
    for (const table of ["threadNews", "awaited"] as const)
      for (const key of Object.keys(store.snapshot()[table]))
        if (whole && !threads[key]) tellLater(store, table, key);
    // The answer may have come while no window was there to hear it.
    for (const { key, status } of told)
      if (awaited[key] !== undefined && status !== "running" && !linesOf(key).some(isUnsent)) answered(key);
    // The person may have answered elsewhere.
    for (const { key, updatedAt } of told)
      if (before[key]?.updatedAt !== updatedAt && awaitingIn(store.snapshot(), key) !== undefined)
        store.loadThread(key);
    // What was said there while nobody listened.
    if (open && !work.subscribed.has(open)) {
      store.loadThread(open);
      readReactions(open);
    }
    for (const { key, status } of told) if (status === "running" || key === open) watch(key);
    const recent = told.toSorted((one, other) => other.updatedAt - one.updatedAt).slice(0, previewed);
    readPreviews(recent, newest);
  }

  /** One after another, until the next listing. */
  async function readPreviews(threads: readonly ThreadInfo[], newest: () => boolean): Promise<void> {
    for (const thread of threads) {
      if (!newest()) return;
      if (thread.status !== "running") await store.previewThread(thread);
    }
  }

  /** Takes the turn away that began then. */
  const end = (key: string, startedAt?: number): void =>
    store.patch(({ live }) => {
      const { [key]: turn, ...others } = live;
      return turn && turn.startedAt === startedAt ? { live: others } : {};
    });

  function threadFrom(row: Raw, bots: ReadonlySet<string>, isTalk: (key: string) => boolean): ThreadInfo[] {
    const { key, parentSessionKey: parent, status, archived } = row;
    const bot = typeof parent === "string" && isTalk(parent) ? idOf(parent) : undefined;
    const from = repliesTo(row);
    if (typeof key !== "string" || !key || !bot || !bots.has(bot)) return [];
    const closed = archived === true;
    // A task has its card in the chat; what was said below a message has no other way to it.
    if (closed && from === undefined) return [];
    const room = parseRoomKey(String(parent));
    const updatedAt = changed(row);
    const known = previews.get(key);
    const last = record(row.lastAssistantMessage).text ?? row.lastMessagePreview;
    const preview =
      known?.at === updatedAt ? known.text : typeof last === "string" ? summaryOf(spoken(last)) : undefined;
    const running = status === "running" || status === "queued" || !idle(key) || doubtful.has(key);
    const failed = store.snapshot().failures[key] !== undefined || stopped.has(key);
    return [
      {
        key,
        bot,
        title: text(row.label) || text(row.displayName) || text(row.derivedTitle) || nameless,
        status: running ? "running" : (!status || status === "done") && !failed ? "done" : "failed",
        updatedAt,
        ...(preview !== undefined && { preview }),
        ...(from !== undefined && { from }),
        ...(room && { room: roomId(room.gid) }),
        ...(closed && { closed }),
        ...(hasFailed(key) && { unsent: true }),
      },
    ];
  }

  /** What came since is told one by one. */
  async function readReactions(key: string): Promise<void> {
    const reactions = await askReactions(store, key, chatOf(key).agentId);
    if (reactions) putChat(key, reactions);
  }

  /** Whoever looks at the thread waits for it; without a link the next one brings it. */
  function readAgain(key: string): void {
    const waits = () => store.snapshot().thread === key && store.snapshot().link.phase === "ready";
    if (waits()) clock.after(troubled, () => waits() && store.loadThread(key));
  }

  function lineOf(message: string, id: string): UserLine {
    const [, quote, rest] = /^\[回复：(.+)\]\n([\s\S]+)$/.exec(message) ?? [];
    const text = rest ?? message;
    return {
      id,
      role: "user",
      text,
      files: [],
      ...(quote !== undefined && { quote }),
      at: clock.now(),
      nonce: id,
    };
  }

  /** What was typed, with what it answers. */
  const wholeOf = ({ quote, text }: UserLine): string =>
    quote === undefined ? text : `[回复：${quote}]\n${text}`;

  const drop = (key: string, nonce: string): void =>
    outbox.set(
      key,
      outbox.of(key).filter((item) => item.nonce !== nonce),
    );

  /** Shows and keeps the words at once, for the window may end. */
  function take(key: string, typed: string, id: string, { instead, answers }: Way = {}): void {
    const message = sendable(typed);
    if (idOf(key) === undefined || !message) return;
    const since = clock.now();
    const offline = store.snapshot().link.phase !== "ready";
    const send = offline
      ? { state: "queued" as const, since, offlineAt: since }
      : { state: "sending" as const, since };
    const lines = linesOf(key).filter((line) => line.id !== id);
    const place = lines.findIndex((line) => line.id === instead);
    const gone = new Set(place < 0 ? [] : lines.slice(place).map((line) => line.id));
    const item: OutboxItem = {
      nonce: id,
      message,
      line: { ...lineOf(message, id), send },
      attachments: [],
      after: lines[(place < 0 ? lines.length : place) - 1]?.id,
      ...(instead !== undefined && { replaces: instead }),
      ...(answers !== undefined && { answers, said: lastSaid(lines) }),
    };
    const others = outbox
      .of(key)
      .filter(({ nonce }) => nonce !== id)
      .map((other) => (gone.has(other.after ?? "") ? { ...other, after: id } : other));
    outbox.set(key, place < 0 ? [...others, item] : [item, ...others]);
    store.fault(key, "");
  }

  /** What the thread doesn't show although the gateway has had it since then: it was taken away there, or got lost. */
  function settle(key: string, until: number): void {
    const lines = own.past.lines(key);
    for (const { nonce, accepted, after } of outbox.of(key)) {
      if (accepted === undefined || accepted > until) continue;
      if (after !== undefined && !holds(lines, after)) drop(key, nonce);
      else
        mark(
          store,
          key,
          nonce,
          { state: "failed", since: clock.now(), error: forgotten },
          { accepted: undefined },
        );
    }
    change(key, { unsent: hasFailed(key) || undefined });
  }

  /** Whether the gateway has that thread, as soon as it can tell. */
  async function exists(key: string): Promise<boolean> {
    for (;;) {
      await linkBack(store);
      const sessions = await allSessions(store);
      if (sessions) return sessions.some((session) => session.key === key);
      await wait(clock, troubled);
    }
  }

  /** Answers whether it got through. */
  async function say(key: string, typed: string, id: string, way?: Way): Promise<boolean> {
    take(key, typed, id, way);
    await deliver(key, id);
    const item = outbox.find(key, id);
    return !item || item.accepted !== undefined;
  }

  /** The thread goes on from how its last reply ended; answers what takes that back. */
  function goOn(key: string): () => void {
    const { failures, awaited } = store.snapshot();
    const [failure, waited, halted] = [failures[key], awaited[key], stopped.delete(key)];
    setFailure(key);
    tellLater(store, "awaited", key, "");
    change(key, { status: "running" });
    const endTurn = store.begin(key);
    return () => {
      endTurn();
      tellLater(store, "awaited", key, waited);
      if (halted) stopped.add(key);
      // Without a link no listing tells it.
      if (idle(key)) change(key, { status: halted ? "failed" : "done" });
      if (failure) setFailure(key, failure);
    };
  }

  /** Takes away at the gateway what the message replaces, unless that was gone on from. */
  async function cutOff(key: string, { nonce, line, replaces }: OutboxItem): Promise<void> {
    if (replaces === undefined) return;
    const last = own.past.lines(key).at(-1)?.id;
    if (lastAsked(own.past.lines(key))?.id === replaces) {
      try {
        await host.call("sessions.rewind", { ...chatOf(key), entryId: replaces });
      } catch (error) {
        // The answer may have got lost.
        void store.loadThread(key);
        throw error;
      }
      own.endBefore(key, replaces);
      setFailure(key);
      mark(store, key, nonce, line.send, { replaces: undefined });
    } else mark(store, key, nonce, line.send, { replaces: undefined, after: last });
  }

  /** A thread's messages arrive in the order in which they were written. */
  function inTurn(key: string, work: () => Promise<void>): Promise<void> {
    const turn = (turns.get(key) ?? Promise.resolve()).then(work);
    const over = turn
      .catch(() => {})
      .then(() => {
        if (turns.get(key) === over) turns.delete(key);
      });
    turns.set(key, over);
    return turn;
  }

  const deliver = (key: string, nonce: string): Promise<void> => inTurn(key, () => tryOnce(key, nonce));

  async function tryOnce(key: string, nonce: string): Promise<void> {
    const item = outbox.find(key, nonce);
    if (!item || item.accepted) return;
    const { answers, said, message, line } = item;
    const { since = clock.now(), offlineAt } = line.send ?? {};
    const waits = () => outbox.of(key).some((one) => one.nonce === nonce && !one.accepted);
    const back = async () => {
      if (answers === undefined) return;
      await store.loadThread(key);
      const outdated = whyOutdated(linesOf(key), { answers, said }, handed, since);
      if (outdated) throw new Error(outdated);
    };
    let stay = () => {};
    try {
      if (offlineAt !== undefined) {
        warnIfFleeting(store, key, waits);
        await linkBack(store);
        if (item.replaces !== undefined) await store.loadThread(key);
        // The person has taken it back.
        if (!waits()) return;
        mark(store, key, nonce, { state: "sending", since: clock.now() });
      }
      await cutOff(key, outbox.find(key, nonce)!);
      stay = goOn(key);
      watch(key);
      reopen(key);
      if (offlineAt !== undefined) await back();
      handed.add(nonce);
      const run = await postThrough(store, { ...chatOf(key), message, idempotencyKey: nonce }, back);
      store.claim(key, run);
      if (run) answering.set(key, new Set(answering.get(key)).add(run));
      mark(store, key, nonce, undefined, { accepted: clock.now() });
      if (!linesOf(key).some(isUnsent)) endWarning(store, key);
    } catch (error) {
      stay();
      mark(store, key, nonce, { state: "failed", since: clock.now(), error: messageOf(error) });
      warnIfFleeting(store, key, waits);
      store.soonThreads();
    }
    change(key, { unsent: hasFailed(key) || undefined });
  }

  /** Whoever goes on in a closed thread wants it among the others. */
  function reopen(key: string): void {
    if (!store.snapshot().threads[key]?.closed) return;
    change(key, { closed: undefined });
    ask(store, "sessions.patch", { key, archived: false });
  }

  /** Nothing is awaited there any more. */
  function forget(key: string): void {
    answering.delete(key);
    tellLater(store, "awaited", key);
  }

  /** The Bot has added something below a message by itself, such as what came of a task that it began there. */
  function reports(key: string, before: readonly ChatLine[]): boolean {
    const lines = linesOf(key);
    const asked = lastAsked(lines)?.id;
    return (
      store.snapshot().threads[key]?.from !== undefined &&
      asked !== undefined &&
      asked === lastAsked(before)?.id &&
      lines.at(-1)?.id !== before.at(-1)?.id
    );
  }

  /** Tells of an answer to what the person has asked there, unless they are looking at it. */
  function answered(key: string, fault = "", more = false): void {
    const { threads, thread, threadAt, selection } = store.snapshot();
    const about = threads[key];
    if (!more) forget(key);
    if (!about) return;
    if (thread !== key || threadAt !== selection || !store.view.focused())
      tellLater(store, "threadNews", key, about.title);
    store.tell("ended", { chat: about.room ?? about.bot, thread: key, fault });
  }

  store.view.onFocus(() => store.seeThread());
  // Another window may tell of what is open here.
  store.subscribe(() => {
    const { thread = "", threadNews } = store.snapshot();
    if (threadNews[thread] !== undefined && store.view.focused()) store.seeThread();
  });
  store.on("ended", () => store.soonThreads());
  store.on("lapsed", async ({ key }) => {
    if (!isThreadKey(key)) return;
    doubtful.add(key);
    // The transcript may be about to show the answer.
    await wait(clock, reloadRests);
    await store.loadThread(key);
    doubtful.delete(key);
    const messages = own.messagesOf(key);
    if (idle(key) && messages.length > 0) {
      if (failureOf(messages) === "keep") setFailure(key, { raw: brokenOff });
      const { awaited, failures } = store.snapshot();
      if (awaited[key] !== undefined) answered(key, failures[key]?.raw);
    }
    store.soonThreads();
  });

  return {
    loadThreads() {
      known = undefined;
      return list();
    },

    soonThreads: () => listAfter(relistRests),

    async previewThread({ key, updatedAt, preview }) {
      if (previews.get(key)?.at === updatedAt) return;
      previews.set(key, { at: updatedAt, text: preview });
      const limits = { limit: 6, maxChars: 8000 };
      const { messages } = await askHistory(store, key, limits);
      const last = messages?.findLast(
        (message) => record(message).role === "assistant" && spoken(textOf(message)) !== "",
      );
      if (!last || previews.get(key)?.at !== updatedAt) return;
      const next = summaryOf(spoken(textOf(last)));
      previews.set(key, { at: updatedAt, text: next });
      change(key, { preview: next });
    },

    threadPast: own.past,

    seeThread() {
      const { thread, threadAt, selection } = store.snapshot();
      if (selection !== undefined)
        for (const table of ["missed", "unanswered"] as const) tellLater(store, table, selection);
      if (thread !== undefined && threadAt === selection) tellLater(store, "threadNews", thread);
    },

    async openThread(key) {
      if (key !== undefined) own.past.show(key);
      store.patch(({ selection }) => ({ thread: key, threadAt: selection }));
      if (key === undefined) return;
      store.seeThread();
      watch(key);
      readReactions(key);
      await store.loadThread(key);
    },

    async loadThread(key) {
      if (!idOf(key)) return;
      const newest = loading(key);
      const asked = clock.now();
      if (!(await own.load(key))) return readAgain(key);
      if (!newest()) return;
      own.past.show(key);
      if (idle(key)) settle(key, asked - shownAfter);
      store.patch(({ loaded }) => (loaded[key] ? {} : { loaded: { ...loaded, [key]: true } }));
      const failure = failureOf(own.messagesOf(key));
      if (failure !== "keep" && (idle(key) || ended.has(key)))
        setFailure(key, failure && { ...failure, raw: unvendor(failure.raw) });
    },

    async threadEvent(key, event, data) {
      if (event === "session.message") return nudge(key);
      if (event !== "chat") return store.feed(key, event, data);
      if (data.state === "delta") {
        stopped.delete(key);
        store.feed(key, "chat", data);
        change(key, { status: "running" });
      } else if (data.state === "final" || data.state === "aborted" || data.state === "error") {
        store.tell("over", { key });
        const { live, awaited } = store.snapshot();
        const [started, waited] = [live[key]?.startedAt, awaited[key] !== undefined];
        if (data.state === "aborted") stopped.add(key);
        const before = linesOf(key);
        ended.add(key);
        await store.loadThread(key);
        ended.delete(key);
        if (data.state === "error" && !store.snapshot().failures[key])
          setFailure(key, { raw: faultOf(data) });
        end(key, started);
        const runs = answering.get(key);
        runs?.delete(worded(data.runId));
        if (data.state === "aborted") {
          if (runs?.size) store.fault(key, unasked);
          forget(key);
        } else if (waited || reports(key, before))
          answered(key, data.state === "error" ? faultOf(data) : "", Boolean(runs?.size));
        void list();
      }
    },

    sendThread: (key, typed, answers) => say(key, typed, store.uuid(), { answers }),

    async resendInThread(key, line) {
      await say(key, wholeOf(line), line.id, { instead: outbox.find(key, line.id)?.replaces });
    },

    async rewriteInThread(key, line, typed) {
      await say(key, typed, store.uuid(), { instead: line });
    },

    async retryThread(key) {
      const last = lastAsked(linesOf(key));
      if (last) await say(key, wholeOf(last), store.uuid(), { instead: last.id });
    },

    discardInThread(key, line) {
      drop(key, line);
      change(key, { unsent: hasFailed(key) || undefined });
    },

    async replyInThread(bot, source, typed, { id = store.uuid(), signal } = {}) {
      const message = trimmed(typed);
      if (!message || isRoom(bot)) return undefined;
      const key = `agent:${bot}:dashboard:${id}`;
      const title = titleOf(message);
      const quote = cut(plain(source.text).replace(/\s+/g, " ").trim(), 80);
      const first = quote ? `[回复：${quote}]\n${message}` : message;
      const create = (label: string) =>
        host.call("sessions.create", {
          key,
          agentId: bot,
          parentSessionKey: keyOf(bot),
          fork: true,
          category: replyMark + source.id,
          label,
        });
      const open = async (): Promise<string | undefined> => {
        const now = clock.now();
        // The window may end before it hears that the thread is there.
        take(key, first, id);
        try {
          await create(title);
        } catch (error) {
          // The answer to an earlier try may have got lost.
          const sessions = await latestSessions(store, latest);
          const there = sessions?.some((session) => session.key === key);
          if (!there && !/label/i.test(messageOf(error))) {
            if (sessions) drop(key, id);
            throw error;
          }
          const seconds = String(new Date(now).getSeconds()).padStart(2, "0");
          if (!there) await create(`${title} · ${clockText(now)}:${seconds}`);
        }
        if (signal?.aborted) {
          drop(key, id);
          await ask(store, "sessions.delete", { key, deleteTranscript: true });
          return undefined;
        }
        // A listing that is under way does not know of it.
        listing("");
        const thread: ThreadInfo = { key, bot, title, status: "running", updatedAt: now, from: source.id };
        store.patch(({ threads }) => ({
          threads: { ...threads, [key]: thread },
          thread: key,
          threadAt: bot,
        }));
        return key;
      };
      await wakeLink(store);
      if (signal?.aborted) return undefined;
      const opened = await open();
      // From here on the thread shows what comes of it.
      if (opened) void deliver(key, id).then(store.soonThreads);
      return opened;
    },

    takeOverThread(key, items) {
      outbox.set(key, [...items, ...outbox.of(key)]);
      change(key, { unsent: hasFailed(key) || undefined });
      return inTurn(key, async () => {
        await linkBack(store);
        const opening = openingOf(key);
        // Where the thread was not made, its first words still stand where they were written.
        if (items.some(({ nonce }) => nonce === opening) && !(await exists(key))) return drop(key, opening);
        // What the last run of the application left may have arrived after all.
        await store.loadThread(key);
        for (const { nonce, line } of items) if (line.send?.state === "queued") await tryOnce(key, nonce);
        store.soonThreads();
      });
    },

    async stopThread(key) {
      store.tell("over", { key });
      try {
        await host.call("chat.abort", { ...chatOf(key), userInitiated: true });
        store.fault(key, "");
      } catch (error) {
        store.fault(key, `没能停下来：${messageOf(error)}`);
      }
    },

    async closeThread(key) {
      try {
        await host.call("sessions.patch", { key, archived: true });
        store.fault(key, "");
      } catch (error) {
        return store.fault(key, `没能关闭：${messageOf(error)}`);
      }
      store.patch(({ thread }) => (thread === key ? { thread: undefined } : {}));
      await store.loadThreads();
    },
  };
}
