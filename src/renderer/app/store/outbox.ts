import { type Clock, wait } from "../../../shared/clock.ts";
import {
  isRecord,
  list,
  namedTexts,
  number,
  type Raw,
  record,
  records,
  string,
  texts,
  worded,
} from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import { type UserLine, unsent } from "../model/lines.ts";
import { holdFor, type Locks, lastWords } from "../surroundings/locks.ts";
import { entriesUnder, keysOf, type PageStorage, readJson } from "../surroundings/surroundings.ts";
import type { OutboxItem } from "./ops.ts";
import { createOutboxFiles, type FileTable } from "./outbox-files.ts";
import { roundFrom } from "./rounds.ts";

/** Neither with the gateway nor given up. */
export const isOpen = ({ accepted, line }: OutboxItem): boolean => !accepted && line.send?.state !== "failed";

/** The messages that this window has on their way, by chat and in order. */
export interface Outbox {
  chats(): string[];
  of(chat: string): readonly OutboxItem[];
  find(chat: string, nonce: string): OutboxItem | undefined;
  /** The same, behind what waits for the link in the other windows, which they will send. */
  inSight(chat: string): readonly OutboxItem[];
  /** Looks what waits there now, and answers in which chats that has changed. */
  lookAround(): Promise<string[]>;
  set(chat: string, items: readonly OutboxItem[]): void;
  /** Hears in which chat what this window has on its way has changed. */
  subscribe(listener: (chat: string) => void): () => void;
  /** Whether the next window will find what is kept. */
  lasts(): Promise<boolean>;
  /** The gateway that these marks tell was left: nothing here is for the next one. */
  setAside(marks: readonly string[]): void;
  /** What was set aside for the gateway that is there now. */
  takeBack(same: (marks: readonly string[]) => boolean): [chat: string, items: readonly OutboxItem[]][];
  /** Takes over, when their time has come, the messages of windows that are there now and end before this one. */
  inherit(take: (chat: string, items: OutboxItem[]) => void, aside: () => void): void;
}

interface Surroundings {
  storage: PageStorage;
  locks: Locks;
  clock: Clock;
  uuid(): string;
  saved(): Promise<boolean>;
  /** Has read what the other windows had kept under this key until now. */
  catchUp(key: string): Promise<unknown>;
  /** Tells one run of the application from the next; nothing where that can't be told. */
  run(): Promise<string | undefined>;
  files: FileTable;
}

type Held = ReadonlyMap<string, string | undefined>;
type Chats = ReadonlyMap<string, readonly OutboxItem[]>;

/** What waits for a gateway that was left. */
interface Aside {
  marks: readonly string[];
  chats: Chats;
}

/** No chat has these ids. */
const asideKey = "aside:";
const runKey = "run:";

/** Each window writes under a key of its own, which it also holds as a lock: no two ever write the same one. */
const prefix = "halvex.outbox";
export const isOutbox = (key: string): boolean => key.startsWith(prefix);

export function createOutbox(surroundings: Surroundings): Outbox {
  const { storage, locks, clock, uuid, saved, catchUp, run } = surroundings;
  const files = createOutboxFiles(surroundings.files);
  const own = `${prefix}.${uuid()}`;
  /** The keys that are its own, or wait for their window's end. */
  const known = new Set([own]);
  const taken = new Set<string>();
  let thisRun: string | undefined;
  const running = run()
    .then((told) => {
      thisRun = told;
      if (chats.size > 0) keep();
    })
    .catch(() => {});
  const chats = new Map<string, readonly OutboxItem[]>();
  const listeners = new Set<(chat: string) => void>();
  let aside: readonly Aside[] = [];
  let around: Chats = new Map();
  holdFor(locks, own);

  function keep(): void {
    const all = [chats, ...aside.map((one) => one.chats)].flatMap((some) => [...some.values()]);
    files.keep(all.flatMap((items) => items.filter(isKept)));
    const text = textOf(chats, aside, thisRun);
    if (text) storage.setItem(own, text);
    else storage.removeItem(own);
  }

  const untaken = (items: readonly OutboxItem[]): OutboxItem[] => {
    const news = items.filter(({ nonce }) => !taken.has(nonce));
    for (const { nonce } of news) taken.add(nonce);
    return news;
  };

  function set(chat: string, items: readonly OutboxItem[]): void {
    if (items.length > 0) chats.set(chat, items);
    else chats.delete(chat);
    keep();
    for (const listener of [...listeners]) listener(chat);
  }

  return {
    chats: () => [...chats.keys()],
    of: (chat) => chats.get(chat) ?? [],
    find: (chat, nonce) => chats.get(chat)?.find((item) => item.nonce === nonce),
    inSight: (chat) => [...(around.get(chat) ?? []), ...(chats.get(chat) ?? [])],

    async lookAround() {
      await running;
      const before = around;
      const noncesIn = (all: Chats, chat: string) => all.get(chat)?.map(({ nonce }) => nonce) ?? [];
      const now = new Map<string, OutboxItem[]>();
      for (const key of keysOf(storage)) {
        if (!isOutbox(key) || key === own) continue;
        const { [asideKey]: _, [runKey]: run, ...left } = record(readJson(storage, key));
        if (run !== thisRun) continue;
        for (const [chat, items] of Object.entries(left)) {
          const known = noncesIn(before, chat);
          // What goes out within a moment needs no place here before the transcript has it, unless its card could be
          // answered here once more.
          const waits = ({ nonce, line, answers }: Raw) => {
            const { state } = record(record(line).send);
            return (
              state === "queued" ||
              (state === "sending" && (answers !== undefined || known.includes(string(nonce))))
            );
          };
          const waiting = records(items)
            .filter(waits)
            .flatMap((item) => elsewhere(item, clock.now()));
          if (waiting.length > 0) now.set(chat, [...(now.get(chat) ?? []), ...waiting]);
        }
      }
      around = now;
      return [...new Set([...before.keys(), ...now.keys()])].filter(
        (chat) => noncesIn(before, chat).join() !== noncesIn(now, chat).join(),
      );
    },

    set,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    lasts: saved,

    setAside(marks) {
      if (chats.size === 0) return;
      aside = [...aside, { marks, chats: new Map(chats) }];
      chats.clear();
      keep();
    },

    takeBack(same) {
      const back = aside.filter(({ marks }) => same(marks));
      if (back.length === 0) return [];
      aside = aside.filter((one) => !back.includes(one));
      return back.flatMap((one) => [...one.chats]);
    },

    inherit(take, setAside) {
      for (const [thread, lines] of entriesUnder(storage, formerThreads))
        void running.then(() => {
          take(thread, untaken(records(lines).flatMap(fromThread(clock.now()))));
          storage.removeItem(formerThreads + thread);
        });
      for (const key of keysOf(storage)) {
        if (!isOutbox(key) || known.has(key)) continue;
        known.add(key);
        locks.request(key, async () => {
          await wait(clock, lastWords);
          await running;
          await catchUp(key);
          const { [asideKey]: waiting, [runKey]: run, ...left } = record(readJson(storage, key));
          // While the application runs on, what waited for the link in that window goes on waiting in this one.
          const runsOn = run !== undefined && run === thisRun;
          const held = await files.of([left, ...records(waiting).map((one) => record(one.chats))]);
          if (waiting) {
            const all = records(waiting).map((one) => asideOf(one, clock.now(), held));
            const news = all.map(({ marks, chats }) => ({
              marks,
              chats: new Map([...chats].map(([chat, items]) => [chat, untaken(items)])),
            }));
            aside = [...aside, ...news];
            keep();
            setAside();
          }
          for (const [chat, items] of chatsOf(left, clock.now(), runsOn, held)) {
            const taken = new Set(items.map(({ nonce }) => nonce));
            const others = around.get(chat)?.filter(({ nonce }) => !taken.has(nonce)) ?? [];
            around = new Map(around).set(chat, others);
            take(chat, untaken(items));
          }
          storage.removeItem(key);
          // Should it come back, something of it had not been heard of yet.
          known.delete(key);
        });
      }
    },
  };
}

/** Where earlier versions kept what was not sent in a thread, by its key. */
const formerThreads = "halvex.thread.";
const fromThread =
  (now: number) =>
  (line: Raw): OutboxItem[] => {
    const message = [line.quote && `[回复：${line.quote}]`, line.text].filter(Boolean).join("\n");
    return itemOf({ nonce: line.id, message, line, replaces: line.instead }, now, false);
  };

/** Only its own window can take back what waits there. */
function elsewhere(raw: Raw, now: number): OutboxItem[] {
  const { since, offlineAt } = record(record(raw.line).send);
  const written = number(offlineAt);
  const send = {
    state: "sending" as const,
    since: number(since) ?? now,
    ...(written !== undefined && { offlineAt: written }),
  };
  return itemOf(raw, now, true).map((item) => ({ ...item, line: { ...item.line, send } }));
}

const chatsOf = (raw: Raw, now: number, runsOn = false, held?: Held): Map<string, OutboxItem[]> =>
  new Map(
    Object.entries(raw).map(([chat, items]) => [
      chat,
      list(items).flatMap((item) => itemOf(record(item), now, runsOn, held)),
    ]),
  );

const asideOf = ({ marks, chats }: Raw, now: number, held: Held): Aside => ({
  marks: list(marks).map(worded),
  chats: chatsOf(record(chats), now, false, held),
});

/** The next window has to know of it. */
const isKept = ({ accepted, instead, round }: OutboxItem): boolean => (!accepted || !!round) && !instead;

const openIn = (chats: Chats) =>
  Object.fromEntries(
    [...chats].flatMap(([chat, items]) => {
      const open = items.filter(isKept);
      return open.length > 0 ? [[chat, open.map(withoutBytes)]] : [];
    }),
  );

/** Empty when nothing is left to keep. */
function textOf(chats: Chats, aside: readonly Aside[], run?: string): string {
  const waiting = aside.map((one) => ({ marks: one.marks, chats: openIn(one.chats) }));
  const all = { ...openIn(chats), ...(waiting.length > 0 && { [asideKey]: waiting }) };
  return Object.keys(all).length > 0 ? JSON.stringify({ ...all, [runKey]: run }) : "";
}

/** Their files are kept apart. */
const withoutBytes = ({ attachments, ...item }: OutboxItem) => ({
  ...item,
  attachments: attachments.map(({ blob: _, ...file }) => ({ ...file, content: "" })),
});

/** The line of a message that outlived its window: it did not get through. */
function keptLine(id: string, { text, files, quote, to, at, send }: Raw, now: number): UserLine {
  const { since, error } = record(send);
  return {
    id,
    role: "user",
    text: worded(text),
    files: texts(files),
    ...(typeof quote === "string" && { quote }),
    ...(typeof to === "string" && { to }),
    at: number(at) ?? now,
    send: { state: "failed", since: number(since) ?? now, error: worded(error) || unsent },
  };
}

function itemOf(
  {
    nonce,
    message,
    line,
    attachments,
    uploaded,
    after,
    quoted,
    replaces,
    coming,
    accepted,
    answers,
    said,
    round,
  }: Raw,
  now: number,
  runsOn: boolean,
  held: Held = new Map(),
): OutboxItem[] {
  const raw = record(line);
  if (typeof nonce !== "string" || typeof raw.text !== "string" || typeof message !== "string") return [];
  const kept = keptLine(nonce, raw, now);
  const sent = namedTexts(uploaded);
  // Of a large file only what the gateway has outlives its window; a meeting can be written anew.
  const files = records(attachments)
    .map((file) => ({ ...fileOf(file), content: held.get(worded(file.id)) ?? "" }))
    .filter(({ id, content, ref, meeting }) => content || ref || meeting || sent[id]);
  const { state, since, offlineAt = since } = record(raw.send);
  const goesOn =
    runsOn && !coming && !isRecord(round) && state !== "failed" && files.length === kept.files.length;
  const queued = { state: "queued" as const, since: now, offlineAt: number(offlineAt) ?? now };
  return [
    {
      nonce,
      message,
      ...(typeof after === "string" && { after }),
      ...(typeof quoted === "string" && { quoted }),
      ...(isRecord(round) && { round: roundFrom(round), accepted: number(accepted) }),
      ...(typeof replaces === "string" && { replaces }),
      ...(typeof answers === "string" && { answers }),
      ...(typeof said === "string" && { said }),
      line: goesOn ? { ...kept, send: queued } : kept,
      attachments: files,
      uploaded: sent,
    },
  ];
}

const fileOf = ({
  id,
  name,
  type,
  mimeType,
  size,
  origin,
  ref,
  meeting,
}: Raw): Omit<Attachment, "content"> => ({
  ...(meeting === true && { meeting }),
  ...(typeof ref === "string" && { ref }),
  id: worded(id),
  name: worded(name),
  type: type === "image" ? "image" : "file",
  mimeType: worded(mimeType),
  size: number(size) ?? 0,
  origin: worded(origin),
});
