import type { Approval, Decision, TrailEntry } from "../../../shared/records.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine } from "../model/lines.ts";
import type { LiveTurn } from "../model/live.ts";
import type { Look } from "../model/looks.ts";
import type { Room } from "../model/rooms.ts";
import type { Artifact, CheckIn, RoutineRun } from "../model/routines.ts";
import type { ReactionSummary } from "../page/reactions.ts";
import type { Core } from "./core.ts";
import type { ChatChange } from "./marks.ts";
import type { Layout, Pin, Prefs, PreviewSource, Quote, SidebarGroup, ThreadInfo } from "./state.ts";
import type { Blueprint } from "./templates.ts";

type Payload = Record<string, unknown>;

/** Which Bots and rooms there are: `listing.ts`. */
export interface Listing {
  /** Asks the gateway anew; completes with a listing that began after the call. */
  refresh(): Promise<void>;
  /** Refreshes soon, once for many calls. */
  relist(): void;
  /** Warms the Bot's session before a message goes out. */
  prime(id: string): void;
}

/** Which chat is on screen, and what of it: `navigation.ts`. */
export interface Navigation {
  /** True while a reply is in progress in that chat. */
  busy(id: string): boolean;
  select(id: string): void;
  /** Pages back until the line is there; true when it is. */
  seek(chat: string, line: string): Promise<boolean>;
  reveal(chat: string, line: string, thread?: string): void;
  endReveal(at: number): void;
  forward(target: string, blocks: { from: string; text: string }[]): void;
  setPrefs(change: Partial<Prefs>): void;
  watch(id: string, teach?: boolean): void;
  unwatch(): void;
  peek(bot: string, source: PreviewSource): void;
  patchPeek(): void;
}

/** The computer that the Bots live on, and the first word of a Bot there: `computer.ts`. */
export interface Computer {
  settlePlace(onStep?: (step: string) => void): Promise<void>;
  loadCloud(): Promise<void>;
  restartCloud(mode: "reset" | "update"): Promise<void>;
  kickoff(id: string, facts: { role?: string; connected: string[] }): Promise<void>;
}

/** A Bot's main chat: pages, pulls and what stands on screen: `history.ts`. */
export interface History {
  /** Reads the chat anew and keeps the older messages that stand there; nothing when it can't be read. */
  load(id: string): Promise<readonly unknown[] | undefined>;
  /** The number of messages that came. */
  loadEarlier(id: string): Promise<number>;
  hasEarlier(id: string): boolean;
  /** Brings what is new. Whoever asks during a pull shares the one that follows it. */
  pull(id: string): Promise<readonly unknown[]>;
  /** A pull that nobody waits for. */
  nudge(id: string): void;
  /** Drops what is known of the chat's transcript, or of all, because it is no longer that one. */
  forget(id?: string): void;
  /** The link has gone: the next pull of each chat reads it anew. */
  lapse(): void;
  /** Lets go of whole older pages once the chat is off the screen. */
  trim(id: string): void;
  /** Shows the chat's messages again, with its outbox and its reply in progress as they are now. */
  render(id: string): void;
  reactionsOf(sessionKey: string, agentId: string): Promise<Record<string, ReactionSummary[]> | undefined>;
}

/** Replies in progress, whoever started them: `runs.ts`. */
export interface Runs {
  chat(id: string, key: string, data: Payload): void;
  finish(id: string, key: string, fault: string, ended?: string): Promise<void>;
  settle(id: string, active: boolean): void;
  running(id: string, active: boolean): void;
  hydrate(id: string): Promise<void>;
  resume(id: string, raw: unknown): void;
  checkLive(all?: boolean): Promise<void>;
  tool(key: string, data: Payload): void;
  stage(key: string, data: Payload): void;
  feed(key: string, event: "chat" | "agent" | "session.tool", data: Payload): void;
  /** Lets the screens see the session's turn again when time alone changes its face. */
  remind(key: string): void;
  /** Shows a session at work, unless it is; answers what takes that back while nothing has come of it. */
  begin(key: string, more?: Partial<LiveTurn>): () => void;
  claim(key: string, runId?: string): void;
  turn(key: string): LiveTurn;
}

export interface SendExtra {
  attachments?: Attachment[];
  quote?: Quote;
  mentions?: { id: string; name: string }[];
  /** A room member asked directly. */
  to?: string;
}

/** A message on its way. */
export interface OutboxItem {
  line: Extract<ChatLine, { role: "user" }>;
  message: string;
  attachments: Attachment[];
  /** The line's id and the idempotency key of every attempt. */
  nonce: string;
  /** When the gateway's word came that it has the message. */
  accepted?: number;
  /** Attachment id to upload reference. */
  uploaded?: Readonly<Record<string, string>>;
}

/** The road of a message to a Bot's main chat: `sending.ts`. */
export interface Sending {
  send(id: string, text: string, extra?: SendExtra): Promise<void>;
  resend(id: string, nonce: string): Promise<void>;
  discard(id: string, nonce: string): void;
  /** What the gateway has not got yet stays here as not sent. */
  callOff(id: string): void;
  /** The reference under which the gateway keeps the file. */
  upload(file: Attachment): Promise<string>;
  /** The lines with what is still on its way; what they show of that has arrived. */
  mergeOutbox(id: string, lines: ChatLine[]): ChatLine[];
  flushOutbox(): Promise<void>;
  /** Messages of this chat are on their way. */
  outboxHolds(id: string): boolean;
  /** What a message on its way carries. */
  filesOnWay(id: string, nonce: string): readonly Attachment[];
  /**
   * The transcript shows what the gateway accepted by then; of what it does not show, the chat was emptied. True when
   * there was such a message.
   */
  dropAccepted(id: string, until: number): boolean;
  /** The gateway was left: what it has not accepted becomes failed, so that no Bot of the next one gets it. */
  failOutbox(): void;
}

/** Group chats: `rooms.ts`. */
export interface Rooms {
  room(id: string): Room | undefined;
  names(): Record<string, string>;
  crew(id: string, member: string, on: boolean): void;
  /** False when a member could not be read, whose lines then stay as they were. */
  loadRoom(id: string): Promise<boolean>;
  /** The room's line that shows a message of this member's session. */
  roomLine(id: string, member: string, message: string): string;
  sendRoom(id: string, text: string, extra?: SendExtra): Promise<void>;
  createRoom(name: string, members: string[]): Promise<string>;
  renameRoom(id: string, name: string): Promise<void>;
  setRoomMembers(id: string, members: string[]): Promise<void>;
  removeRoom(id: string): Promise<void>;
  /** Ends what the members are at; nobody else is asked for the messages so far. */
  stopRoom(id: string): Promise<void>;
  /** The room was read, `whole` with all of its members: what none of them got goes back into the draft. */
  settleRoom(id: string, whole: boolean): void;
  /** Messages to the room of a window that has ended. */
  takeOver(id: string, items: readonly OutboxItem[]): void;
}

/** Background tasks and reply threads: `threads.ts`. */
export interface Threads {
  loadThreads(): Promise<void>;
  soonThreads(): void;
  previewThread(thread: ThreadInfo): Promise<void>;
  openThread(key?: string): Promise<void>;
  loadThread(key: string): Promise<void>;
  nudgeThread(key: string): void;
  watchThread(key: string): void;
  threadEvent(key: string, event: string, data: Payload): void;
  sendThread(key: string, text: string): Promise<void>;
  replyInThread(bot: string, source: { id: string; text: string }, text: string): Promise<void>;
  stopThread(key: string): Promise<void>;
  closeThread(key: string): Promise<void>;
}

export interface Branch {
  leafEntryId: string;
  headline: string;
  messageCount: number;
  updatedAt: string;
  active: boolean;
}

export interface Rewound {
  editorText: string;
  editorAttachments: { mimeType: string; data: string }[];
}

/** Versions of a conversation, starting afresh, stopping and export: `branches.ts`. */
export interface Branches {
  cut(bot: string, entry: string): Promise<{ leaf: string; got: Rewound }>;
  rewrite(bot: string, entry: string): Promise<void>;
  cancelRewrite(bot: string): Promise<void>;
  regenerate(bot: string, entry: string): Promise<void>;
  branches(bot: string): Promise<Branch[]>;
  switchBranch(bot: string, leaf: string): Promise<void>;
  fresh(bot: string, carry?: boolean): Promise<void>;
  stop(id: string): Promise<void>;
  talkDays(bot: string): Promise<Set<string>>;
  transcript(bot: string): Promise<string>;
  seed(id: string, files: Attachment[]): void;
  takeSeeds(id: string): Attachment[];
}

/** What follows the person from one computer to the next, per chat: `sync.ts`. */
export interface Sync {
  syncChats(): Promise<void>;
  adoptChat(chat: string, entry: unknown): void;
  tellChat(chat: string, change: ChatChange): Promise<void>;
  queueDraft(chat: string): void;
  /** Storage gets the draft at once: what came back into it stands nowhere else. */
  keepDraft(chat: string): void;
  reply(chat: string, quote?: Quote): void;
  hideLine(chat: string, line: string, on?: boolean): void;
  pinLine(chat: string, line: ChatLine | Pin, text: string, on?: boolean): void;
  markSeen(chat: string): void;
  markUnread(chat: string): void;
  applySeen(chat: string): void;
  /** The gateway was left: what its chats had in common with this window no longer counts. */
  forgetMarks(): void;
}

export type Zone = "pins" | "loose" | (string & {});

/** The sidebar's arrangement: `layout.ts`. */
export interface Arranging {
  syncLayout(): Promise<void>;
  pushLayout(): Promise<void>;
  queueLayout(delay?: number): void;
  layoutBody(): Layout;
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
  hide(bot: string): void;
  setPrimary(bot: string): Promise<void>;
}

/** Approval cards, the person's answers and the trail: `approvals.ts`. */
export interface Approvals {
  /** A card has come: shown, unless what the person allowed for this turn covers it. */
  raise(card: Approval): void;
  decide(card: Approval, decision: Decision): Promise<void>;
  pass(card: Approval): Promise<void>;
  decideAll(cards: Approval[]): Promise<void>;
  granted(card: Approval): boolean;
  trail(card: Approval, outcome: TrailEntry["outcome"]): void;
  addTrail(entry: TrailEntry): void;
  ownerOf(sessionKey?: string): string | undefined;
}

/** What the person types, and what went wrong in a chat: `bots.ts`. */
export interface Typing {
  draft(chat: string, text: string): void;
  fault(chat: string, text: string): void;
}

/** Scheduled runs: `routines.ts`. */
export interface Routines {
  loadRoutines(bot: string): Promise<void>;
  setCheckIn(bot: string, cadence: CheckIn["cadence"]): Promise<void>;
  toggleRoutine(bot: string, routine: string, enabled: boolean): Promise<void>;
  runRoutine(bot: string, routine: string): Promise<void>;
  removeRoutine(bot: string, routine: string): Promise<void>;
  routineRuns(routine: string): Promise<RoutineRun[]>;
}

/** The documents that a Bot made: `artifacts.ts`. */
export interface Artifacts {
  loadArtifacts(bot: string): Promise<void>;
  artifactNamed(bot: string, name: string): Promise<Artifact | undefined>;
  saveArtifact(bot: string, artifact: Artifact): Promise<string>;
}

/** The person's emojis: `reacting.ts`. */
export interface Reacting {
  react(chat: string, line: ChatLine, emoji?: string): Promise<void>;
}

/** Making Bots and changing what they are: `creation.ts`. */
export interface Creation {
  create(name: string, look: Look): Promise<string>;
  update(bot: string, change: { name?: string; look?: Look }): Promise<void>;
  remove(bot: string): Promise<void>;
  publishTemplate(bot: string): Promise<string>;
  fetchTemplate(code: string): Promise<Blueprint>;
  installTemplate(template: Blueprint): Promise<{ id: string; problems: string[] }>;
  loadProfile(bot: string): Promise<void>;
  saveAbout(bot: string, about: string): Promise<void>;
}

/** Everything else that a Bot has: `bots.ts` puts it together. */
export type BotCare = Typing & Routines & Artifacts & Reacting & Creation;

/** The gateway's events, handed to whom they concern: `events.ts`. */
export interface Events {
  handle(event: string, payload: unknown): void;
}

/**
 * The one object through which a window page holds and changes conversation state. A concern calls the others
 * through it once everything stands.
 */
export type Store = Core &
  Listing &
  Navigation &
  Computer &
  History &
  Runs &
  Sending &
  Rooms &
  Threads &
  Branches &
  Sync &
  Arranging &
  Approvals &
  BotCare &
  Events;
