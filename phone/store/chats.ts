import { readFile } from "../../src/renderer/app/bot-files.ts";
import { continued, type Feed, opened } from "../../src/renderer/app/chats/feed.ts";
import { askHistory, isIdle } from "../../src/renderer/app/chats/transcript-pages.ts";
import { type HistoryReader, historyOf } from "../../src/renderer/app/model/history.ts";
import type { ChatLine, UserLine } from "../../src/renderer/app/model/lines.ts";
import { profileIn } from "../../src/renderer/app/model/profile.ts";
import { gidOf, isRoom, mergeRoom, messageIdOf, roomKey } from "../../src/renderer/app/model/rooms.ts";
import { sameList } from "../../src/renderer/app/model/same.ts";
import { idOf, keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { singleFlight } from "../../src/renderer/app/surroundings/single-flight.ts";
import { resumed } from "../model/turn.ts";
import { type Core, isBusy, patiently, setTurn } from "./core.ts";
import type { Marks } from "./marks.ts";

/** Of the open chat, and of those that only show their last words. */
const pages = { open: 200, other: 40, member: 120 };
/** So long after its start a run can be missing from the gateway's reports. */
const reportedAfter = 3000;

/** From the gateway's transcripts to the lines on screen. */
export function createChats(core: Core & Marks) {
  const { clock } = core;
  /** By session key. */
  const feeds = new Map<string, Feed>();
  const readers = new Map<string, HistoryReader>();
  /** Chat id to the message last sent, until the transcript shows it. */
  const echoes = new Map<string, UserLine>();

  /** Brings what is new in a session; nothing when it can't be read. */
  async function bringOnce(sessionKey: string, limit: number) {
    const held = feeds.get(sessionKey);
    const short = held?.earlier !== undefined && held.messages.length < limit;
    const wanted = held?.cursor && !short ? { cursor: held.cursor } : { limit };
    const answer = await askHistory(core, sessionKey, wanted);
    const { messages, kind } = answer;
    if (!messages) return undefined;
    const feed =
      held && kind === "delta" ? continued(held, answer, messages) : opened(answer, messages, held);
    feeds.set(sessionKey, feed);
    return answer;
  }

  const bring = (sessionKey: string, limit: number) => patiently(core, () => bringOnce(sessionKey, limit));

  function linesIn(sessionKey: string, open: boolean): ChatLine[] {
    const read = readers.get(sessionKey) ?? historyOf(idOf(sessionKey) ?? "");
    readers.set(sessionKey, read);
    return read(feeds.get(sessionKey)?.messages ?? [], open, clock.now());
  }

  /** Puts the chat's lines on screen, and what was just sent behind them as long as they don't hold it. */
  function show(chat: string): void {
    const members = core.rooms.get(gidOf(chat))?.members ?? [];
    const before = core.snapshot().lines[chat] ?? [];
    const read = isRoom(chat)
      ? mergeRoom(
          members.map((member) => ({ member, lines: linesIn(roomKey(member, gidOf(chat)), false) })),
          before,
        )
      : linesIn(keyOf(chat), isBusy(core, chat));
    const echo = echoes.get(chat);
    const waits = echo && !read.some((line) => line.role === "user" && isCopy(line, echo));
    if (!waits) echoes.delete(chat);
    const next = sameList(before, waits ? [...read, echo] : read);
    core.patch(({ lines, loaded }) => ({
      ...(next !== lines[chat] && { lines: { ...lines, [chat]: next } }),
      ...(!loaded[chat] && { loaded: { ...loaded, [chat]: true as const } }),
    }));
    const { seen, selection, covered } = core.snapshot();
    const looking = chat === selection && !covered && core.view.focused();
    if (seen[chat] === undefined || looking) core.markSeen(chat);
  }

  /** No run was active at that time: of one that seems to go on, the end was not heard. */
  function lapse(chat: string, asked: number): void {
    const turn = core.snapshot().live[keyOf(chat)];
    if (turn?.runId && asked - turn.startedAt > reportedAfter) setTurn(core, chat);
  }

  async function loadRoom(chat: string): Promise<boolean> {
    const { gid, members } = core.rooms.get(gidOf(chat)) ?? { gid: "", members: [] };
    const asked = clock.now();
    const answers = await Promise.all(members.map((member) => bring(roomKey(member, gid), pages.member)));
    if (!answers.some(Boolean)) return false;
    if (answers.every((answer) => answer && isIdle(answer))) lapse(chat, asked);
    show(chat);
    return true;
  }

  /** Brings a chat up to date; false when it can't be read, and then it stays as it is. */
  const load = singleFlight(async (chat): Promise<boolean> => {
    if (isRoom(chat)) return loadRoom(chat);
    const asked = clock.now();
    const answer = await bring(keyOf(chat), core.snapshot().selection === chat ? pages.open : pages.other);
    if (!answer || !core.snapshot().bots.some(({ id }) => id === chat)) return false;
    const turn = core.snapshot().live[keyOf(chat)];
    const going = resumed(keyOf(chat), turn, answer.inFlightRun, clock.now());
    if (going) setTurn(core, chat, going);
    else if (isIdle(answer)) lapse(chat, asked);
    show(chat);
    const { lines, profiles } = core.snapshot();
    if (!profiles[chat] && !lines[chat]?.some(({ role }) => role === "user")) await loadProfile(chat);
    return true;
  });

  async function loadProfile(bot: string): Promise<void> {
    const file = await readFile(core.host, bot, "AGENTS.md").catch(() => undefined);
    if (!file) return;
    const { content = "" } = file;
    core.patch(({ profiles }) => ({ profiles: { ...profiles, [bot]: profileIn(String(content)) } }));
  }

  return {
    load: (chat: string): Promise<boolean> => load(chat),
    loadProfile,
    show,
    /** Shows a message from the moment it is sent; without one the chat shows what its transcript holds. */
    echo(chat: string, line?: UserLine): void {
      if (line) echoes.set(chat, line);
      else echoes.delete(chat);
      if (line) core.patch(({ lines }) => ({ lines: { ...lines, [chat]: [...(lines[chat] ?? []), line] } }));
    },
    /** The gateway was left. */
    forget(): void {
      feeds.clear();
      readers.clear();
      echoes.clear();
    },
  };
}

/** In a room each member has a copy of its own, whose key begins with the message's. */
const isCopy = (line: UserLine, { nonce }: UserLine): boolean =>
  nonce !== undefined && (line.nonce === nonce || messageIdOf(line) === nonce);

export type Chats = ReturnType<typeof createChats>;
