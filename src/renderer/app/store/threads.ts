import { cut, moment, type Raw, record, text, worded } from "../../../shared/read.ts";
import { messageOf, unvendor } from "../../../shared/scrub.ts";
import { ask } from "../chats/ask.ts";
import { allSessions, latestSessions } from "../chats/sessions.ts";
import { askHistory, pagesOf } from "../chats/transcript-pages.ts";
import { faultOf } from "../model/faults.ts";
import { failureOf, type HistoryReader, historyOf } from "../model/history.ts";
import { type ChatLine, isUnsent, type RunFailure, type UserLine } from "../model/lines.ts";
import { isRoom } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { chatOf, idOf, isThreadKey, keyOf } from "../model/session-keys.ts";
import { summaryOf } from "../model/status.ts";
import { cleanBot, plain, said, sendable, textOf } from "../model/text.ts";
import { clockText } from "../model/time.ts";
import { withLines } from "./arrivals.ts";
import type { Runs, Threads, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { wakeLink } from "./link-ready.ts";
import { createNewest } from "./newest.ts";
import { keptLine } from "./outbox.ts";
import { endWarning, post, warnIfFleeting } from "./post.ts";
import { keepUnsent, loadUnsent } from "./saved.ts";
import type { ThreadInfo } from "./state.ts";

const relistRests = 1000;
/** So long a gateway that could not list its sessions is left alone. */
const troubled = 5000;
const reloadRests = 1500;
const history = { limit: 200, maxChars: 20_000, toolResultMaxChars: 2000 };
/** A thread opens with something to read. */
const opening = { lines: 4, pages: 5 };
const replyMark = "halvex-reply:";
const nameless = "异步任务";
/** After a reply so many sessions are listed anew; those that changed longest ago stay as they are known. */
const latest = 200;
/** A chat asks for the previews of older tasks where it shows them. */
const previewed = 30;

const changed = ({ updatedAt }: Raw): number => moment(updatedAt) ?? 0;

const flat = (words: string): string => words.replace(/\s+/g, " ").trim();
/** A Bot that has nothing to add ends with a mark for that. */
const spoken = (words: string): string => said(cleanBot(words));

const titleOf = (message: string): string => cut(flat(message), 24);

/** The id by which a reply thread's first message is known again: it is in the thread's key. */
const openingOf = (key: string): string => key.slice(key.lastIndexOf(":") + 1);

/** What tells a line from others also in a copy, where ids may be places alone. */
const markOf = (line: ChatLine): string => [line.role, line.at, "text" in line && line.text].join(" ");

/**
 * The lines of the thread itself: a reply thread's transcript begins with a copy of the main chat. Nothing where no line
 * tells the beginning. `known` are the lines that this device has of it.
 */
function sinceFork(
  lines: ChatLine[],
  key: string,
  known: readonly ChatLine[],
  main: readonly ChatLine[],
  { from, title = "" }: Partial<ThreadInfo> = {},
): ChatLine[] | undefined {
  const place = (find: "findIndex" | "findLastIndex", fits: (line: UserLine) => boolean) =>
    lines[find]((line) => line.role === "user" && fits(line));
  const first = openingOf(key);
  // More may have been said there before the first message got through.
  const sent = new Set(known.map((line) => line.role === "user" && line.nonce));
  const opening = sent.has(first)
    ? place("findIndex", ({ nonce }) => nonce !== undefined && sent.has(nonce))
    : place("findLastIndex", ({ nonce }) => nonce === first);
  if (opening >= 0) return lines.slice(opening);
  if (from === undefined) return lines;
  const unsent = known.filter(isUnsent).find(({ nonce }) => nonce === first);
  if (unsent?.send.state === "sending") return [];

  const copied = new Set(main.map(markOf));
  const fork = lines.findLastIndex((line) => copied.has(markOf(line)));
  if (fork >= 0) return lines.slice(fork + 1);
  if (unsent) return [];

  // A title that was taken has a time behind it.
  const titled = (line: UserLine) => `${title} · `.startsWith(`${titleOf(line.text).trimEnd()} · `);
  const quotes = ({ quote }: UserLine) => quote !== undefined;
  const start = [
    place("findLastIndex", (line) => quotes(line) && titled(line)),
    place("findIndex", titled),
    place("findLastIndex", quotes),
  ].find((at) => at >= 0);
  return start === undefined ? undefined : lines.slice(start);
}

/** Messages that did not reach the gateway stay among those that did. */
function withUnsent(lines: ChatLine[], before: readonly ChatLine[]): ChatLine[] {
  const sent = new Set(lines.map((line) => (line.role === "user" ? line.nonce : undefined)));
  const unsent = before.flatMap((line, place) =>
    isUnsent(line) && !sent.has(line.nonce) ? { line, after: before[place - 1]?.id } : [],
  );
  return unsent.length > 0 ? withLines(lines, unsent) : lines;
}

export function createThreads(store: Core & Typing & Runs & Threads): Threads {
  const { host, clock, work } = store;
  /** By key: the thread's preview, and the change that it belongs to. */
  const previews = new Map<string, { at: number; text?: string }>();
  const readers = new Map<string, HistoryReader>();
  const reloads = new Set<string>();
  /** Threads whose reply has ended, although its turn stands until the transcript shows it. */
  const ended = new Set<string>();
  const listing = createNewest();
  const loading = createNewest();
  let relisting: (() => void) | undefined;
  /** All threads are known; what changes from now on is among the latest. */
  let known = false;

  function listAfter(ms: number): void {
    relisting?.();
    relisting = clock.after(ms, list);
  }

  const idle = (key: string) => !store.snapshot().live[key];

  /** Changes a listed thread. */
  function change(key: string, news: Partial<ThreadInfo>): void {
    store.patch(({ threads }) => {
      const thread = threads[key];
      const same = !thread || equal(thread, { ...thread, ...news });
      return same ? {} : { threads: { ...threads, [key]: { ...thread, ...news } } };
    });
  }

  /** Why the thread's last reply failed, if it did; a listing may call it done all the same. */
  function setFailure(key: string, failure?: RunFailure): void {
    if (!equal(store.snapshot().failures[key], failure))
      store.patch(({ failures }) => ({ failures: { ...failures, [key]: failure } }));
    if (failure) change(key, { status: "failed" });
  }

  /** What an earlier window could not send there is still to be sent. */
  const linesOf = (key: string): ChatLine[] =>
    store.snapshot().threadLines[key] ??
    loadUnsent(store.storage, key).map((raw) => {
      const nonce = worded(raw.id);
      return { ...keptLine(nonce, raw, clock.now()), nonce };
    });

  function setLines(key: string, lines: ChatLine[]): void {
    const before = linesOf(key);
    store.patch(({ threadLines }) => ({ threadLines: { ...threadLines, [key]: lines } }));
    // Another window may have kept some there that this one doesn't know.
    if ([...before, ...lines].some(isUnsent)) keepUnsent(store.storage, key, lines);
  }

  /** The transcript may show the line by now. */
  function changeLine(key: string, line: UserLine): void {
    const lines = linesOf(key);
    const place = lines.findIndex(({ id }) => id === line.id);
    if (place >= 0) setLines(key, lines.with(place, line));
  }

  async function list(): Promise<void> {
    const newest = listing("");
    const whole = !known;
    const more = { includeLastMessage: true };
    const sessions = whole ? await allSessions(store, more) : await latestSessions(store, latest, more);
    if (!newest()) return;
    // Without a link the next one lists them.
    if (!sessions) return store.snapshot().link.phase === "ready" ? listAfter(troubled) : undefined;
    known = true;
    const { bots, threads: before, thread: open } = store.snapshot();
    const ids = new Set(bots.filter(({ room }) => !room).map(({ id }) => id));
    const told = sessions.flatMap((row) => threadFrom(row, ids));
    const since = whole || sessions.length < latest ? 0 : Math.min(...sessions.map(changed));
    const older = Object.values(before).filter(({ bot, updatedAt }) => updatedAt < since && ids.has(bot));
    const threads = Object.fromEntries(
      [...told, ...older].map((thread) => {
        const old = before[thread.key];
        return [thread.key, old && equal(old, thread) ? old : thread];
      }),
    );
    if (!equal(before, threads)) store.patch({ threads });
    // What was said there while nobody listened.
    if (open && !work.subscribed.has(open)) store.loadThread(open);
    for (const { key, status } of told) if (status === "running" || key === open) store.watchThread(key);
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

  function threadFrom(row: Raw, bots: ReadonlySet<string>): ThreadInfo[] {
    const { key, parentSessionKey: parent, status, category } = row;
    const bot = typeof parent === "string" ? idOf(parent) : undefined;
    if (typeof key !== "string" || !key || !bot || parent !== keyOf(bot) || !bots.has(bot)) return [];
    if (row.archived === true) return [];
    const updatedAt = changed(row);
    const known = previews.get(key);
    const last = record(row.lastAssistantMessage).text ?? row.lastMessagePreview;
    const preview =
      known?.at === updatedAt ? known.text : typeof last === "string" ? summaryOf(spoken(last)) : undefined;
    const running = status === "running" || status === "queued" || !idle(key);
    const failed = store.snapshot().failures[key] !== undefined;
    return [
      {
        key,
        bot,
        title: text(row.label) || text(row.displayName) || text(row.derivedTitle) || nameless,
        status: running ? "running" : (!status || status === "done") && !failed ? "done" : "failed",
        updatedAt,
        ...(preview !== undefined && { preview }),
        ...(typeof category === "string" &&
          category.startsWith(replyMark) && { from: category.slice(replyMark.length) }),
      },
    ];
  }

  /** Whoever looks at the thread waits for it; without a link the next one brings it. */
  function readAgain(key: string): void {
    const waits = () => store.snapshot().thread === key && store.snapshot().link.phase === "ready";
    if (waits()) clock.after(troubled, () => waits() && store.loadThread(key));
  }

  const dropLine = (key: string, id: string): void =>
    setLines(
      key,
      linesOf(key).filter((line) => line.id !== id),
    );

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

  const sending = (line: UserLine): UserLine => ({
    ...line,
    send: { state: "sending", since: clock.now() },
  });

  async function say(key: string, typed: string, id: string): Promise<void> {
    const bot = idOf(key);
    const message = sendable(typed);
    if (!bot || !message) return;
    const line = lineOf(message, id);
    setLines(key, [...linesOf(key).filter((one) => one.id !== id), sending(line)]);
    setFailure(key);
    store.fault(key, "");
    change(key, { status: "running" });
    const endTurn = store.begin(key);
    store.watchThread(key);
    const waits = () => linesOf(key).some((one) => one.id === id && isUnsent(one));
    if (store.snapshot().link.phase !== "ready") warnIfFleeting(store, key, waits);
    try {
      await wakeLink(store);
      store.claim(key, await post(store, { sessionKey: key, agentId: bot, message, idempotencyKey: id }));
      changeLine(key, line);
      if (!linesOf(key).some(isUnsent)) endWarning(store, key);
    } catch (error) {
      endTurn();
      // Without a link no listing tells it.
      if (idle(key)) change(key, { status: "done" });
      changeLine(key, { ...line, send: { state: "failed", since: clock.now(), error: messageOf(error) } });
      warnIfFleeting(store, key, waits);
      store.soonThreads();
    }
  }

  store.on("ended", () => store.soonThreads());
  store.on("lapsed", ({ key }) => isThreadKey(key) && store.nudgeThread(key));

  return {
    loadThreads() {
      known = false;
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

    async openThread(key) {
      store.patch({ thread: key });
      if (key === undefined) return;
      store.watchThread(key);
      await store.loadThread(key);
    },

    async loadThread(key) {
      const bot = idOf(key);
      if (!bot) return;
      const newest = loading(key);
      const read = readers.get(key) ?? historyOf(bot);
      readers.set(key, read);
      const pages: (readonly unknown[])[] = [];
      let lines: ChatLine[] = [];
      try {
        for await (const { messages } of pagesOf(store, key, history)) {
          pages.unshift(messages);
          const all = read(pages.flat(), !idle(key) && !ended.has(key), clock.now());
          const { lines: chats, threads } = store.snapshot();
          const own = sinceFork(all, key, linesOf(key), chats[bot] ?? [], threads[key]);
          // What a long thread began with may be further back.
          lines = own ?? all;
          const readable = all.filter(({ role }) => role === "user" || role === "bot");
          const enough = own === all ? readable.length >= opening.lines : own !== undefined;
          if (enough || pages.length === opening.pages) break;
        }
      } catch {
        if (pages.length === 0) return readAgain(key);
      }
      if (!newest()) return;
      setLines(key, withUnsent(lines, linesOf(key)));
      const failure = failureOf(pages.flat());
      if (failure !== "keep" && (idle(key) || ended.has(key)))
        setFailure(key, failure && { ...failure, raw: unvendor(failure.raw) });
    },

    nudgeThread(key) {
      if (reloads.has(key)) return;
      reloads.add(key);
      clock.after(reloadRests, () => {
        reloads.delete(key);
        if (store.snapshot().thread === key) store.loadThread(key);
        store.soonThreads();
      });
    },

    watchThread(key) {
      if (work.subscribed.has(key)) return;
      work.subscribed.add(key);
      host
        .call("sessions.messages.subscribe", { key, agentId: chatOf(key).agentId })
        .catch(() => work.subscribed.delete(key));
    },

    async threadEvent(key, event, data) {
      if (event === "session.message") return store.nudgeThread(key);
      if (event === "session.tool" || (event === "agent" && data.stream === "tool"))
        return store.tool(key, data);
      if (event === "agent") return store.stage(key, data);
      if (event !== "chat") return;
      if (data.state === "delta") {
        store.feed(key, "chat", data);
        change(key, { status: "running" });
      } else if (data.state === "final" || data.state === "aborted" || data.state === "error") {
        const started = store.snapshot().live[key]?.startedAt;
        ended.add(key);
        await store.loadThread(key);
        ended.delete(key);
        if (data.state === "error" && !store.snapshot().failures[key])
          setFailure(key, { raw: faultOf(data) });
        end(key, started);
        store.loadThreads();
      }
    },

    sendThread: (key, typed) => say(key, typed, store.uuid()),

    async resendInThread(key, { id, quote, text }) {
      await say(key, quote === undefined ? text : `[回复：${quote}]\n${text}`, id);
    },

    discardInThread: dropLine,

    async replyInThread(bot, source, typed, { id = store.uuid(), signal } = {}) {
      const message = typed.trim();
      if (!message || isRoom(bot)) return undefined;
      const key = `agent:${bot}:dashboard:${id}`;
      const title = titleOf(message);
      const quote = cut(flat(plain(source.text)), 80);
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
      await wakeLink(store);
      if (signal?.aborted) return undefined;
      const now = clock.now();
      // The window may end before it hears that the thread is there.
      keepUnsent(store.storage, key, [sending(lineOf(first, id))]);
      try {
        await create(title);
      } catch (error) {
        // The answer to an earlier try may have got lost.
        const sessions = await latestSessions(store, latest);
        const there = sessions?.some((session) => session.key === key);
        if (!there && !/label/i.test(messageOf(error))) {
          if (sessions) keepUnsent(store.storage, key, []);
          throw error;
        }
        const seconds = String(new Date(now).getSeconds()).padStart(2, "0");
        if (!there) await create(`${title} · ${clockText(now)}:${seconds}`);
      }
      if (signal?.aborted) {
        keepUnsent(store.storage, key, []);
        await ask(store, "sessions.patch", { key, archived: true });
        return undefined;
      }
      // A listing that is under way does not know of it.
      listing("");
      const thread: ThreadInfo = { key, bot, title, status: "running", updatedAt: now, from: source.id };
      store.patch(({ threads }) => ({ threads: { ...threads, [key]: thread }, thread: key }));
      // From here on the thread shows what comes of it.
      say(key, first, id).then(store.soonThreads);
      return key;
    },

    async stopThread(key) {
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
      if (!store.snapshot().threads[key]) keepUnsent(store.storage, key, []);
    },
  };
}
