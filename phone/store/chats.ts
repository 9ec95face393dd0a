import { readFile } from "../../src/renderer/app/bot-files.ts";
import { isIdle } from "../../src/renderer/app/chats/transcript-pages.ts";
import { reasonOf } from "../../src/renderer/app/model/faults.ts";
import { failureOf } from "../../src/renderer/app/model/history.ts";
import type { ChatLine, UserLine } from "../../src/renderer/app/model/lines.ts";
import { isKickoff } from "../../src/renderer/app/model/message-reading.ts";
import { profileIn } from "../../src/renderer/app/model/profile.ts";
import {
  askedAtOnce,
  gidOf,
  isRoom,
  mergeRoom,
  messageIdOf,
  roomKey,
} from "../../src/renderer/app/model/rooms.ts";
import { sameList } from "../../src/renderer/app/model/same.ts";
import { idOf, keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { lineAt, seenLine } from "../../src/renderer/app/model/status.ts";
import { singleFlight } from "../../src/renderer/app/surroundings/single-flight.ts";
import { unvendor } from "../../src/shared/scrub.ts";
import { resumed } from "../model/turn.ts";
import { type Core, isBusy, looksAt, patiently, setTurn } from "./core.ts";
import type { Marks } from "./marks.ts";
import { createReactions } from "./reactions.ts";
import { createTranscripts } from "./transcripts.ts";

/** In messages: of the open chat, of those that only show their last words, and of a room's member. */
const pages = { open: 200, other: 40, member: 120 };
/** What a chat shows at least, however much work has followed: a screenful, or its last words. */
const fewest = { open: 8, other: 1, member: 3 };
/** In messages, of a chat that was left. */
const longest = 1000;
/** So long after its start a run can be missing from the gateway's reports. */
const reportedAfter = 3000;

const readable = ({ role }: ChatLine): boolean => role !== "steps";

/** From the gateway's transcripts to the lines on screen. */
export function createChats(core: Core & Marks) {
  const { clock } = core;
  const transcripts = createTranscripts(core);
  const emojis = createReactions(core);
  /** Chat id to the message last sent, until the transcript shows it. */
  const echoes = new Map<string, UserLine>();
  /** Chats that are being paged back. */
  const paging = new Map<string, Promise<boolean>>();

  const bring = (sessionKey: string, limit: number) =>
    patiently(core, () => transcripts.latest(sessionKey, limit));

  function sessionsOf(chat: string): string[] {
    if (!isRoom(chat)) return [keyOf(chat)];
    const { gid, members } = core.rooms.get(gidOf(chat)) ?? { gid: "", members: [] };
    return members.map((member) => roomKey(member, gid));
  }

  /** The chat's lines as the transcripts tell them. */
  function read(chat: string, before: ChatLine[] = []): ChatLine[] {
    if (!isRoom(chat)) return transcripts.lines(keyOf(chat), isBusy(core, chat));
    const parts = sessionsOf(chat).map((key) => ({ member: idOf(key) ?? "", lines: transcripts.lines(key) }));
    return mergeRoom(askedAtOnce(parts), before);
  }

  /** Puts the chat's lines on screen, and what was just sent behind them as long as they don't hold it. */
  function show(chat: string): void {
    // Until there is something newer, the last page's picture stays.
    if (!sessionsOf(chat).some(transcripts.isRead)) return;
    const before = core.snapshot().lines[chat] ?? [];
    const deleted = new Set(core.snapshot().deleted[chat]);
    const told = read(chat, before).filter(({ id }) => !deleted.has(id));
    const echo = echoes.get(chat);
    const waits = echo && !told.some((line) => isCopy(line, echo.nonce ?? echo.id));
    if (!waits) echoes.delete(chat);
    const next = sameList(before, waits ? [...told, echo] : told);
    core.patch(({ lines, loaded }) => ({
      ...(next !== lines[chat] && { lines: { ...lines, [chat]: next } }),
      ...(!loaded[chat] && { loaded: { ...loaded, [chat]: true as const } }),
    }));
    keepSeen(chat, before);
    core.applySeen(chat);
    if (!isRoom(chat) && !isBusy(core, chat)) showFailure(chat);
    const isNew = core.snapshot().seen[chat] === undefined;
    if (isNew || (looksAt(core, chat) && !core.staysUnread(chat))) core.markSeen(chat);
  }

  /** The last line seen may be deleted, or older than all that is held: what is new stays so. */
  function keepSeen(chat: string, before: readonly ChatLine[]): void {
    const { seen, lines } = core.snapshot();
    const [last = "start", now = []] = [seen[chat], lines[chat]];
    if (last === "start" || now.some(({ id }) => id === last)) return;
    const at = lineAt(before, last);
    if (at !== undefined) core.setSeen(chat, seenLine(now, at));
  }

  function showFailure(chat: string): void {
    const failure = failureOf(transcripts.messages(keyOf(chat)));
    if (failure === "keep") return;
    const told = failure ? reasonOf(unvendor(failure.raw), failure.reason) : "";
    if (told !== (core.snapshot().failures[chat] ?? ""))
      core.patch(({ failures }) => ({ failures: { ...failures, [chat]: told } }));
  }

  /** No run was active at that time: of one that seems to go on, the end was not heard. */
  function lapse(chat: string, asked: number): void {
    const turn = core.snapshot().live[keyOf(chat)];
    // The gateway's clock may be ahead.
    if (turn?.runId && Math.abs(asked - turn.startedAt) > reportedAfter) setTurn(core, chat);
  }

  /** Where the last page tells too little of the chat, older ones are brought. */
  async function readOn(chat: string, open: boolean): Promise<void> {
    const least = isRoom(chat) ? fewest.member : open ? fewest.open : fewest.other;
    const short = (key: string) => open && transcripts.messages(key).length < pages.open;
    const enough = (key: string) => (lines: readonly ChatLine[]) =>
      lines.filter(readable).length >= least && !short(key);
    const longer = sessionsOf(chat).map((key) => transcripts.backTo(key, enough(key)));
    if ((await Promise.all(longer)).some(Boolean)) show(chat);
  }

  async function loadRoom(chat: string): Promise<boolean> {
    const asked = clock.now();
    const answers = await Promise.all(sessionsOf(chat).map((key) => bring(key, pages.member)));
    if (!answers.some(Boolean)) return false;
    if (answers.every((answer) => answer && isIdle(answer))) lapse(chat, asked);
    return true;
  }

  async function loadBot(chat: string, open: boolean): Promise<boolean> {
    const asked = clock.now();
    const answer = await bring(keyOf(chat), open ? pages.open : pages.other);
    if (!answer || !core.snapshot().bots.some(({ id }) => id === chat)) return false;
    const turn = core.snapshot().live[keyOf(chat)];
    const going = resumed(keyOf(chat), turn, answer.inFlightRun, clock.now());
    if (going) setTurn(core, chat, going);
    else if (isIdle(answer)) lapse(chat, asked);
    return true;
  }

  /** Brings a chat up to date; false when it can't be read, and then it stays as it is. */
  const load = singleFlight(async (chat): Promise<boolean> => {
    const open = core.snapshot().selection === chat;
    if (!open) for (const key of sessionsOf(chat)) transcripts.trim(key, longest);
    if (open) void emojis.loadReactions(chat, sessionsOf(chat));
    if (!(await (isRoom(chat) ? loadRoom(chat) : loadBot(chat, open)))) return false;
    show(chat);
    await readOn(chat, open);
    if (!isRoom(chat) && !core.snapshot().profiles[chat] && !hasBegun(chat)) await loadProfile(chat);
    return true;
  });

  const hasEarlier = (chat: string): boolean => sessionsOf(chat).some(transcripts.hasEarlier);

  /** The person has written there. Whatever fills several pages did not come by itself. */
  const hasBegun = (chat: string): boolean =>
    hasEarlier(chat) || (core.snapshot().lines[chat]?.some(({ role }) => role === "user") ?? false);

  async function pageBack(chat: string): Promise<boolean> {
    const keys = sessionsOf(chat);
    const readables = () => read(chat).filter(readable).length;
    const before = readables();
    for (let more = true; more && readables() === before; )
      more = (await Promise.all(keys.map(transcripts.back))).some(Boolean);
    show(chat);
    return readables() > before;
  }

  async function loadProfile(bot: string): Promise<void> {
    const file = await readFile(core.host, bot, "AGENTS.md").catch(() => undefined);
    if (!file) return;
    const { content = "" } = file;
    core.patch(({ profiles }) => ({ profiles: { ...profiles, [bot]: profileIn(String(content)) } }));
  }

  return {
    load: (chat: string): Promise<boolean> => load(chat),
    loadProfile,
    hearReactions: emojis.hearReactions,
    show,
    hasEarlier,
    hasBegun,
    /** A first-run guide has ended there, on whichever device. */
    isWoken: (bot: string): boolean => transcripts.messages(keyOf(bot)).some(isKickoff),

    /** Brings what was said before the first line; false when nothing has come. */
    loadEarlier(chat: string): Promise<boolean> {
      const going = paging.get(chat) ?? pageBack(chat).finally(() => paging.delete(chat));
      paging.set(chat, going);
      return going;
    },

    /** Shows a message from the moment it is sent; without one the chat shows what its transcript holds. */
    echo(chat: string, line?: UserLine): void {
      if (line) echoes.set(chat, line);
      else echoes.delete(chat);
      if (line) core.patch(({ lines }) => ({ lines: { ...lines, [chat]: [...(lines[chat] ?? []), line] } }));
    },
    /** Takes away a message that did not go out. */
    withdraw(chat: string, nonce: string): void {
      echoes.delete(chat);
      core.patch(({ lines }) => ({
        lines: { ...lines, [chat]: (lines[chat] ?? []).filter(({ id }) => id !== nonce) },
      }));
    },
    /** The gateway was left. */
    forget(): void {
      transcripts.forget();
      echoes.clear();
    },
  };
}

/** Whether a line shows that message. In a room each member has a copy of its own, whose key begins with the message's. */
export const isCopy = (line: ChatLine, nonce: string): boolean =>
  line.role === "user" && (line.nonce === nonce || messageIdOf(line) === nonce);

export type Chats = ReturnType<typeof createChats>;
