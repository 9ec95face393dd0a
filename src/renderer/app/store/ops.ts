import type { Branch } from "../../../shared/methods/chats.ts";
import type { Approval, Decision } from "../../../shared/records.ts";
import type { Zone } from "../chats/arrangement.ts";
import type { Membership } from "../chats/membership.ts";
import type { InletBot, InletKind } from "../inlets.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine, UserLine } from "../model/lines.ts";
import type { Look } from "../model/looks.ts";
import type { PreviewSource } from "../model/preview.ts";
import type { Room } from "../model/rooms.ts";
import type { Blueprint } from "../model/template.ts";
import type { Core } from "./core.ts";
import type { Round } from "./rounds.ts";
import type { Attached, Pin, Prefs, Quote, SidebarGroup, ThreadInfo } from "./state.ts";

export type { Branch } from "../../../shared/methods/chats.ts";
export type { Membership } from "../chats/membership.ts";

/** Which Bots and rooms there are: `listing.ts`. */
export interface Listing {
  /** Asks the gateway anew; completes with a listing that began after the call. */
  refresh(): Promise<void>;
}

/** Which chat is on screen, and what of it: `navigation.ts`. */
export interface Navigation {
  /** True while a reply is in progress in that chat. */
  busy(id: string): boolean;
  select(id: string): void;
  /** Pages back until the line is there, or the search is called off; answers its id, under which it then stands. */
  seek(chat: string, line: string, signal?: AbortSignal): Promise<string | false>;
  /** Shows a line, or else the end of the chat. */
  reveal(chat: string, line?: string, thread?: string): void;
  endReveal(at: number): void;
  forward(target: string, blocks: { from: string; text: string }[]): void;
  /** Takes an entry off the sidebar, and the person to another one if need be. */
  hide(bot: string): void;
  watch(id: string, teach?: boolean): void;
  unwatch(): void;
  peek(bot: string, source: PreviewSource): void;
  patchPeek(): void;
}

/** The computer that the Bots live on, and the first word of a Bot there: `computer.ts`. */
export interface Computer {
  settlePlace(onStep?: (step: string) => void): Promise<void>;
  kickoff(id: string, facts: { role?: string; connected: string[] }): Promise<void>;
}

/** A Bot's main chat: pages, pulls and what stands on screen: `history.ts`. */
export interface History {
  /** Reads the chat anew and keeps the older messages that stand there; nothing when it can't be read. */
  load(id: string): Promise<readonly unknown[] | undefined>;
  /** The number of messages that came. */
  loadEarlier(id: string): Promise<number>;
  /** Looks through the lines, and reads back until something is found; fails where it can't read on. */
  findEarlier<T>(
    id: string,
    find: (lines: readonly ChatLine[]) => T | undefined,
    limits: { strides: number; signal?: AbortSignal },
  ): Promise<T | undefined>;
  hasEarlier(id: string): boolean;
  /** The lines that are out of sight as long as a message is being rewritten. */
  outOfSight(id: string): readonly ChatLine[];
  /** A first-run guide has ended there, on whichever device. */
  isWoken(id: string): boolean;
  /** Whoever comes back begins at the chat's end: older pages go when nobody has come for a while, and are read again. */
  rest(id: string): void;
}

export interface SendExtra {
  attachments?: Attachment[];
  quote?: Quote;
  mentions?: { id: string; name: string }[];
  /** A room member asked directly. */
  to?: string;
  /** The line whose question or card this answers. */
  answers?: string;
  /** All of it, once what they were saying is heard and the last files are read; what there is stands here already. */
  coming?: Promise<{ text?: string; attachments?: Attachment[] }>;
  /** The message stands here already, and goes out once that has settled. */
  after?: Promise<unknown>;
}

/** A message on its way. */
export interface OutboxItem {
  line: Extract<ChatLine, { role: "user" }>;
  message: string;
  attachments: Attachment[];
  /** The line's id and the idempotency key of every attempt. */
  nonce: string;
  /** The line that stood above when it was written. */
  after?: string;
  /** The line that it quotes. */
  quoted?: string;
  /** The line whose question or card this answers, unless the person wants it to go in any case. */
  answers?: string;
  /** What the person had said last when they answered that. */
  said?: string;
  /** It comes in the place of that message, which is being cut off; until then the rewriting keeps its words. */
  instead?: string;
  /** In a thread: the message that it replaces, until that is done. */
  replaces?: string;
  /** Files or the last words are still to come: without its window it does not go out by itself. */
  coming?: true;
  /** A room's members are being asked. */
  posted?: true;
  /** Who of them has the message, and who is still to get it. */
  round?: Round;
  /** When the gateway's word came that it has the message. */
  accepted?: number;
  /** The run that is to answer it. */
  run?: string;
  /** Attachment id to upload reference. */
  uploaded?: Readonly<Record<string, string>>;
}

/** The road of a message to a Bot's main chat: `sending.ts`. */
export interface Sending {
  send(id: string, text: string, extra?: SendExtra): Promise<void>;
  /** Sends, and answers once it is certain whether the message gets there by itself. */
  answer(id: string, text: string, extra?: SendExtra): Promise<boolean>;
  /** Sends, and is done as soon as the message outlives the application. */
  entrust(id: string, text: string, extra?: SendExtra): Promise<void>;
  /** It goes in any case, unless it `answers` a card's line once more. */
  resend(id: string, nonce: string, answers?: string): Promise<void>;
  discard(id: string, nonce: string): void;
  /** Takes back a message that has not gone out; answers what brings it again, or nothing when it is too late. */
  withdraw(id: string, nonce: string): (() => void) | undefined;
  /** A message of this window that does not go out any more by itself. */
  failedMessage(): { chat: string; message: OutboxItem } | undefined;
  /** What a message on its way carries. */
  filesOnWay(id: string, nonce: string): readonly Attachment[];
}

/** Group chats: `rooms.ts`. */
export interface Rooms {
  room(id: string): Room | undefined;
  names(): Record<string, string>;
  /** The room's line that shows a message of this member's session. */
  roomLine(id: string, member: string, message: string): string;
}

/** Background tasks and reply threads: `threads.ts`. */
export interface Threads {
  loadThreads(): Promise<void>;
  /** Reads what a task said last, once for each change. */
  previewThread(thread: ThreadInfo): Promise<void>;
  openThread(key?: string): Promise<void>;
  /** Answers whether it got through. `answers` is the question's line. */
  sendThread(key: string, text: string, answers?: string): Promise<boolean>;
  /** For a message that did not get through. */
  resendInThread(key: string, line: UserLine): Promise<void>;
  discardInThread(key: string, line: string): void;
  /** Says it in the place of the person's last message there, and of what was answered to that. */
  rewriteInThread(key: string, line: string, text: string): Promise<void>;
  /** Has the Bot answer once more what it was asked last. */
  retryThread(key: string): Promise<void>;
  /**
   * Answers the thread's key. Under the same `id` a second try makes no second thread; `signal` calls it off while it
   * waits for a link.
   */
  replyInThread(
    bot: string,
    source: { id: string; text: string },
    text: string,
    opening?: { id?: string; signal?: AbortSignal },
  ): Promise<string | undefined>;
  stopThread(key: string): Promise<void>;
  closeThread(key: string): Promise<void>;
}

/** Versions of a conversation: `versions.ts`. */
export interface Versions {
  branches(bot: string): Promise<Branch[]>;
  switchBranch(bot: string, leaf: string): Promise<void>;
}

/** Messages that are written anew: `rewriting.ts`. */
export interface Rewriting {
  /** Brings a message back into the composer; nothing changes for anybody else until it is sent. */
  rewrite(bot: string, entry: string): Promise<void>;
  cancelRewrite(bot: string): Promise<void>;
  /** Adds to the next message: while an older one is being rewritten, that waits for its turn. */
  addToDraft(chat: string, text: string, files?: readonly Attachment[]): void;
}

/** Has a Bot answer once more: `answering-anew.ts`. */
export interface AnsweringAnew {
  regenerate(bot: string, entry: string): Promise<void>;
}

/** A conversation that begins anew: `afresh.ts`. */
export interface Afresh {
  fresh(bot: string, carry?: boolean): Promise<void>;
}

/** Ends what a chat is at: `stopping.ts`. */
export interface Stopping {
  stop(id: string): Promise<void>;
}

/** Whole conversations, as far back as they go: `whole-talks.ts`. */
export interface WholeTalks {
  /** The days on which something was said. */
  talkDays(bot: string): Promise<Set<string>>;
  /** All of it as Markdown. */
  transcript(bot: string): Promise<string>;
}

/** What follows the person from one computer to the next, per chat: `sync.ts`. */
export interface Sync {
  reply(chat: string, quote?: Quote): void;
  hideLine(chat: string, line: string, on?: boolean): void;
  /** All of them at once. */
  hideLines(chat: string, lines: readonly string[], on?: boolean): void;
  pinLine(chat: string, line: ChatLine | Pin, text: string, on?: boolean): void;
  markSeen(chat: string): void;
  markUnread(chat: string): void;
}

/** The person's preferences, and the sidebar's arrangement among them: `layout.ts`. */
export interface Arranging {
  setPrefs(change: Partial<Prefs>): void;
  pinned(): string[];
  togglePin(bot: string): void;
  place(bot: string, zone: Zone, before?: string): void;
  arrange<T extends { id: string }>(list: readonly T[]): T[];
  groups(): SidebarGroup[];
  groupOf(bot: string): SidebarGroup | undefined;
  sections(): string[];
  shiftSection(section: string, delta: number): void;
  newGroup(bot?: string): string;
  moveTo(bot: string, group?: string): void;
  renameGroup(group: string, name: string): void;
  foldGroup(group: string): void;
  deleteGroup(group: string): void;
  setPrimary(bot: string): Promise<void>;
}

/** Approval cards, the person's answers and the trail: `approvals.ts`. */
export interface Approvals {
  decide(card: Approval, decision: Decision): Promise<void>;
  decideAll(cards: Approval[]): Promise<void>;
  /** The turn in which the card came still runs: a yes can last as long. */
  inTurn(card: Approval): boolean;
  ownerOf(sessionKey?: string): string | undefined;
}

/** What stands in a chat's composer, and what went wrong in the chat: `typing.ts`. */
export interface Typing {
  /** The files that wait for the composer, which has them from then on. */
  takeSeeds(id: string): Attachment[];
  /** Changes what goes with the chat's next message. */
  attach(id: string, change: (attached: Attached) => Partial<Attached>): void;
  /** Puts files where the composer takes them. */
  seed(id: string, files: Attachment[]): void;
  draft(chat: string, text: string): void;
  fault(chat: string, text: string): void;
}

/** The person's emojis: `reacting.ts`. */
export interface Reacting {
  react(chat: string, line: ChatLine, emoji?: string): Promise<void>;
}

/** Making Bots and changing what they are: `creation.ts`. Whoever asks for a new one goes to its chat. */
export interface Creation {
  create(name: string, look: Look): Promise<string>;
  update(bot: string, change: { name?: string; look?: Look }): Promise<void>;
  remove(bot: string): Promise<void>;
  /** What would be published of a Bot. */
  templateOf(bot: string): Promise<Blueprint>;
  /** Answers where it stands. */
  publishTemplate(template: Blueprint): Promise<string>;
  fetchTemplate(code: string): Promise<Blueprint>;
  installTemplate(template: Blueprint): Promise<{ id: string; problems: string[] }>;
  loadProfile(bot: string): Promise<void>;
  saveAbout(bot: string, about: string): Promise<void>;
}

/** What wants a token to be connected: `connecting.ts`. */
export interface Connecting {
  /** Adds a server of tools that wants a fixed token. */
  addServer(typed: Record<"name" | "url" | "token", string>): Promise<void>;
  /** Lets people reach the Bot at a chat service; answers whether the gateway starts anew to load that. */
  connectInlet(
    bot: InletBot,
    kind: InletKind,
    values: Readonly<Record<string, string>>,
  ): Promise<{ reloading: boolean }>;
}

/** What the person's screens see of the store: the state, and the operations on it. */
export type Store = Pick<Core, "host" | "clock" | "view" | "storage" | "uuid" | "snapshot" | "subscribe"> &
  Listing &
  Navigation &
  Computer &
  History &
  Sending &
  Rooms &
  Membership &
  Threads &
  Versions &
  Rewriting &
  AnsweringAnew &
  Afresh &
  Stopping &
  WholeTalks &
  Sync &
  Arranging &
  Approvals &
  Typing &
  Reacting &
  Creation &
  Connecting;
