import { list, moment, record } from "../../../shared/read.ts";
import { roomId } from "../../app/model/rooms.ts";
import { cleanUser, plain } from "../../app/model/text.ts";
import type { ThreadInfo } from "../../app/store/state.ts";

/** A message that the gateway found. */
export interface SearchHit {
  chat: string;
  /** The Bot whose session held it. */
  from: string;
  /** The session of the background task or reply thread that held it. */
  thread?: string;
  /** The message, and its line in the chat. */
  line: string;
  role: "user" | "assistant";
  /** 0 when the gateway does not say. */
  at: number;
  snippet: string;
}

const system = /^\s*…?\s*\[(?:halvex-event|halvex-kickoff|reaction:|reaction-rule|group-handoff)/;

/** The messages that a person would know again, each once. */
export function hitsOf(
  results: unknown,
  isKnown: (chat: string) => boolean,
  threads: Readonly<Record<string, ThreadInfo>>,
): SearchHit[] {
  const hits = new Map<string, SearchHit>();
  for (const result of list(results)) {
    const { sessionKey, messageId: line, role, snippet, timestamp } = record(result);
    if (typeof sessionKey !== "string" || typeof line !== "string" || typeof snippet !== "string") continue;
    const place = placeOf(sessionKey, threads);
    const user = role === "user";
    if (!line || !place || !isKnown(place.chat) || system.test(snippet)) continue;
    if (user && /NO_REPLY|HEARTBEAT/.test(snippet)) continue;
    const text = wordsIn(snippet, user);
    if (text === "") continue;
    // What a person writes in a room reaches every member.
    const same = user && place.room ? `${place.chat} ${text}` : `${place.chat}\n${line}`;
    if (hits.has(same)) continue;
    const { chat, from, thread } = place;
    hits.set(same, {
      chat,
      from,
      ...(thread && { thread }),
      line,
      role: user ? "user" : "assistant",
      at: moment(timestamp) ?? 0,
      snippet: text,
    });
  }
  return [...hits.values()];
}

/** The chat that shows a session's messages. */
function placeOf(key: string, threads: Readonly<Record<string, ThreadInfo>>) {
  const [, from, rest] = /^agent:([^:]+):(.+)$/s.exec(key) ?? [];
  if (from === undefined || rest === undefined) return undefined;
  if (rest.startsWith("group-")) return { chat: roomId(rest.slice("group-".length)), from, room: true };
  if (rest === "main") return { chat: from, from };
  return /^(?:dashboard|subagent):/.test(rest) && Object.hasOwn(threads, key)
    ? { chat: threads[key]!.room ?? from, from, thread: key }
    : undefined;
}

/** The files that came with a message have lines of their own there, which a snippet may have joined with the others. */
const sentFiles = /(^|\s|…)MEDIA:(?:.*?\.\w{2,5}(?=\s|$)|.*)/gm;

/** Of links that were cut in half their words are left, and of addresses and marks nothing. */
const whole = (snippet: string): string =>
  snippet
    .replace(/^…\s*(?:([^[\]\n]*)\]\([^()\s]*\)|[!-~]*\/(?:\S*\.\w{2,5}(?=\s|$)|[!-~]*))?/, "$1")
    .replace(/(?:https?:\/\/[!-~]*)?\s*…$/, "")
    .replace(/!?\[([^[\]\n]*)(?:\]\([^()\s]*)?$/, "$1");

/** Titles and tables, which a snippet has without their lines. */
const lineMarks = /(?:^|\s)(?:#{1,6}(?=\s)|\|(?:[\s|]|:?-+:?(?=[\s|]))*)/g;

function wordsIn(snippet: string, user: boolean): string {
  const text = whole(snippet.replace(sentFiles, "$1"));
  return plain(user ? cleanUser(text).text : text)
    .replace(/\*\*|~~|`/g, "")
    .replace(lineMarks, " ")
    .trim();
}
