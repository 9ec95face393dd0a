import { cut } from "../../../shared/read.ts";
import type { Approval } from "../../../shared/records.ts";
import { reasonOf } from "./faults.ts";
import { type ChatLine, lastAsked, type RunFailure } from "./lines.ts";
import { previewOf } from "./roles.ts";
import { idOf } from "./session-keys.ts";
import { awaiting, undeleted, unread } from "./status.ts";
import type { ThreadInfo } from "./thread-info.ts";

type PerChat<T> = Readonly<Record<string, T>>;

/** What of a page's state the chats tell; see the store for the keys. */
export interface ToldState {
  lines: PerChat<readonly ChatLine[]>;
  hiddenLines: PerChat<readonly string[]>;
  seen: PerChat<string>;
  failures: PerChat<RunFailure | undefined>;
  settled: PerChat<{ at: number; ok: boolean }>;
  visits: PerChat<number>;
  threads: PerChat<Pick<ThreadInfo, "bot" | "room" | "status" | "closed" | "updatedAt">>;
  threadLines: PerChat<readonly ChatLine[]>;
  threadNews: PerChat<string>;
  missed: PerChat<string>;
  unanswered: PerChat<string>;
}

const everyTable: Record<keyof ToldState, true> = {
  lines: true,
  hiddenLines: true,
  seen: true,
  failures: true,
  settled: true,
  visits: true,
  threads: true,
  threadLines: true,
  threadNews: true,
  missed: true,
  unanswered: true,
};

/** All that may change what a chat has to tell, but for its cards. */
export const toldTables = Object.keys(everyTable) as (keyof ToldState)[];

/** A message did not go out, nobody allowed something in time, or an answer did not come about. */
export type Stuck = "unsent" | "missed" | "failed";

/** What a chat has to tell those who don't look at it. Whatever tells of chats asks here. */
export interface Telling {
  /** What the Bot waits for the person to do. */
  waits?: string;
  /** How much of it nobody has seen, answers in threads included. */
  unread: number;
  /** The thread in which the last of them came. */
  thread?: { title: string; failed: boolean };
  /** What has not come about, and won't by itself. */
  stuck?: { why: Stuck; text: string };
  /** The person has not been there since it got stuck. */
  alarming: boolean;
}

const longest = 200;

/** A line in a few words; a picture or a file of a Bot is told by its name. */
export const wordsOf = (line: ChatLine): string =>
  cut(previewOf(line) || (line.role === "bot" ? line.files.join("、") : ""), longest);

const left = new WeakMap<readonly ChatLine[], string>();

/** The last message of a chat that did not go out, and won't by itself; empty without one. */
function unsentIn(lines: readonly ChatLine[] = []): string {
  const known = left.get(lines);
  if (known !== undefined) return known;
  const line = lines.findLast((one) => one.role === "user" && one.send?.state === "failed");
  const text = line?.role === "user" ? cut(line.text || line.files.join("、"), longest) : "";
  left.set(lines, text);
  return text;
}

/** What the list says of it. */
export const threadWords = ({ failed }: NonNullable<Telling["thread"]>): string =>
  failed ? "线程里没做完：" : "线程里回了：";

type Threads = Pick<ToldState, "threads" | "threadLines">;

/** What the Bot waits for the person to do in a thread. */
export function awaitingIn({ threads, threadLines }: Threads, key: string): string | undefined {
  const thread = threads[key];
  return thread && !thread.closed && thread.status !== "running" ? awaiting(threadLines[key]) : undefined;
}

interface Question {
  text: string;
  at: number;
}

let asides: (Threads & { questions: ReadonlyMap<string, Question> }) | undefined;

/** The last question of all threads by the chat beside which they stand, looked up once for all chats. */
function questionsAside({ threads, threadLines }: Threads): ReadonlyMap<string, Question> {
  if (asides?.threads === threads && asides.threadLines === threadLines) return asides.questions;
  const questions = new Map<string, Question>();
  for (const key in threadLines) {
    const text = awaitingIn({ threads, threadLines }, key);
    if (text === undefined) continue;
    // The question itself has no time.
    const { bot, room = bot, updatedAt: at } = threads[key]!;
    if (at >= (questions.get(room)?.at ?? 0)) questions.set(room, { text, at });
  }
  asides = { threads, threadLines, questions };
  return questions;
}

/** Whoever has gone on in the chat since leaves it, as they would there. */
function awaitingAside(state: ToldState, chat: string): string | undefined {
  const question = questionsAside(state).get(chat);
  return question && question.at >= (lastAsked(state.lines[chat])?.at ?? 0) ? question.text : undefined;
}

/** `approvals` are those of the chat that still count. */
export function tellingOf(state: ToldState, chat: string, approvals: readonly Approval[] = []): Telling {
  const { lines, hiddenLines, seen, failures, settled, visits, threads, threadNews, missed } = state;
  const news = Object.keys(threadNews).filter((key) => idOf(key) === chat);
  const last = news.at(-1);
  const unsent = unsentIn(lines[chat]);
  const failure = failures[chat];
  const ended = settled[chat];
  const late = missed[chat];
  const silence = state.unanswered[chat];
  return {
    waits: awaiting(undeleted(lines[chat], hiddenLines[chat]), approvals) ?? awaitingAside(state, chat),
    unread: unread(lines[chat], seen[chat]) + news.length,
    thread:
      last === undefined
        ? undefined
        : { title: threadNews[last]!, failed: threads[last]?.status === "failed" },
    stuck: unsent
      ? { why: "unsent", text: unsent }
      : late !== undefined
        ? { why: "missed", text: late }
        : silence !== undefined
          ? { why: "failed", text: silence }
          : failure && { why: "failed", text: reasonOf(failure.raw, failure.reason) },
    alarming:
      unsent !== "" ||
      late !== undefined ||
      silence !== undefined ||
      (failure !== undefined && ended?.ok === false && ended.at > (visits[chat] ?? 0)),
  };
}
